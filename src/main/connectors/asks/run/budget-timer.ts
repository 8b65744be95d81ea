import { unrefTimer } from '../../../../shared/util/unref-timer.ts'

export type SlowParty = 'service' | 'model'

interface BudgetTimerDeps {
  /** The longest that the model may think, over all its turns. */
  modelMs: number
  /** The time of this party is up. */
  onEnd(slow: SlowParty): void
}

/** The time of one ask. While the model thinks, the service's time stands still. */
export function createBudgetTimer({ modelMs, onEnd }: BudgetTimerDeps) {
  const left = { service: 0, model: modelMs }
  let timer: ReturnType<typeof setTimeout> | undefined
  let running: { party: SlowParty; since: number } | undefined

  function clear(): void {
    clearTimeout(timer)
    running = undefined
  }
  function start(party: SlowParty): void {
    clear()
    running = { party, since: performance.now() }
    timer = setTimeout(() => {
      clear()
      onEnd(party)
    }, left[party])
    unrefTimer(timer)
  }
  /** Does nothing before `arm` and after the end. */
  function switchTo(party: SlowParty): void {
    if (!running) return
    left[running.party] -= performance.now() - running.since
    start(party)
  }
  return {
    /** Gives the service this much time from now on. */
    arm(ms: number): void {
      left.service = ms
      start('service')
    },
    modelStarts: () => switchTo('model'),
    modelEnds: () => switchTo('service'),
    clear,
  }
}
