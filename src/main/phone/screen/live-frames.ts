import { pause } from '../../../shared/util/pause.ts'
import type { PhoneEvent } from '../phone-event.ts'
import type { PhoneCapture } from './capture.ts'

const LASTS_MS = 30_000
const FRAME_MS = 500
const WIDTH = 960
const QUALITY = 40

const NO_PERMISSION = 'Screen capture failed. Check that Jarn has Screen Recording permission.'
const SWITCHED_OFF = 'Screen capture is turned off in Jarn: Profile → See your screen.'

interface LiveFramesDeps {
  capture: Pick<PhoneCapture, 'capture' | 'displayList'>
  screenCaptureAllowed(): boolean
  /** May return a promise, which the next picture waits for. */
  emit(event: PhoneEvent): unknown
  /** Returns null when no phone is connected. */
  connectedName(): string | null
}

/** Sends pictures of a display to the phones while one of them watches. */
export function createLiveFrames({ capture, screenCaptureAllowed, emit, connectedName }: LiveFramesDeps) {
  let deadline = 0
  let isRunning = false
  let chosen: number | 'auto' = 'auto'
  let seq = 0

  async function sendFrame(): Promise<boolean> {
    const picture = await capture.capture(WIDTH, QUALITY, chosen === 'auto' ? undefined : chosen)
    if (!picture) return false
    seq += 1
    // Over a slow connection the pictures would otherwise arrive later and later.
    await emit({
      type: 'live.frame',
      seq,
      url: picture.url,
      at: Date.now(),
      display: picture.display.id,
      auto: chosen === 'auto',
      displays: capture.displayList(),
    })
    return true
  }

  async function sendFrames(): Promise<void> {
    let hasFailed = false
    while (Date.now() < deadline && connectedName() !== null) {
      const began = Date.now()
      if (!(await sendFrame()) && !hasFailed) {
        hasFailed = true
        emit({ type: 'live.unavailable', reason: screenCaptureAllowed() ? NO_PERMISSION : SWITCHED_OFF })
      }
      await pause(Math.max(0, began + FRAME_MS - Date.now()))
    }
  }

  return {
    /** Lasts 30 s; a phone that still watches asks again. Any other `display` keeps the choice. */
    startLive(display: unknown): void {
      if (display === 'auto' || typeof display === 'number') chosen = display
      deadline = Date.now() + LASTS_MS
      if (isRunning) return
      isRunning = true
      void sendFrames().finally(() => {
        isRunning = false
      })
    },
    stopLive(): void {
      deadline = 0
    },
  }
}
