import { settledWithin } from '../../../shared/util/settled-within.ts'

interface SnapshotLimits {
  /** A value this young is returned without a new read. */
  freshMs: number
  /** A value this young stands in when the new read is slow or fails. */
  maxAgeMs: number
  now?(): number
}

export interface Snapshot<T> {
  /** Waits at most `capMs` for the read, but only when an older value can stand in. */
  get(capMs: number): Promise<T | null>
  /** The last value, however old; null when there is none. */
  latest(): T | null
  refresh(force?: boolean): void
  /** Also drops the read that is under way. */
  invalidate(): void
}

/** A cache in front of a slow reader. A failed read never replaces a good value. */
export function createSnapshot<T>(
  read: () => Promise<T | null | undefined>,
  { freshMs, maxAgeMs, now = Date.now }: SnapshotLimits,
): Snapshot<T> {
  let last: { value: T | null; at: number } | undefined
  let inFlight: Promise<T | null> | undefined

  const lastWithin = (ms: number) => (last && now() - last.at <= ms ? last : undefined)

  function startRead(): Promise<T | null> {
    if (inFlight) return inFlight
    const at = now()
    const started = (async () => read())()
      .catch(() => null)
      .then((result) => {
        const value = result ?? null
        if (inFlight !== started) return value
        if (value !== null || (last?.value ?? null) === null) last = { value, at }
        inFlight = undefined
        return value
      })
    inFlight = started
    return started
  }

  return {
    async get(capMs) {
      const fresh = lastWithin(freshMs)
      if (fresh) return fresh.value
      const stale = lastWithin(maxAgeMs)?.value ?? null
      return stale === null ? startRead() : ((await settledWithin(startRead(), capMs, null)) ?? stale)
    },
    latest: () => last?.value ?? null,
    refresh(force = false) {
      if (force || !lastWithin(freshMs)) void startRead()
    },
    invalidate() {
      last = undefined
      inFlight = undefined
    },
  }
}
