/** What the hands are told beside the step's text, since they see nothing of the plan or the conversation. */
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { CheckSpec } from '../../../../shared/loop/plan/wire-plan.ts'
import type { ThreadEntry } from '../../../../shared/loop/situation.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import type { HandsRequest } from '../../tools/hands-contract.ts'

/**
 * The goal must begin with an opening verb, or with a search verb that an opening verb follows
 * within 120 characters. "Find the invoice and open it" matches, and GOES_ON lets its "and open"
 * pass.
 */
const OPENS_ITEM =
  /^(?:(?:find|search for|look for)\b.{0,120}?\b)?(?:open|go to|switch to|show|select|bring up)\b/i
/** After these words there is more to do than to open the item. */
const GOES_ON = /\b(?:and|then)\s+(?!open\b)\w/i
const URL_IN_THREAD_RE = /https?:\/\/[^\s<>"')\]]+/g
const THREAD_ENTRIES = 4
const HISTORY_MAX = 2600
const URLS_MAX = 10

/**
 * Leaves the goal as it is when the reference names no content, the content is blank or the goal
 * already holds the text, so the hands never read it twice.
 */
export function goalWithContent(goal: string, ref = '', interpretation?: PlanInterpretation): string {
  const id = ref.trim()
  const text = interpretation?.content.find((item) => item.id === id)?.text.trim()
  if (!goal || !text || goal.includes(text)) return goal
  return `${goal}\nThe text to write (content ${id}), exactly as given, nothing added or left out:\n"""\n${text}\n"""`
}

/**
 * Gives an empty string for a check without a value or of another kind; goalWithEndState filters
 * those out.
 */
function endState({ kind, target, value: given }: CheckSpec): string {
  const value = trimmedText(given, 120)
  if (!value) return ''
  if (kind === 'text_visible')
    return `the window shows "${value}" as the open item (its header, title or selected row says it)`
  if (kind === 'window_exists') return `a ${target} window titled with "${value}" is open`
  return kind === 'url_is' ? `the page address is ${value}` : ''
}

export function goalWithEndState(goal: string, checks: readonly CheckSpec[]): string {
  const states = checks.map(endState).filter(Boolean)
  // "Open Notes and write a line" matches GOES_ON and stays unchanged, since a stop at the opened
  // item would leave the writing undone.
  if (states.length === 0 || !OPENS_ITEM.test(goal) || GOES_ON.test(goal)) return goal
  return `${goal}\nDone when ${states.join(' and ')}. Look first: when that is already true, end with done before any action; once it is true, end with done (never search for it or open it again).`
}

/**
 * A blank phrase falls back to the id, because || also skips an empty string.
 */
const referentsOf = ({ focus = [] }: ThreadEntry) => focus.map(({ id, phrase }) => phrase?.trim() || id)

function historyLine(entry: ThreadEntry): string {
  const parts = {
    User: entry.said.slice(0, 240),
    // What was spoken may only have announced work that then failed.
    Jarn: entry.answer?.slice(0, 320),
    Status: entry.status === 'done' ? undefined : entry.status,
    Referents: referentsOf(entry).slice(0, 4).join(', '),
    Outputs: entry.links?.slice(0, 3).join(', '),
  }
  // Labels with no text drop out, so a finished ask has no Status part.
  return Object.entries(parts)
    .flatMap(([name, text]) => (text ? `${name}: ${text}` : []))
    .join(' | ')
}

export function sessionFromThread(thread: readonly ThreadEntry[]): HandsRequest['session'] {
  const recent = thread.slice(-THREAD_ENTRIES)
  const texts = recent.flatMap(({ links = [], steps, spoken }) => [
    ...links,
    ...steps.flatMap(({ target, read }) => [target, read]),
    spoken,
  ])
  // A link at the end of a sentence would otherwise keep its full stop.
  const found = (texts.join(' ').match(URL_IN_THREAD_RE) ?? []).map((url) =>
    trimEndChars(url, '.,;:!?').slice(0, 300),
  )
  // Repeats go before the cap, so they take no place from other addresses.
  const urls = [...new Set(found)].slice(0, URLS_MAX)
  // The newest entry with a usable text wins: its first referent, or else what the user said.
  const subject =
    recent.map((entry) => trimmedText(referentsOf(entry)[0] ?? entry.said, 200)).findLast(Boolean) ?? ''
  const history = recent.map(historyLine).filter(Boolean).join('\n').slice(0, HISTORY_MAX)
  return subject || history || urls.length > 0 ? { subject, history: history.split('\n'), urls } : undefined
}
