import type { Line } from '../line.ts'

export const IDLE_CHECK_INTERVAL_MS = 5000
export const IDLE_TIMEOUT_MS = 45_000
export const IDLE_LINGER_MAX_MS = 5 * 60_000

type IdleLine = Pick<
  Line,
  'asks' | 'input' | 'window' | 'activity' | 'channel' | 'record' | 'slot' | 'output'
>

/**
 * Ends a line that nobody uses. One whose microphone is closed lingers for longer, so that the next hold needs no
 * connect. Returns the function that stops the check.
 */
export function watchIdle(line: IdleLine, stopWhenQuiet: (cause: string) => unknown): () => void {
  function check(): void {
    const { activity, input, record } = line
    // Otherwise only the next reply would free the slot, and queued lines would wait for it.
    if (line.slot.reclaimIfUnacknowledged()) line.output.drain()

    const idleMs = Date.now() - activity.lastAt
    const seconds = Math.round(idleMs / 1000)
    if (line.asks.taskActive || input.capturing || line.window.isOpen || idleMs < IDLE_TIMEOUT_MS) {
      activity.reportLinger(null)
    } else if (input.deviceOpen) {
      console.log(`[jarn-realtime] session ${record.id} idle for ${seconds}s with a hot mic — auto-ending`)
      stopWhenQuiet('idle auto-end')
    } else if (idleMs < IDLE_LINGER_MAX_MS) {
      activity.reportLinger(activity.lastAt + IDLE_LINGER_MAX_MS)
      line.channel.send({ type: 'input_audio_buffer.clear' })
    } else {
      console.log(`[jarn-realtime] session ${record.id} lingered idle for ${seconds}s — ending`)
      stopWhenQuiet('idle linger expiry')
    }
  }

  const timer = setInterval(check, IDLE_CHECK_INTERVAL_MS)
  return () => clearInterval(timer)
}
