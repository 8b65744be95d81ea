export const RECREATE_WINDOW_MS = 60_000
export const RECREATE_MAX = 3
export const RECREATE_COOLDOWN_MS = 30_000

/**
 * Keeps a page that always crashes from being rebuilt without end: a few rebuilds at once, then one after a
 * pause ("later"), and none for the deaths meanwhile ("wait").
 */
export function createRecreateBudget(): (name: string, now: number) => 'now' | 'later' | 'wait' {
  const histories = new Map<string, { times: number[]; delayedUntil: number }>()
  return (name, now) => {
    const history = histories.get(name) ?? { times: [], delayedUntil: 0 }
    histories.set(name, history)
    if (now < history.delayedUntil) return 'wait'
    history.times = history.times.filter((time) => now - time < RECREATE_WINDOW_MS)
    if (history.times.length >= RECREATE_MAX) {
      history.delayedUntil = now + RECREATE_COOLDOWN_MS
      history.times = []
      return 'later'
    }
    history.times.push(now)
    return 'now'
  }
}
