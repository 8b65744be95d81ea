/*
 * Reads the latest line of an ask as a request for a list of pull requests or for the status of
 * one. Requests to change something are refused first, and a number in the line settles the matter
 * before the list patterns are tried. A question whether "it" is ready takes its number from
 * earlier turns, the referent or the last list shown. Both kinds of result get their repository or
 * project from `extractPrTarget`.
 */
import { envelopeTurns, VOICE_ENVELOPE_HEAD } from '../../../../shared/asks/ask-turns.ts'
import { latestLineOf, referentOf } from '../../../../shared/asks/envelope.ts'
import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import type { GhReadAsk } from '../../../../shared/ipc/project-git.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { firstProject, NAME, projectToken, slugIn } from './project-token.ts'

export type PrTarget = Pick<GhReadAsk, 'repo' | 'project'>

const MAX_ASK_CHARS = 8000
const MAX_LINE_CHARS = 300

/** "PR" also stands for public relations. */
export const PR_WORD = phrase`\b(?:prs?(?! (?:campaign|team|firm|agency|jobs?|strategy)\b)|pull requests?)\b`
export const READY_RE = phrase`\b(?:(?:ready|good|safe|ok|okay) to (?:merge|go|ship|land)|mergeable|(?:is|are) .{1,40} ready|can (?:i|we) merge)\b`

const NAMED_REPO_RE = phrase`\b(?:the|my|our) (${NAME}) (?:repo|repository|codebase)\b`
const PLACE_RE = phrase`\b(?:on|for|in|of|at|from|inside) (?=(?:the |my |our )?(${NAME}))`
const OWNER_RE = phrase`(?<![\w.-])(${NAME})(?:'s)? (?:open )?(?:prs|pull requests)\b`

/**
 * An "owner/name" outranks a project name and leaves `project` empty. Without either, `project` is
 * still "" and `repo` is absent.
 */
export function extractPrTarget(text: string): PrTarget {
  const repo = slugIn(text)
  if (repo) return { repo, project: '' }
  const project =
    projectToken(NAMED_REPO_RE.exec(text)?.[1]) ||
    firstProject(text, PLACE_RE) ||
    projectToken(OWNER_RE.exec(text)?.[1])
  return { project }
}

/**
 * "Open pr 5" is an action, but "open prs" is not, because a space or "#" must follow "pr".
 */
const WRITE_RE = phrase`
  (?:^|\b(?:and|then|so) )(?:merge|close|reopen|approve|reject|create|make|comment|review|rebase|fix|update|edit|assign|
  check\s?out|open (?:an?|the|pr|pull request)(?= |#))\b`
const SAFE_PHRASES_RE = /\bmake (?:sure|certain)\b/gi
const MY_LATEST_RE = phrase`\b(?:my|our) (?:last|latest|newest|most recent|recent) (?:prs?|pull requests?)\b`
const HISTORY_RE = phrase`\b(?:did (?:i|we)|have (?:i|we)|yesterday|last (?:week|month)|this (?:week|month)|merged|shipped)\b`
const STATUS_RE = phrase`\b(?:status|state|how(?:'s| is)|checks|passing|failing|green|approved|merged|blocked|conflicts?)\b`
const NUMBER_RE = /(?:#|\b(?:pr|pull request) ?(?:#|number )?)(\d{1,7})\b/i
const ONLY_NUMBER_RE = /^(?:(?:what about|and|how about) )?#\d+$/i
const REFERS_BACK_RE = /\b(?:it|that(?: one)?|this one)\b/i
const PRS_PLURAL_RE = /\b(?:prs|pull requests)\b/i
const LIST_RE = phrase`\b(?:list|show|what|which|any|how many|open|my|closed|all|are there)\b`

function prNumberIn(text: string): number | undefined {
  // No match gives NaN, which becomes undefined, and so does the number 0.
  return Number(NUMBER_RE.exec(text)?.[1]) || undefined
}

/** Asks whether "it" is ready: the number comes from what was said or shown before. */
function readinessOfEarlier(ask: string, text: string, lastPrs: readonly number[]): GhReadAsk | null {
  const turns = ask.startsWith(VOICE_ENVELOPE_HEAD) ? envelopeTurns(ask).map((turn) => turn.text) : []
  // The newest turn comes first and the referent last: after "pr 3" and "no, pr 4", with "#5" as
  // the referent, "it" is 4.
  const context = [...turns.toReversed(), referentOf(ask)]
  // A last list counts only when it held a single number; with several, "it" could be any of them.
  const number = context.map(prNumberIn).find(Boolean) ?? (lastPrs.length === 1 ? lastPrs[0] : undefined)
  // Without a number, some text must at least mention a pull request, and the result then has no
  // `number`.
  if (!number && ![text, ...context].some((said) => PR_WORD.test(said))) return null
  return { kind: 'pr-status', ...extractPrTarget(text), ...(number && { number }), ready: true }
}

function listOf(text: string): GhReadAsk {
  const isMine = /\bmy (?:open )?(?:prs|pull requests)\b/i.test(text)
  const state = /\bclosed\b/i.test(text)
    ? 'closed'
    : /\ball (?:the )?(?:prs|pull requests)\b/i.test(text)
      ? 'all'
      : 'open'
  return { kind: 'pr-list', ...extractPrTarget(text), ready: false, ...(isMine && { author: '@me' }), state }
}

/** Reads an ask for a list of pull requests or the status of one. `lastPrs` are the numbers of the last list shown. */
export function classifyGhReadAsk(
  ask: string,
  { lastPrs = [] }: { lastPrs?: readonly number[] } = {},
): GhReadAsk | null {
  // Text over either limit becomes empty and ends in null below.
  const latest = ask.length <= MAX_ASK_CHARS ? latestLineOf(ask) : ''
  const text = latest.length <= MAX_LINE_CHARS ? stripRequestWords(latest) : ''
  if (!text || WRITE_RE.test(text.replace(SAFE_PHRASES_RE, ''))) return null

  const ready = READY_RE.test(text)
  const number = prNumberIn(text)
  if (number) {
    // A number alone is not enough. It needs a pull request word, a status word or a readiness
    // question beside it, unless the ask is little more than the number, as in "what about #42".
    const asksStatus = ready || PR_WORD.test(text) || STATUS_RE.test(text) || ONLY_NUMBER_RE.test(text)
    return asksStatus ? { kind: 'pr-status', ...extractPrTarget(text), number, ready } : null
  }
  // The later keys override those of `listOf`, whose state would be "open" for "my latest PRs".
  if (MY_LATEST_RE.test(text)) return { ...listOf(text), author: '@me', state: 'all' }
  if (ready && (PR_WORD.test(text) || REFERS_BACK_RE.test(text)))
    return readinessOfEarlier(ask, text, lastPrs)
  if (HISTORY_RE.test(text) && !/\bopen\b/i.test(text)) return null
  return PRS_PLURAL_RE.test(text) && LIST_RE.test(text) ? listOf(text) : null
}
