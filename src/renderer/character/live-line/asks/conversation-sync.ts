import type { ConversationTurn } from '../../../shared/conversation/transcript.ts'

/** Long enough for a task to finish after its ask. */
const ANSWER_PAIR_WINDOW_MS = 5 * 60_000

interface ExchangeSink {
  readonly taskActive: boolean
  recordExchange(exchange: { user: string; jarn: string; route: string }): boolean
}

/** Pairs the turns of the page's recent conversation into exchanges, and gives them to the live line. */
export class LiveConversationSync {
  readonly #sink: () => ExchangeSink | null | undefined
  #lastUser?: ConversationTurn
  #isAnswered = false

  constructor(sink: () => ExchangeSink | null | undefined) {
    this.#sink = sink
  }

  readonly onTurn = (turn: ConversationTurn): void => {
    if (turn.role === 'user') {
      this.#lastUser = turn
      this.#isAnswered = false
      return
    }
    const sink = this.#sink()
    const isTaskCaption = turn.route === 'voice' && sink?.taskActive && !turn.text.trim().endsWith('?')
    if (isTaskCaption) return
    const asked = this.#lastUser
    const pairs = asked && (!this.#isAnswered || turn.at - asked.at <= ANSWER_PAIR_WINDOW_MS)
    this.#isAnswered = true
    sink?.recordExchange({ user: pairs ? asked.text : '', jarn: turn.text, route: turn.route ?? 'unknown' })
  }

  /** Call when the account changes, so that one user's ask is not paired with the next user's answer. */
  readonly reset = (): void => {
    this.#lastUser = undefined
  }
}
