import { Worker } from 'node:worker_threads'
import { messageOf } from '../../shared/util/message-of.ts'
import { judgeTick, type WatchdogData, watchMainThread } from './watchdog-worker.ts'

const WATCHDOG_TICK_MS = 1000
const WATCHDOG_STALL_MS = 5000
const WATCHDOG_REPEAT_AT_MS = 30_000
/** How many characters of the last log line are kept for the worker; each takes up to four bytes. */
const CRUMB_BYTES = 512

interface WatchdogOptions {
  logPath: string | undefined
  tickMs?: number
  stallMs?: number
  repeatAtMs?: number
}

let crumb: { length: Int32Array; bytes: Buffer } | undefined

/** Starts a worker that logs when the main thread stalls. Returns whether it started. */
export function startMainThreadWatchdog({
  logPath,
  tickMs = WATCHDOG_TICK_MS,
  stallMs = WATCHDOG_STALL_MS,
  repeatAtMs = WATCHDOG_REPEAT_AT_MS,
}: WatchdogOptions): boolean {
  if (crumb || !logPath) return crumb !== undefined
  try {
    const shared = {
      beat: new SharedArrayBuffer(8),
      crumbLength: new SharedArrayBuffer(4),
      crumb: new SharedArrayBuffer(CRUMB_BYTES * 4),
    }
    const beat = new BigInt64Array(shared.beat)
    const sign = () => Atomics.store(beat, 0, BigInt(Date.now()))
    sign()
    const workerData: WatchdogData = { ...shared, logPath, tickMs, stallMs, repeatAtMs }
    const worker = new Worker(
      `(${watchMainThread})(process.getBuiltinModule('node:worker_threads').workerData, ${judgeTick})`,
      { eval: true, workerData },
    )
    worker.on('error', (error) => {
      console.warn(`[jarn-watchdog] main-thread watchdog stopped: ${messageOf(error)}`)
    })
    worker.unref()
    setInterval(sign, tickMs).unref()
    crumb = { length: new Int32Array(shared.crumbLength), bytes: Buffer.from(shared.crumb) }
    return true
  } catch (error) {
    console.warn(`[jarn-watchdog] main-thread watchdog did not start: ${messageOf(error)}`)
    return false
  }
}

/** Stores the main thread's last log line where the worker can read it. */
export function noteMainActivity(text: string): void {
  if (!crumb) return
  const bytes = crumb.bytes.write(text.slice(0, CRUMB_BYTES))
  Atomics.store(crumb.length, 0, bytes)
}
