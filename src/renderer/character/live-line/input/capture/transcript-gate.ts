import { interactionFallback } from '../../../../shared/trace/interaction-clock.ts'
import type { Line } from '../../line.ts'

const TRANSCRIPT_GATE_MS = 1500
const TRANSCRIPT_LATE_MS = 2500

type GateLine = Pick<Line, 'turns' | 'input' | 'output'>

/** Holds back the reply to a committed turn until its words are known, but not for ever. */
export class TranscriptGate {
  readonly #line: GateLine
  #armed: { reason: string; afterSeq: number } | null = null
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(line: GateLine) {
    this.#line = line
  }

  get isArmed(): boolean {
    return this.#armed !== null
  }

  /** `alreadyCommitted`: the service has acknowledged the turn's commit before this call. */
  arm(reason: string, alreadyCommitted = false): void {
    this.clear('superseded by a newer turn')
    this.#armed = { reason, afterSeq: this.#line.turns.commitSeq - (alreadyCommitted ? 1 : 0) }
    this.#timer = setTimeout(() => {
      console.log(
        `[jarn-latency] ptt-turn transcript not in yet after ${TRANSCRIPT_GATE_MS}ms — waiting up to ${TRANSCRIPT_LATE_MS}ms more for the final words`,
      )
      this.#timer = setTimeout(() => this.#answerAnyway(reason), TRANSCRIPT_LATE_MS)
    }, TRANSCRIPT_GATE_MS)
  }

  /** When the gate waits for this item, clears it and returns the reason it was armed with. */
  claim(itemId: string): string | undefined {
    const { commitSeq, lastCommitItemId } = this.#line.turns
    const armed = this.#armed
    if (!armed || commitSeq <= armed.afterSeq || !itemId || itemId !== lastCommitItemId) return undefined
    this.#disarm()
    return armed.reason
  }

  clear(reason: string): void {
    if (this.#armed) console.log(`[jarn-latency] ptt-turn transcript gate cleared (${reason})`)
    this.#disarm()
  }

  #disarm(): void {
    clearTimeout(this.#timer)
    this.#armed = null
  }

  #answerAnyway(reason: string): void {
    const { commitSeq, lastCommitItemId } = this.#line.turns
    // A typed turn has requested its own reply.
    if (this.#armed && commitSeq > this.#armed.afterSeq && !lastCommitItemId) {
      this.clear('superseded by a newer turn')
      return
    }
    // The voice is muted during a newer hold. Its commit replaces this gate; after a cancel the turn is still answered.
    if (this.#line.input.capturing) {
      this.#timer = setTimeout(() => this.#answerAnyway(reason), TRANSCRIPT_GATE_MS)
      return
    }
    this.#disarm()
    interactionFallback('asr-gate-timeout')
    console.warn(
      `[jarn-latency] ptt-turn transcript did not land in ${TRANSCRIPT_GATE_MS + TRANSCRIPT_LATE_MS}ms — answering anyway (a slow transcript never costs an ask)`,
    )
    this.#line.output.requestResponse(reason)
  }
}
