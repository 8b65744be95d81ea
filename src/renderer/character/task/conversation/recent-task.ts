import { redactUrl } from '../../../../shared/redaction/redact.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { countOf } from '../../../../shared/util/words.ts'

const FOLLOW_UP_WINDOW_MS = 10 * 60_000
const ASK_CAP = 160
const OUTCOME_CAP = 200
const SUMMARY_CAP = 200
const APP_CAP = 60

export interface RecentTaskRecord {
  runId: number
  ask: string
  outcome: string
  ok: boolean
  at: number
  url?: string
  app?: string
  summary?: string
  stoppedByUser?: true
}

/** The voice service gets the address, so the token of a reset or invite link must not stay in its path. */
const cleanUrl = (address = '') => (/^https?:\/\//i.test(address) ? redactUrl(address) : '')

/** The record that is kept of a finished turn; null for a turn without an ask. */
export function recentTaskOf(turn: RecentTaskRecord): RecentTaskRecord | null {
  const ask = oneLine(turn.ask, ASK_CAP)
  const url = cleanUrl(turn.url)
  const app = oneLine(turn.app ?? '', APP_CAP)
  const summary = oneLine(turn.summary ?? '', SUMMARY_CAP)
  const outcome = oneLine(turn.outcome.replace(/^(?:done|gave_up):\s*/i, ''), OUTCOME_CAP)
  if (!ask) return null
  const { runId, ok, at } = turn
  return {
    runId,
    ask,
    outcome,
    ok,
    at,
    ...(url && { url }),
    ...(app && { app }),
    ...(summary && { summary }),
  }
}

const agoWords = (ms: number) =>
  ms < 60_000 ? 'just now' : `${countOf(Math.round(ms / 60_000), 'minute')} ago`

/** Tells the live voice what "this site" refers to. Empty when no task finished lately. */
export function recentTaskVoiceLine(record: RecentTaskRecord | null, now = Date.now()): string {
  if (!record || record.stoppedByUser || now - record.at > FOLLOW_UP_WINDOW_MS) return ''
  const { ask, ok, summary, outcome, url, app } = record
  const where = [url, app].filter(Boolean).join(' in ')
  const result = `${ok ? '' : 'did not finish, '}${summary ?? outcome}${where && `; it ended on ${where}`}`
  return `the task you just finished (${agoWords(now - record.at)}, your own record, unverified): asked "${ask}", ${result}. "This site" or "what you just did" refers to it.`
}
