import { maskToldSecretsForUser } from '../../../shared/memory/looks-secret.ts'
import { REDACTED } from '../../../shared/redaction/redact.ts'
import { maskSecretsForUser } from '../../../shared/redaction/scrub/shapes.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { type About, type ConversationTurn, formatAgedTranscript } from './transcript.ts'

const MAX_STORED = 40
const DEFAULT_MAX_TURNS = 8
const DEFAULT_MAX_AGE_MS = 10 * 60_000
const PRIOR_ASK_MAX_AGE_MS = 120_000
const PRIOR_MAX_AGE_MS = 30 * 60_000
const PRIOR_TURNS = 10

/** Context that Jarn injects into a turn, such as "[screen] …" or "[task ended] …". */
const BRACKETED_CONTEXT_RE = /^\[(?:screen|context|task|system|memory|background)\b[^\]]*\](?!\()/i

/** What the caller knows of a turn beside its words. */
interface TurnFacts extends Pick<ConversationTurn, 'askId' | 'about'> {
  now?: number
}

type TurnListener = (turn: ConversationTurn) => void

const copies = (turns: ConversationTurn[], count: number) =>
  turns.slice(Math.max(0, turns.length - count)).map((turn) => ({ ...turn }))

/** The ask that is being answered may be the newest turn already. */
function withoutAsk(turns: ConversationTurn[], ask: string): ConversationTurn[] {
  const current = ask.trim()
  const newest = turns.at(-1)
  const isNewest =
    current && newest?.role === 'user' && (current.endsWith(newest.text) || newest.text.endsWith(current))
  return isNewest ? turns.slice(0, -1) : turns
}

/** What the user and Jarn said last. It is kept in memory only; a page has one. */
export class RecentConversation {
  readonly #recentLaneOn: () => boolean
  readonly #listeners = createListeners<[ConversationTurn]>('[jarn-guide] recent conversation')
  #turns: ConversationTurn[] = []
  #cutAt = Number.NEGATIVE_INFINITY
  #chatAt = Number.NEGATIVE_INFINITY

  /** While `recentLaneOn` returns false, nothing is recorded and every reader gets nothing. */
  constructor(recentLaneOn: () => boolean = () => true) {
    this.#recentLaneOn = recentLaneOn
  }

  recordConversationTurn(
    role: ConversationTurn['role'],
    said: string,
    route?: string,
    { now = Date.now(), askId, about }: TurnFacts = {},
  ): void {
    if (!this.#recentLaneOn()) return
    const text =
      role === 'user' ? maskToldSecretsForUser(said.trim()) : maskSecretsForUser(said.trim(), REDACTED)
    if (!text || BRACKETED_CONTEXT_RE.test(text)) return
    const turn = {
      role,
      text,
      at: now,
      ...(route && { route }),
      ...(askId && { askId }),
      ...(about && { about }),
    }
    const newest = this.#turns.at(-1)
    if (newest?.role === role && newest.text === text) {
      // A one-sentence answer is first recorded as a spoken line, and only then as the answer.
      const becameAnswer =
        newest.route === 'voice' && role === 'jarn' && route !== undefined && route !== 'voice'
      // An answer that is then read out stays the answer.
      const isReadOut = route === 'voice' && newest.route !== undefined
      Object.assign(newest, turn, isReadOut && { route: newest.route })
      if (becameAnswer) this.#listeners.emit(turn)
      return
    }
    this.#turns = [...this.#turns, turn].slice(-MAX_STORED)
    this.#listeners.emit(turn)
  }

  recordJarnTurn(text: string, route?: string, about?: About): void {
    this.recordConversationTurn('jarn', text, route, { about })
  }

  /** The voice answers the user by itself, and its turns are not recorded here. */
  noteChat(): void {
    this.#chatAt = Date.now()
  }

  /**
   * What "it" means in the user's `ask`: what Jarn's last line was about, however long ago, or null when this page can't name
   * that. Undefined when nothing was said lately.
   */
  spokenOf(ask: string): About | null | undefined {
    const now = Date.now()
    const turns = withoutAsk(this.#turnsWithin(Number.POSITIVE_INFINITY, now), ask)
    // What is only spoken is an answer read out in other words, progress or a notice.
    const last = turns.findLast(({ role, route }) => role === 'user' || route !== 'voice')
    const { at = 0 } = last ?? {}
    const about = this.#chatAt > at ? undefined : last?.about
    const isSilence = now - Math.max(at, this.#chatAt) > DEFAULT_MAX_AGE_MS
    return isSilence ? about && { ...about, isNew: false, isOld: true } : (about ?? null)
  }

  /** A repeat of the newest turn is reported only when it makes a spoken line the answer. Returns an unsubscribe function. */
  onRecentTurnRecorded(listener: TurnListener): () => void {
    return this.#listeners.add((turn) => listener({ ...turn }))
  }

  /** Drops the turns that are deleted, and what Jarn said to them. */
  forgetTurns(isDeleted: (turn: ConversationTurn) => boolean): void {
    let isAskDeleted = false
    this.#turns = this.#turns.filter((turn) => {
      if (turn.role === 'user') isAskDeleted = isDeleted(turn)
      return !isAskDeleted && !isDeleted(turn)
    })
  }

  clearRecentConversation(): void {
    this.#turns = []
  }

  /** Starts a new conversation: older turns stay recent, but are no longer its history. */
  cutConversation(now = Date.now()): void {
    this.#cutAt = now
  }

  recentTurns({
    now = Date.now(),
    maxTurns = DEFAULT_MAX_TURNS,
    maxAgeMs = DEFAULT_MAX_AGE_MS,
  } = {}): ConversationTurn[] {
    return copies(this.#turnsWithin(maxAgeMs, now), maxTurns)
  }

  /** Returns the user's latest ask other than the current one, while it is recent. */
  priorUserAsk(
    current: string,
    { now = Date.now(), maxAgeMs = PRIOR_ASK_MAX_AGE_MS } = {},
  ): string | undefined {
    return this.#turnsWithin(maxAgeMs, now).findLast(
      ({ role, text }) => role === 'user' && text !== current.trim(),
    )?.text
  }

  /** Returns the turns of the current conversation, without the `ask` that is being answered. */
  priorConversationTurns({ now = Date.now(), ask = '' } = {}): ConversationTurn[] {
    const turns = this.#turnsWithin(PRIOR_MAX_AGE_MS, now).filter(({ at }) => at >= this.#cutAt)
    return copies(withoutAsk(turns, ask), PRIOR_TURNS)
  }

  priorConversation({ now = Date.now(), ask = '' } = {}): string {
    return formatAgedTranscript(this.priorConversationTurns({ now, ask }), now)
  }

  #turnsWithin(maxAgeMs: number, now: number): ConversationTurn[] {
    return this.#recentLaneOn() ? this.#turns.filter(({ at }) => now - at <= maxAgeMs) : []
  }
}
