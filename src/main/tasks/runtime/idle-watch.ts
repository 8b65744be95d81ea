import { unrefTimer } from '../../../shared/util/unref-timer.ts'

export type IdleWatch = ReturnType<typeof createIdleWatch>

/** Calls each callback once when it was not renewed for `idleMs`. All share one timer, however many tasks there are. */
export function createIdleWatch(idleMs: number) {
  /** When each callback is due, soonest first. */
  const due = new Map<() => void, number>()
  let timer: NodeJS.Timeout | undefined

  function callIdle(): void {
    timer = undefined
    const now = performance.now()
    for (const [onIdle, at] of due) {
      if (at > now) break
      due.delete(onIdle)
      onIdle()
    }
    arm()
  }

  function arm(): void {
    const [next] = due.values()
    if (timer || next === undefined) return
    timer = setTimeout(callIdle, next - performance.now())
    unrefTimer(timer)
  }

  return {
    renew(onIdle: () => void): void {
      due.delete(onIdle)
      due.set(onIdle, performance.now() + idleMs)
      arm()
    },
    forget(onIdle: () => void): void {
      due.delete(onIdle)
      if (due.size > 0) return
      clearTimeout(timer)
      timer = undefined
    },
  }
}
