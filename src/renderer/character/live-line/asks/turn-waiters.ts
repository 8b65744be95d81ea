import type { UserTurns } from '../state/user-turns.ts'

/** Lets a tool call wait for the transcript of its turn, which the service may send after the call. */
export class TurnWaiters {
  readonly #turns: Pick<UserTurns, 'last'>
  readonly #waiters = new Set<{ seq: number; settle(): void }>()
  #settledSeq = 0

  constructor(turns: Pick<UserTurns, 'last'>) {
    this.#turns = turns
  }

  waitForUserTurn(seq: number, maxMs: number): Promise<void> {
    if (seq <= Math.max(this.#settledSeq, this.#turns.last?.commitSeq ?? 0)) return Promise.resolve()
    return new Promise((resolve) => {
      const settle = () => {
        clearTimeout(timer)
        this.#waiters.delete(waiter)
        resolve()
      }
      const waiter = { seq, settle }
      const timer = setTimeout(settle, maxMs)
      this.#waiters.add(waiter)
    })
  }

  /** The words of the turns up to `seq` are known, or never will be. */
  wake(seq: number): void {
    this.#settledSeq = Math.max(this.#settledSeq, seq)
    for (const waiter of this.#waiters) if (waiter.seq <= seq) waiter.settle()
  }
}
