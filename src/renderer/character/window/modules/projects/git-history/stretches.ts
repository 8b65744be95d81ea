/*
 * Groups commits into stretches, and derives the text, the file and the fingerprint of a stretch's
 * memory. The text and the fingerprint both start from the speakable subject, so a change to that
 * wording can also give known stretches a new fingerprint. Commits with an equal time or churn are
 * ordered by their sha, so the order in which they come in does not decide.
 */
import { wordsOf } from '../../../../../../shared/speech/word-count.ts'
import { cutCharsSafe } from '../../../../../../shared/util/cut-text.ts'
import { fnv1a } from '../../../../../../shared/util/fnv1a.ts'
import { countOf } from '../../../../../../shared/util/words.ts'
import { type Commit, speakableSubject } from './commits.ts'

/**
 * Serves both as the largest gap within a stretch and as the age after which the check takes a
 * stretch as ended.
 */
export const STRETCH_GAP_MS = 3 * 3_600_000
const SUBJECT_CAP_FIRST = 14
const SUBJECT_CAP_SECOND = 10
const TEXT_CAP = 240
const UNINTERESTING_FILE_RE =
  /(?:^|\/)(?:node_modules|dist|build|out|vendor|__snapshots__|\.[^/]+)\/|\.(?:lock|map|snap|png|jpe?g|svg)$/i
const UNINTERESTING_NAME_RE =
  /(?:^|\/)(?:package(?:-lock)?\.json|pnpm-lock\.yaml|go\.sum|changelog\.md|\.[^/]+)$/i

/**
 * Compares code units and not by locale, so the order does not depend on the user's language.
 */
const textOrder = (a: string, b: string) => Number(a > b) - Number(a < b)

/** Groups commits that follow each other closely. The stretches and their commits are the newest first. */
export function stretchesOf(commits: readonly Commit[], gapMs = STRETCH_GAP_MS): Commit[][] {
  const stretches: Commit[][] = []
  for (const commit of commits.toSorted((a, b) => b.at - a.at || textOrder(b.sha, a.sha))) {
    const current = stretches.at(-1)
    // The gap is measured from the oldest commit so far, so a stretch may last longer than the
    // gap: commits at 11:00, 9:00 and 7:00 are one stretch of four hours.
    if (current && current.at(-1)!.at - commit.at <= gapMs) current.push(commit)
    else stretches.push([commit])
  }
  return stretches
}

function spokenDate(at: number, now: number): string {
  const year = new Date(at).getFullYear() === new Date(now).getFullYear() ? undefined : 'numeric'
  return new Date(at).toLocaleDateString('en-US', { month: 'long', day: 'numeric', year })
}

/** The memory of a stretch: how many commits, when, and the subjects of the largest two. */
export function stretchText(stretch: readonly Commit[], now: number): string {
  const largest = stretch.toSorted((a, b) => b.churn - a.churn || textOrder(a.sha, b.sha))
  const [first, second] = [SUBJECT_CAP_FIRST, SUBJECT_CAP_SECOND].map((cap, rank) =>
    wordsOf(speakableSubject(largest[rank]?.subject ?? ''))
      .slice(0, cap)
      .join(' '),
  )
  // The newest commit gives the date, so a stretch that runs past midnight carries the later day.
  const when = spokenDate(Math.max(...stretch.map(({ at }) => at)), now)
  // With one or two commits the quoted subjects can cover them all, so "including" is kept for
  // three or more.
  const lead = second && stretch.length > 2 ? ', including' : ':'
  const subjects = first ? `${lead} "${first}"${second && ` and "${second}"`}` : ''
  const text = `${countOf(stretch.length, 'commit')} on ${when}${subjects}.`
  // One character less than the cap leaves room for the full stop.
  return text.length <= TEXT_CAP ? text : `${cutCharsSafe(text, TEXT_CAP - 1).trimEnd()}.`
}

/** The shortest path in the folder with the most changes, as its last two parts. */
export function signatureFile(changedFiles: readonly string[]): string | undefined {
  const paths = changedFiles
    .map((path) => path.trim().replace(/^\.?\//, ''))
    .filter((path) => path && !UNINTERESTING_FILE_RE.test(path) && !UNINTERESTING_NAME_RE.test(path))
  // The key keeps its final slash, and files at the top of the project share the empty key.
  const folders = [...Map.groupBy(paths, (path) => path.slice(0, path.lastIndexOf('/') + 1))]
  const [, busiest = []] =
    folders.sort(([a, inA], [b, inB]) => inB.length - inA.length || b.length - a.length)[0] ?? []
  const [shortest] = busiest.sort((a, b) => a.length - b.length || textOrder(a, b))
  return shortest?.split('/').slice(-2).join('/').slice(0, 160)
}

/** Made of the subjects alone, so that it survives a rebase. */
export function stretchFingerprint(stretch: readonly Commit[]): string {
  // Keeps only a to z and digits, so "Add gift cards" and "add gift cards!" both become
  // "addgiftcards".
  const seeds = stretch.map(({ subject }) =>
    speakableSubject(subject)
      .toLowerCase()
      .replace(/[^a-z\d]/g, ''),
  )
  // Sorted, so the order of the commits does not change the fingerprint.
  return `x${fnv1a(seeds.sort().join('|')).toString(36)}`
}
