import { BARE_REPLY_TTL_MS, isBackchannel } from '../../spoken-turns/bind-bare-reply.ts'
import { taskPhraseOf } from '../../spoken-turns/task-phrase.ts'
import { startsFreshGoal } from '../../spoken-turns/turn-kinds.ts'
import type { PendingVoiceGoal } from '../state/pending-voice-goal.ts'
import { isActionShapedAsk, isHowToQuestion, standsForEarlierAsk } from './turn-shapes.ts'

export const PUSHBACK_WINDOW_MS = 60_000

interface DatedAsk {
  text: string
  at: number
}

const dated = (text: string): DatedAsk => ({ text, at: Date.now() })

const within = (ask: DatedAsk | undefined, maxAgeMs: number) =>
  ask && Date.now() - ask.at <= maxAgeMs ? ask.text : undefined

/** The earlier asks that a short reply such as "just do it" or "not that one" may point at. */
export class AskHistory {
  readonly #goal: PendingVoiceGoal
  #lastAction: DatedAsk | undefined
  #lastHowTo: DatedAsk | undefined
  #lastDispatched: DatedAsk | undefined
  /** The voice has answered something since the last task, so that "another one" may mean another joke. */
  #inChat = false

  constructor(goal: PendingVoiceGoal) {
    this.#goal = goal
  }

  /** Notes a turn. Returns the ask to act that it makes or insists on, if any. */
  note(turn: string): string | undefined {
    const insists = standsForEarlierAsk(turn)
    if (!insists && !isBackchannel(turn) && startsFreshGoal(turn)) this.#inChat = true
    if (!insists && isHowToQuestion(turn)) {
      this.#lastHowTo = dated(turn)
      // "Show me" now means this question, and not an ask before it.
      this.#lastAction = undefined
    }
    const ask = insists ? this.insistedAsk() : isActionShapedAsk(turn) ? turn : undefined
    if (ask) this.#lastAction = dated(ask)
    return ask
  }

  insistedAsk(): string | undefined {
    const ask =
      within(this.#lastAction, PUSHBACK_WINDOW_MS) ??
      within(this.#lastHowTo, BARE_REPLY_TTL_MS) ??
      this.#unfinishedGoal()
    return ask && (taskPhraseOf(ask) || ask)
  }

  /** The ask that a bare reply is about. */
  lastAskBefore(turn: string): { text?: string; at?: number } {
    const asks = [this.#lastAction, this.#inChat ? undefined : this.#lastDispatched, this.#lastHowTo]
    const consumed = this.#inChat ? undefined : this.#goal.recentlyConsumedGoal()
    return asks.find((ask) => ask && ask.text !== turn) ?? { text: consumed }
  }

  /** A task took the open asks, so an insistence must not start them again. */
  noteDispatched(ask = this.#lastAction?.text): void {
    this.#inChat = false
    if (ask) this.#lastDispatched = dated(ask)
    this.#lastAction = undefined
    this.#lastHowTo = undefined
  }

  noteNotStarted(ask: string): void {
    this.#lastAction = dated(ask)
  }

  #unfinishedGoal(): string | undefined {
    const goal = this.#goal.consumedGoalFinished() ? undefined : this.#goal.recentlyConsumedGoal()
    return goal && (isActionShapedAsk(goal) || isHowToQuestion(goal)) ? goal : undefined
  }
}
