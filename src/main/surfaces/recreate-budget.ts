export const RECREATE_WINDOW_MS = 60_000
export const RECREATE_MAX = 3
export const RECREATE_COOLDOWN_MS = 30_000

/**
 * Limits how often a crashing page is recreated: a few times at once, then once after a pause ("later"), and
 * not for crashes during the pause ("wait").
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
