import { onFrameMessage, postToFrame } from '../../shared/character/messages.ts'

const FIRST_CHECK_MS = 3000
export const CHECK_AFTER_SHOW_MS = 300
export const PING_TIMEOUT_MS = 1500
export const REMOUNT_CAP = { count: 3, windowMs: 60_000 }

interface LivenessDeps {
  /** Null while the frame is still loading. */
  loadedFrame(): HTMLIFrameElement | null
  /** Subscriptions to the events after which the frame is checked. */
  triggers: ((callback: () => void) => () => void)[]
  remount(): void
}

/** Pings the character's frame, and replaces one that is dead or silent. Returns a function that stops it. */
export function keepFrameAlive({ loadedFrame, triggers, remount }: LivenessDeps): () => void {
  const timers = new Set<number>()
  /** The timeouts of the pings that wait for their pong, by nonce. */
  const pings = new Map<unknown, number>()
  let remountTimes: number[] = []

  function later(ms: number, run: () => void): number {
    const timer = window.setTimeout(() => {
      timers.delete(timer)
      run()
    }, ms)
    timers.add(timer)
    return timer
  }

  function forgetPing(nonce: unknown): boolean {
    const timer = pings.get(nonce) ?? 0
    clearTimeout(timer)
    timers.delete(timer)
    return pings.delete(nonce)
  }

  function replaceFrame(reason: string): void {
    // The other pings went to the same frame. Their timeouts must not replace the new one.
    for (const nonce of pings.keys()) forgetPing(nonce)
    remountTimes = remountTimes.filter((at) => Date.now() - at < REMOUNT_CAP.windowMs)
    if (remountTimes.length >= REMOUNT_CAP.count) {
      console.warn(`[jarn-notch] frame ${reason}, remount cap reached, leaving it`)
      return
    }
    remountTimes.push(Date.now())
    console.log(`[jarn-notch] frame ${reason} → remounting`)
    remount()
  }

  function check(): void {
    const frame = loadedFrame()
    if (!frame) return
    const nonce = Math.random().toString(36).slice(2)
    pings.set(
      nonce,
      later(PING_TIMEOUT_MS, () => replaceFrame('silent')),
    )
    postToFrame(frame, { type: 'jarn-pose-ping', nonce })
  }

  later(FIRST_CHECK_MS, check)
  const stops = [
    ...triggers.map((subscribe) => subscribe(() => later(CHECK_AFTER_SHOW_MS, check))),
    onFrameMessage(loadedFrame, (message) => {
      if (message.type !== 'jarn-pose-pong' || !forgetPing(message.nonce)) return
      if (message.lost || !message.alive) replaceFrame(message.lost ? 'lost' : 'dead')
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    for (const timer of timers) clearTimeout(timer)
  }
}
