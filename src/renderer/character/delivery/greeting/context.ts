/*
 * Builds the prompt for a greeting from the newest session and from memory. A generator yields one
 * line at a time and the caller collects them, so a failure part of the way keeps the lines before
 * it. With no lines at all, the voice is told to treat this as a first hello.
 */
import { countOf } from '../../../../shared/util/words.ts'
import type { PageMemory } from '../../../shared/memory/page-memory.ts'
import { sessionHistoryDigest } from '../../../shared/work-sessions/history-digest.ts'
import type { WorkSession } from '../../../shared/work-sessions/session.ts'

const HOUR_MS = 60 * 60_000
const GREET_RETURN_GAP_MS = 2 * HOUR_MS
const DAYS_FROM_HOURS = 36
/**
 * The last alternative also rejects titles of up to two characters, including an empty one.
 * Trailing punctuation is ignored, so "Hello!" is rejected and "Hello world" is kept.
 */
const JUNK_TITLE_RE =
  /^(?:new session|task|untitled|hi|hey|hello|yes|no|ok(?:ay)?|thanks|thank you|test|.{0,2})\W*$/i
const FIRST_HELLO =
  'This is a first hello: do not imply shared history or recite that you have nothing saved.'

export interface GreetingSources {
  /** The newest first. */
  listSessions(): WorkSession[]
  memoryForAsk: PageMemory['memoryForAsk']
}

/**
 * Empty from 60 rounded minutes on, where absenceLine gives the time in hours or days. A time in
 * the future counts as 0 minutes.
 */
function lastActive(sinceMs: number): string {
  const minutes = Math.max(0, Math.round(sinceMs / 60_000))
  if (minutes >= 60) return ''
  return ` (last active ${minutes === 0 ? 'a moment' : `about ${countOf(minutes, 'minute')}`} ago)`
}

/**
 * Exactly 2 hours is still the same stretch of work. From 36 rounded hours on, days are used: 36
 * hours give "about 2 days".
 */
function absenceLine(sinceMs: number): string {
  if (sinceMs <= GREET_RETURN_GAP_MS)
    return 'They were here just a little while ago — this is the same stretch of work, not a return.'
  const hours = Math.round(sinceMs / HOUR_MS)
  return `They have been away about ${hours >= DAYS_FROM_HOURS ? `${Math.round(hours / 24)} days` : `${hours} hours`}.`
}

function* historyLines({ listSessions, memoryForAsk }: GreetingSources): Generator<string> {
  const [session] = listSessions()
  if (session) {
    const title = session.title.trim()
    // Without either time, the title and digest are still used, but no age is stated.
    const at = session.updatedAt || session.createdAt
    if (!JUNK_TITLE_RE.test(title))
      yield `A PAST conversation was titled "${title}"${at ? lastActive(Date.now() - at) : ''}. This is history, NOT what is on their screen now: never say they are "still" on it, never describe it as open, and only mention it at all as something to pick back up.`
    const digest = sessionHistoryDigest(session, { maxTurns: 4, maxChars: 420 })
    if (digest) yield `Past conversation, not proof of current screen or successful completion: ${digest}`
    if (at) yield absenceLine(Date.now() - at)
  }
  const memory = memoryForAsk(
    { ask: 'what are we working on' },
    { limit: 6, cap: 700, tag: 'greeting', whenEmpty: 'silent' },
  )
  if (memory) yield memory
}

/** Tells the voice how to greet, what the user last worked on and how long they were away. */
export function greetingContext(direction: string, sources: GreetingSources): string {
  const lines: string[] = []
  try {
    for (const line of historyLines(sources)) lines.push(line)
  } catch (error) {
    console.warn('[jarn-realtime] the greeting has only part of its context:', error)
  }
  return lines.length > 0 ? [direction, ...lines].join('\n') : `${direction} ${FIRST_HELLO}`
}
