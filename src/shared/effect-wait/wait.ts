import { type EffectWaitKind, type EffectWaitRequest, normalizeEffectWait } from './request.ts'

export interface EffectChange {
  at: number
  source: 'pixels' | 'ax' | 'notify'
  /** 0 when unknown. */
  displayId: number
  scope: 'front' | 'display'
}

export interface EffectFeed {
  /** May start the feed's source; returns false while that is still starting. */
  available(): boolean
  changesSince(after: number): EffectChange[]
  /** Returns an unsubscribe function. */
  onChange(listener: () => void): () => void
}

export interface EffectWaitResult {
  status: 'settled' | 'still' | 'moving' | 'aborted' | 'unavailable'
  /** The time of the last counted change. */
  changedAt?: number
  signals: EffectChange['source'][]
  elapsedMs: number
}

/** An action may open a window anywhere; a wake wait is about the front window. */
const effectCounts = (kind: EffectWaitKind, scope: EffectChange['scope'], frontOnly = false) =>
  scope === 'front' || (kind === 'post-action' && !frontOnly)

const effectSignals = (changes: EffectChange[]) => [...new Set(changes.map(({ source }) => source))].sort()

/** Changed pixels alone may be only the button's pressed look, with the real effect still to come. */
const clickFloorMs = (signals: EffectChange['source'][], floorMs: number) =>
  signals.every((signal) => signal === 'pixels') ? floorMs : 0

/** Waits until the screen has changed and come to rest, or has shown no change. Never rejects. */
export function waitForEffect(
  raw: EffectWaitRequest,
  feed: EffectFeed,
  signal?: AbortSignal,
): Promise<EffectWaitResult> {
  const started = Date.now()
  const request = normalizeEffectWait(raw, started)

  return new Promise((resolve) => {
    let counted: Pick<EffectWaitResult, 'changedAt' | 'signals'> = { signals: [] }
    let timer: ReturnType<typeof setTimeout> | undefined
    let unsubscribe: (() => void) | undefined
    let done = false
    const abort = () => finish('aborted')

    function finish(status: EffectWaitResult['status']): void {
      if (done) return
      done = true
      clearTimeout(timer)
      signal?.removeEventListener('abort', abort)
      resolve({ status, ...counted, elapsedMs: Math.max(0, Date.now() - started) })
      try {
        unsubscribe?.()
      } catch {
        // The wait has its result.
      }
    }

    /** Returns the final status, or the time at which to judge again. */
    function judge(request: EffectWaitRequest): EffectWaitResult['status'] | number {
      const { kind, after, floorMs, quietMs, maxMs, actionClass, frontOnly } = request
      if (!feed.available()) return 'unavailable'
      const now = Date.now()
      const changes = feed
        .changesSince(after)
        .filter(({ at, scope }) => at >= after && effectCounts(kind, scope, frontOnly))
      if (changes.length === 0) return now >= started + floorMs ? 'still' : started + floorMs

      const changedAt = Math.max(...changes.map(({ at }) => at))
      counted = { changedAt, signals: effectSignals(changes) }
      const hold = actionClass === 'click' ? clickFloorMs(counted.signals, floorMs) : 0
      const settlesAt = Math.max(changedAt + quietMs, started + hold)
      if (now >= settlesAt) return 'settled'
      return now >= started + maxMs ? 'moving' : Math.min(settlesAt, started + maxMs)
    }

    function check(): void {
      if (done || !request) return
      try {
        const next = judge(request)
        clearTimeout(timer)
        if (typeof next === 'number') timer = setTimeout(check, Math.max(1, Math.ceil(next - Date.now())))
        else finish(next)
      } catch {
        finish('unavailable')
      }
    }

    if (signal?.aborted) return abort()
    try {
      if (!request || !feed.available()) return finish('unavailable')
      signal?.addEventListener('abort', abort, { once: true })
      unsubscribe = feed.onChange(check)
    } catch {
      return finish('unavailable')
    }
    check()
  })
}
