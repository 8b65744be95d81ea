import type { ActiveWorkContext } from '../../../shared/coding/work-context.ts'

const MIRROR_MIN_GAP_MS = 60_000

export type WorkMirror = ReturnType<typeof createWorkMirror>

/** The page's copy of the developer work that is going on. Reading it never waits. */
export function createWorkMirror(getWorkContext: () => Promise<ActiveWorkContext>) {
  let context: ActiveWorkContext | undefined
  let settledAt = Number.NEGATIVE_INFINITY
  let isPending = false

  function refreshWorkMirror(force = false): void {
    if (isPending || (!force && Date.now() - settledAt < MIRROR_MIN_GAP_MS)) return
    isPending = true
    getWorkContext()
      .then((answer) => {
        context = answer ?? context
      })
      .catch(() => {})
      .finally(() => {
        isPending = false
        settledAt = Date.now()
      })
  }

  return {
    refreshWorkMirror,
    /** Undefined before the first answer. Starts a refresh when the copy is old. */
    workMirror(): ActiveWorkContext | undefined {
      refreshWorkMirror()
      return context
    },
  }
}
