export interface ShownToast {
  id: string
  version: number
  /** Milliseconds. An infinite one never ends. */
  duration: number
  /** An action of the toast is still running. */
  held: boolean
}

interface Countdown extends Pick<ShownToast, 'version' | 'duration'> {
  /** What was left when it last stopped. */
  remaining: number
  running?: { since: number; timer: ReturnType<typeof setTimeout> } | undefined
}

/**
 * Keeps a countdown for each toast. It runs only while the toast is shown and nothing pauses it. `expire` may return
 * false to give the toast another full period.
 */
export function createToastTimers(expire: (id: string) => unknown, now = () => performance.now()) {
  const countdowns = new Map<string, Countdown>()
  const pauses = new Set<string>()
  let shown: ShownToast[] = []

  function stop(countdown?: Countdown) {
    if (!countdown?.running) return
    clearTimeout(countdown.running.timer)
    countdown.remaining -= now() - countdown.running.since
    countdown.running = undefined
  }

  function start(id: string, countdown: Countdown) {
    if (countdown.running || !Number.isFinite(countdown.remaining)) return
    const timer = setTimeout(
      () => {
        countdown.running = undefined
        countdown.remaining = 0
        if (expire(id) !== false || countdowns.get(id) !== countdown) return
        countdown.remaining = countdown.duration
        apply()
      },
      Math.max(0, countdown.remaining),
    )
    countdown.running = { since: now(), timer }
  }

  function apply() {
    for (const [id, countdown] of countdowns) if (!shown.some((toast) => toast.id === id)) stop(countdown)
    for (const { id, version, duration, held } of shown) {
      let countdown = countdowns.get(id)
      if (countdown?.version !== version) {
        stop(countdown)
        countdown = { version, duration, remaining: duration }
        countdowns.set(id, countdown)
      }
      if (held || pauses.size > 0) stop(countdown)
      else start(id, countdown)
    }
  }

  return {
    /** `queued` are the ids of all toasts that still exist. One that is shown again goes on with the time it had left. */
    update(next: ShownToast[], queued: ReadonlySet<string>) {
      shown = next
      for (const [id, countdown] of countdowns) {
        if (queued.has(id)) continue
        stop(countdown)
        countdowns.delete(id)
      }
      apply()
    },
    pause(reason: string) {
      if (pauses.has(reason)) return
      pauses.add(reason)
      apply()
    },
    resume(reason: string) {
      if (pauses.delete(reason)) apply()
    },
    remaining(id: string): number | undefined {
      const countdown = countdowns.get(id)
      return countdown && countdown.remaining - (countdown.running ? now() - countdown.running.since : 0)
    },
  }
}
