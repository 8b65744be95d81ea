/*
 * Turns a session into a short text for prompts: an optional note, a head line for what lies
 * before the window, and one line per recent turn. When the text is too long, the oldest turn
 * lines go first, so the latest exchange survives longest.
 */
import { clamp } from '../../../shared/util/clamp.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { countOf } from '../../../shared/util/words.ts'
import { repliedFromModelMemory } from './reply-source.ts'
import type { SessionTurn, WorkSession } from './session.ts'

const DIGEST_DEFAULT_TURNS = 6
const DIGEST_MAX_TURNS = 12
const DIGEST_DEFAULT_CHARS = 2400
const DIGEST_MIN_CHARS = 120
const DIGEST_MAX_CHARS = 8000
const DIGEST_SIDE_CAP = 160
const DIGEST_REPLY_NOTE = 'These are earlier replies, not verified facts:'
const HEAD = 'earlier this session: '

const READ_NAMED_SOURCE_RE = phrase`\b(?:read|check|look (?:at|in|up)|according to|open)\b.{0,60}
  (?:\b(?:docs?|documentation|page|site|website|file|source|readme|article|email|notes?)\b|https?:|\w\.[a-z]{2,4}\b)`

interface DigestOptions {
  maxTurns?: number
  maxChars?: number
  ask?: string
  replyNote?: boolean
}

function headLine({ summary, turnCount, subject, title }: WorkSession, windowed: number): string {
  if (summary.trim()) return (HEAD + summary.trim()).slice(0, 400)
  const older = turnCount - windowed
  // With 10 turns in all and 6 in the window, the head line counts 4 more. Without older turns
  // there is none.
  return older > 0 ? `${HEAD}${(subject || title).slice(0, 160)} (${countOf(older, 'more step')})` : ''
}

function turnLine({ prompt, outcome, route }: SessionTurn): string {
  const mark = repliedFromModelMemory(route) ? '(from model memory, nothing was read) ' : ''
  return `- asked "${prompt.slice(0, DIGEST_SIDE_CAP)}" → ${mark}${outcome.slice(0, DIGEST_SIDE_CAP)}`
}

/** The session's latest turns as the text that prompts carry. */
export function sessionHistoryDigest(session: WorkSession, options: DigestOptions = {}): string {
  // The note is on by default only for callers that set no length of their own.
  const { maxTurns = DIGEST_DEFAULT_TURNS, maxChars, ask = '', replyNote = maxChars === undefined } = options
  const limit = clamp(maxChars ?? DIGEST_DEFAULT_CHARS, DIGEST_MIN_CHARS, DIGEST_MAX_CHARS)
  // The lower bound of 1 matters: slice(-0) would return all the turns.
  const windowed = session.turns.slice(-clamp(maxTurns, 1, DIGEST_MAX_TURNS))
  // A model would repeat its earlier guess in place of reading the source.
  const wantsSource = READ_NAMED_SOURCE_RE.test(ask)
  const lines = windowed.filter(({ route }) => !wantsSource || !repliedFromModelMemory(route)).map(turnLine)
  const lead = [replyNote && lines.length > 0 && DIGEST_REPLY_NOTE, headLine(session, windowed.length)]
  const text = () => [...lead, ...lines].filter(Boolean).join('\n')
  // Keeps at least one turn line, so the final cut may still shorten the text.
  while (text().length > limit && lines.length > 1) lines.shift()
  return text().slice(0, limit)
}
