import { backgroundTaskActive, type ListedTask } from './lists.ts'

/** How long a task that has just completed stays in the live list. */
export const JUST_FINISHED_MS = 60_000

export type JustFinishedTracker = ReturnType<typeof createJustFinishedTracker>

/** Remembers which tasks were seen running and have completed since. */
export function createJustFinishedTracker() {
  const active = new Set<string>()
  const until = new Map<string, number>()
  const marks = (now: number) => [...until].filter(([, end]) => end > now)

  return {
    /** To be called with each list that arrives. */
    observe(tasks: readonly ListedTask[], now: number): void {
      for (const task of tasks) {
        if (backgroundTaskActive(task)) {
          active.add(task.id)
          until.delete(task.id)
        } else if (active.delete(task.id) && task.status === 'completed') {
          until.set(task.id, now + JUST_FINISHED_MS)
        }
      }
    },
    ids: (now: number) => marks(now).map(([id]) => id),
    nextExpiry(now: number): number | null {
      const ends = marks(now).map(([, end]) => end)
      return ends.length > 0 ? Math.min(...ends) : null
    },
  }
}
