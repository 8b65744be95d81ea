import { oneLine } from '../../../shared/util/one-line.ts'
import type { LatestCommit } from './latest-commit.ts'

const COMMIT_TYPE = /^(?:feat|fix|docs|style|refactor|perf|test|build|ci|chore|revert)(?:\([^)]*\))?!?:\s*/i
const COMMIT_ID = /\b(?=[a-f]*\d)(?=\d*[a-f])[\da-f]{7,40}\b/gi
/** Git finds a commit by so much of its id. */
const SHOWN_ID = 10
const DETACHED = 'a detached HEAD'

/** The subject of a commit without its "fix(login): ". */
export const spokenSubject = (subject: string): string => oneLine(subject.trim().replace(COMMIT_TYPE, ''))

/** "3 hours ago" */
export function agoPhrase(at: number, now: number): string {
  if (!at) return 'unknown'
  const seconds = Math.max(0, now - at) / 1000
  const minutes = Math.round(seconds / 60)
  const hours = Math.round(minutes / 60)
  const days = Math.round(hours / 24)
  if (seconds < 90) return 'just now'
  if (minutes < 60) return `${minutes} minutes ago`
  if (hours < 24) return hours === 1 ? '1 hour ago' : `${hours} hours ago`
  if (days === 1) return 'yesterday'
  if (days < 14) return `${days} days ago`
  return days < 60 ? `${Math.round(days / 7)} weeks ago` : `${Math.round(days / 30)} months ago`
}

/** The answer to "what is the latest commit?", to show and to speak. Only the shown one has the `details`. */
export function latestCommitAnswer(
  latest: LatestCommit,
  now: number,
  details = '',
): { text: string; say: string } {
  const { sha, at, subject, freshness, checkout } = latest
  const where = `on ${latest.branch || DETACHED}, ${agoPhrase(at, now)}`
  const quoted = (words: string) => (words ? `: "${words}"` : '')
  const more = [
    freshness === 'stale' && ' That is as of the last fetch from origin; I could not reach it just now.',
    checkout &&
      ` This checkout is on ${checkout.branch || DETACHED}, last commit ${agoPhrase(checkout.at, now)}.`,
  ]
    .filter(Boolean)
    .join('')
  return {
    text: `The latest commit is ${sha.slice(0, SHOWN_ID)} ${where}${quoted(subject.trim())}.${details}${more}`,
    say: `The latest commit is ${where}${quoted(spokenSubject(subject))}.${more}`.replace(
      COMMIT_ID,
      'a commit',
    ),
  }
}
