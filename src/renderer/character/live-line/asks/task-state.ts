import type { PendingExplanationOffer } from '../../offers/pending-offer.ts'
import type { Line } from '../line.ts'
import type { AskHistory } from './ask-history.ts'

type TaskLine = Pick<Line, 'turns' | 'goal' | 'activity' | 'closing' | 'output' | 'window'>

/** Whether a task runs, and which of the user's turns have already started one. */
export class TaskState {
  readonly #line: TaskLine
  readonly #offers: PendingExplanationOffer
  readonly #history: AskHistory
  #active = false
  #endedAt = 0
  #spentSeq = 0

  constructor(line: TaskLine, offers: PendingExplanationOffer, history: AskHistory) {
    this.#line = line
    this.#offers = offers
    this.#history = history
  }

  get active(): boolean {
    return this.#active
  }

  setActive(active: boolean): void {
    const line = this.#line
    const changed = active !== this.#active
    this.#active = active
    if (changed && active) this.#noteStarted()
    if (changed && !active) {
      this.#endedAt = Date.now()
      line.goal.noteTaskEnded()
      // An ask that was made during the task steered or replaced it, without a second report of a start.
      this.#history.noteDispatched()
    }
    if (active) {
      this.#offers.clear()
      this.#endedAt = 0
      line.window.close('task started')
    }
    line.activity.note()
  }

  /** Returns when the last task ended, once. Returns 0 while a task runs. */
  takeEndedAt(): number {
    const endedAt = this.#endedAt
    this.#endedAt = 0
    return endedAt
  }

  /** One turn starts at most one task. Turn 0 stands for no turn, and starts none. */
  mayStartFrom(seq: number): boolean {
    return seq > this.#spentSeq
  }

  spendTurn(seq: number): void {
    this.#spentSeq = Math.max(this.#spentSeq, seq)
  }

  /** Lets the turn start a task after all, unless a later turn has started one. */
  restoreTurn(seq: number): void {
    if (seq > 0 && this.#spentSeq === seq) this.#spentSeq = seq - 1
  }

  /** The owner may have taken the turn itself, without a tool call. */
  #noteStarted(): void {
    const { closing, output, turns, goal } = this.#line
    closing.reopen()
    output.noteTaskStarted()
    const seq = turns.last?.commitSeq ?? 0
    this.spendTurn(seq)
    goal.consume(seq)
    this.#history.noteDispatched()
    turns.thinkingAbout = ''
  }
}
