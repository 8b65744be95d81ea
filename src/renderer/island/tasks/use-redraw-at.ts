import { useEffect, useReducer } from 'react'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { backgroundTaskQueueRecheckAt } from './model/waiting.ts'

/** Redraws the view at a time in ms. */
export function useRedrawAt(at: number | null): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    if (at === null) return
    const timer = setTimeout(redraw, Math.max(0, at - Date.now()))
    return () => clearTimeout(timer)
  }, [at])
}

/** Redraws the view when a queued task turns from starting to waiting. */
export const useQueueRecheck = (tasks: readonly BackgroundTask[]) =>
  useRedrawAt(backgroundTaskQueueRecheckAt(tasks, Date.now()))
