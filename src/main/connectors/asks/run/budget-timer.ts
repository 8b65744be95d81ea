import { unrefTimer } from '../../../../shared/util/unref-timer.ts'

/** The longest that an ask without a change may take, its closing turn included. */
const GRACE_CAP_MS = 30_000
const MAX_CLOSING_MS = 6000
const MIN_CLOSING_MS = 250

interface BudgetTimerDeps {
  /** Whether the model is writing its answer from replies that are in hand. */
  isClosing(): boolean
  onExtended(ms: number): void
  /** The time is up. */
  onEnd(): void
}

/** The time of one ask. It is extended once, for a model that already has what it needs. */
export function createBudgetTimer({ isClosing, onExtended, onEnd }: BudgetTimerDeps) {
  const startedAt = performance.now()
  let timer: ReturnType<typeof setTimeout> | undefined
  let hasExtended = false

  function arm(ms: number): void {
    clearTimeout(timer)
    timer = setTimeout(end, ms)
    unrefTimer(timer)
  }
  function end(): void {
    const left = Math.min(GRACE_CAP_MS - (performance.now() - startedAt), MAX_CLOSING_MS)
    if (hasExtended || !isClosing() || left <= MIN_CLOSING_MS) {
      onEnd()
      return
    }
    hasExtended = true
    onExtended(left)
    arm(left)
  }
  return { arm, clear: () => clearTimeout(timer) }
}
