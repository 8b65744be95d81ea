import type { Line } from '../../line.ts'

const START_TASK_ACK_WINDOW_MS = 8000

/**
 * Whether the user has heard that the current task started. The voice model, an opener, the line's start line and
 * the agent's first line may each say so, and only the first of them should.
 */
export class TaskStart {
  readonly #line: Pick<Line, 'asks' | 'turns'>
  /** `duringTask` is false until the task that the acknowledgement announced has begun. */
  #ack: { turnSeq: number; at: number; duringTask: boolean } | undefined

  constructor(line: Pick<Line, 'asks' | 'turns'>) {
    this.#line = line
  }

  get acknowledged(): boolean {
    const ack = this.#ack
    if (ack?.turnSeq !== this.#line.turns.commitSeq) return false
    return ack.duringTask ? this.#line.asks.taskActive : Date.now() - ack.at <= START_TASK_ACK_WINDOW_MS
  }

  noteAcknowledged(): void {
    this.#ack = {
      turnSeq: this.#line.turns.commitSeq,
      at: Date.now(),
      duringTask: this.#line.asks.taskActive,
    }
  }

  /** After an answer, the task that gave it needs no acknowledgement, but the next task does. */
  noteAnswer(): void {
    if (this.#line.asks.taskActive) this.noteAcknowledged()
    else this.#ack = undefined
  }

  noteTaskStarted(): void {
    if (this.#ack && !this.#ack.duringTask && this.acknowledged) this.#ack.duringTask = true
    else this.#ack = undefined
  }
}
