/*
 * Decides whether a new ask belongs to an existing work session. The checks run from strong
 * signals to weak ones: a tapped chip, a correction or short steering line, a yes, words that
 * point back, and at last a shared topic or target. Each kind of evidence has its own time window,
 * and the session's last turn is the usual yardstick. Recording an ask in the open session uses
 * the same test but accepts more.
 */
import { isTaskLike, LOCAL_OPEN_RE } from '../../../shared/asks/ask-shapes.ts'
import { stripLeadFiller } from '../../../shared/asks/lead-ins.ts'
import { hasVerbHead } from '../../../shared/asks/verbs.ts'
import { keywordsOf } from '../../../shared/memory/keywords.ts'
import { afterYes } from '../../../shared/replies/plain-reply.ts'
import { BARE_DEIXIS_RE, STEER_RE } from '../../../shared/replies/short-lines.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import type { WorkSession } from './session.ts'

const MINUTE_MS = 60_000
const FOLLOW_ON_WINDOW_MS = 30 * MINUTE_MS
const SAME_TARGET_WINDOW_MS = 10 * MINUTE_MS
const CONVERSATION_JOIN_MS = 10 * MINUTE_MS
const WARM_TURN_MS = 5 * MINUTE_MS
const CHAT_FOLLOW_ON_MS = 2 * MINUTE_MS
const STEER_WORDS_MAX = 9

/**
 * Naming one of these says nothing about the target: two asks in the same browser may concern
 * unrelated sites, so the host has to match instead.
 */
const GENERIC_BROWSER_APPS = new Set(
  'browser,safari,chrome,google chrome,chromium,firefox,arc,brave,edge,microsoft edge,opera'.split(','),
)
/**
 * A bare "no" needs punctuation after it: "no, the other one" is a correction, "no idea" isn't.
 */
const CORRECTION_FOLLOW_RE = phrase`^(?:no[,.!]|nope\b|wrong\b|wait[,.]|undo\b|try again\b|i (?:said|meant|asked for)\b|
  not (?:that|this|there|quite)\b|(?:that|it)(?:'s| is| was) (?:not|wrong|the wrong)\b|(?:that|it) (?:didn't|doesn't) work)`
/**
 * "send it" and "send it to Bob" refer back, "send it now" doesn't. The lookahead lets "the
 * shorter one" through but not "the number one".
 */
const REFERS_BACK_RE = phrase`^(?:and|also|then|what about|how about|more|less|shorter|longer|simpler|explain simply)\b|\b(?:tell me more|what else|go on|keep going|
  the (?:same|(?!number)\w+er|first|second|third|last|next|previous) one|you (?:just )?(?:said|mentioned|found)|
  (?:about|of|with|do|explain|send|copy|save|close|open|read|shorten|translate) (?:it|that|them|those)(?: (?:to|again|for|in)\b|\W*$))`
const SCREEN_DEIXIS_RE = phrase`\b(?:this|that|these|those) (?:ones?|page|window|tab|button|file|link|list|message|note|error)s?\b|
  \b(?:here|there)\W*$`
const JUST_DID_RE = phrase`\b(?:you|we|i) just \w+|\bwhat (?:did|have) you (?:do|done)\b`
const QUESTION_RE = phrase`^(?:what|who|why|how|when|where|which|is|are|does|did|do (?:i|you|we)|was|were)\b|\?\s*$`
const ACTING_ROUTE_RE =
  /^(?:engine2|local-open|atlas|coach|saved|data-rung|loop:do)$|^(?:recipe:|background|connector)/i
/**
 * Passed through the same keyword function as the asks, so that both sides have the same word
 * forms.
 */
const NO_TOPIC = new Set(
  keywordsOf('want need like new one thing something some not jarn thanks www com up out'),
)

export interface FollowOnContext {
  now?: number
  /** The ask came from a chip that the session offered. */
  chipTap?: boolean
  /** The ask goes on with the one before. */
  follows?: boolean
  /** The ask arrived while the session's task was running. */
  liveTurn?: boolean
  liveConversation?: boolean
  /** The app or site that the ask names. */
  app?: string
  url?: string
}

/**
 * Adds a scheme where there is none, as the parser needs one. Text that still can't be parsed
 * gives an empty host.
 */
const hostOf = (url = '') =>
  URL.parse(url.includes('://') ? url : `https://${url}`)?.host.replace(/^www\./, '') ?? ''

/** Verbs are left out: "open Notes" and "open Mail" share no topic. */
const topicWords = (text: string) =>
  keywordsOf(text).filter((word) => word.length > 2 && !NO_TOPIC.has(word) && !hasVerbHead(word))

function sharesTopic(ask: string, { title, subject, turns }: WorkSession): boolean {
  // Older turns don't count, so a long session doesn't attract every ask that touches something it
  // once dealt with.
  const recent = turns.slice(-3).flatMap((turn) => [turn.prompt, turn.subject, ...turn.urls.map(hostOf)])
  const known = new Set([title, subject, ...recent].flatMap(topicWords))
  return topicWords(ask).some((word) => known.has(word))
}

/**
 * Looks at the last turn alone and gives undefined when there is none or it is too old.
 */
const lastTurnWithin = ({ turns }: WorkSession, windowMs: number, now: number) =>
  turns.slice(-1).find(({ at }) => now - at <= windowMs)

function sameTargetAsLastTurn(session: WorkSession, context: FollowOnContext, now: number): boolean {
  const last = lastTurnWithin(session, SAME_TARGET_WINDOW_MS, now)
  if (!last) return false
  const app = context.app?.trim().toLowerCase()
  if (app && !GENERIC_BROWSER_APPS.has(app) && app === last.app.toLowerCase()) return true
  const host = hostOf(context.url)
  // The check for an empty host keeps an ask without a URL from matching a stored URL that can't
  // be parsed.
  return host !== '' && last.urls.some((url) => hostOf(url) === host)
}

const isPlainQuestion = (ask: string) => QUESTION_RE.test(stripLeadFiller(ask)) && !isTaskLike(ask)

function quickChatFollowOn(ask: string, session: WorkSession, now: number): boolean {
  const last = lastTurnWithin(session, CHAT_FOLLOW_ON_MS, now)
  // A last turn that opened pages or acted was more than chat, so another question soon after it
  // proves no link.
  if (!last || last.urls.length > 0 || ACTING_ROUTE_RE.test(last.route)) return false
  return isPlainQuestion(last.prompt) && isPlainQuestion(ask)
}

/** Whether an ask continues the session's work. */
export function isFollowOn(rawAsk: string, session: WorkSession, context: FollowOnContext = {}): boolean {
  const { now = Date.now(), chipTap, liveTurn = false } = context
  const ask = rawAsk.trim()
  // This limit holds for chip taps too.
  if (!ask || now - session.updatedAt > FOLLOW_ON_WINDOW_MS) return false
  if (chipTap) return true
  const hasAntecedent = liveTurn || session.turns.length > 0
  const isWarm = liveTurn || lastTurnWithin(session, WARM_TURN_MS, now) !== undefined
  if (isWarm && CORRECTION_FOLLOW_RE.test(ask)) return true
  // A short steering line is settled here, so without anything to steer it is no follow-on,
  // whatever topic it shares.
  if (ask.split(/\s+/).length <= STEER_WORDS_MAX && STEER_RE.test(ask)) return hasAntecedent

  const rest = afterYes(ask)
  // An empty rest still counts as a yes below, but the patterns then need the whole ask to test.
  const body = rest || ask
  // A yes followed by something to open may be new work, so it has to pass the checks below.
  if (rest !== null && !LOCAL_OPEN_RE.test(body)) return hasAntecedent
  // Words that point back need something to point at, and words about the screen need a recent
  // turn. The last three checks do their own comparing with the session.
  return (
    (hasAntecedent && (BARE_DEIXIS_RE.test(body) || REFERS_BACK_RE.test(body))) ||
    (isWarm && (SCREEN_DEIXIS_RE.test(body) || JUST_DID_RE.test(body))) ||
    sharesTopic(body, session) ||
    quickChatFollowOn(body, session, now) ||
    sameTargetAsLastTurn(session, context, now)
  )
}

/** Whether an ask is recorded in the open session. That is wider than `isFollowOn`. */
export function joinsOpenSession(ask: string, session: WorkSession, context: FollowOnContext = {}): boolean {
  if (!ask.trim()) return false
  // Unlike in the follow-on test, a chip tap counts here however old the session is.
  if (context.chipTap || context.follows || isFollowOn(ask, session, context)) return true
  const { now = Date.now(), liveConversation = false, app, url } = context
  const namesTarget = Boolean(app || url) || LOCAL_OPEN_RE.test(ask)
  // An unrelated ask joins only during a live conversation, within ten minutes and without naming
  // a target of its own.
  return liveConversation && now - session.updatedAt <= CONVERSATION_JOIN_MS && !namesTarget
}
