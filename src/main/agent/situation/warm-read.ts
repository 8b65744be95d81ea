import { unrefTimer } from '../../../shared/util/unref-timer.ts'

interface WarmReadOptions<Value> {
  read(): Promise<Value | null>
  /** Much cheaper than `read`, and different whenever its result would be. */
  signature(): Promise<string | null>
  maxAgeMs: number
  refreshMs: number
  /** Refreshing ends when nobody has asked for the value for this long. */
  restAfterMs: number
  now?(): number
}

/** Reuses a slow reading while its signature stays the same. A failure counts as null and is not kept. */
export function createWarmRead<Value>({
  read,
  signature,
  maxAgeMs,
  refreshMs,
  restAfterMs,
  now = Date.now,
}: WarmReadOptions<Value>) {
  let warm: { value: Value; signature: string; at: number } | undefined
  let inFlight: Promise<Value | null> | undefined
  let timer: NodeJS.Timeout | undefined
  let askedAt = 0
  const currentSignature = () => signature().catch(() => null)

  function fullRead(current: string | null): Promise<Value | null> {
    const at = now()
    inFlight ??= read()
      .catch(() => null)
      .then((value) => {
        warm = value !== null && current !== null ? { value, signature: current, at } : undefined
        inFlight = undefined
        return value
      })
    return inFlight
  }

  async function refresh(): Promise<void> {
    const current = inFlight === undefined ? await currentSignature() : null
    if (current !== null && current !== warm?.signature) await fullRead(current)
  }

  function stop(): void {
    clearInterval(timer)
    timer = undefined
    warm = undefined
  }

  return {
    async get(): Promise<Value | null> {
      askedAt = now()
      const current = await currentSignature()
      return warm?.signature === current && now() - warm.at <= maxAgeMs ? warm.value : fullRead(current)
    },
    start(): void {
      if (timer) return
      timer = setInterval(() => (now() - askedAt < restAfterMs ? void refresh() : stop()), refreshMs)
      unrefTimer(timer)
    },
    stop,
  }
}
