import type { PvRecorder } from '@picovoice/pvrecorder-node'
import { isBuiltInName, isWirelessName } from '../../shared/voice/microphone-names.ts'
import type { Microphone } from '../program/back.ts'
import { Refusal } from '../program/commands/command.ts'

const FRAME_LENGTH = 512
const FRAME_MS = 32
/** A frame is read this long after its end, because reading an incomplete one holds up this thread. */
const SPARE_MS = 20
/** A longer read has waited for the end of its frame. */
const READ_MS = 5
const LOOK_EVERY_MS = 10

type Recorder = Pick<PvRecorder, 'start' | 'stop' | 'release' | 'readSync' | 'getSelectedDevice'>

/** Its library is loaded at the first press, because each start of the helper would take longer with it. */
const openPvRecorder = async (): Promise<Recorder> =>
  new (await import('@picovoice/pvrecorder-node')).PvRecorder(FRAME_LENGTH)

/** Converts sound from 16 to 24 kHz: three samples in the place of two. `before` is the sample before the frame. */
function resample(frame: Int16Array, before: number): Buffer {
  const length = (frame.length * 3) / 2
  const samples = Buffer.alloc(length * 2)
  for (let to = 0; to < length; to++) {
    const place = (to * 2) / 3
    const from = Math.floor(place)
    const [one, next] = [from === 0 ? before : frame[from - 1]!, frame[from]!]
    samples.writeInt16LE(Math.round(one + (next - one) * (place - from)), to * 2)
  }
  return samples
}

const levelOf = (frame: Int16Array) =>
  Math.sqrt(frame.reduce((sum, sample) => sum + (sample / 32_768) ** 2, 0) / frame.length)

/**
 * The microphone that the user has chosen in the system's settings. `isLidClosed` is for a computer whose own one hears
 * nothing under its lid. Where `isWireless` doesn't tell, the device's name decides.
 */
export function createMicrophone({
  openRecorder = openPvRecorder,
  isLidClosed = async () => false,
  isWireless = (): boolean | undefined => undefined,
} = {}): Microphone {
  let opened = 0
  let end = () => {}

  const close = () => {
    opened++
    end()
    end = () => {}
  }

  function follow(recorder: Recorder, ...[heard, lost]: Parameters<Microphone['open']>): void {
    const wallClock = Date.now() - performance.now()
    let endAt = performance.now()
    let before = 0

    function readFrame(): void {
      const started = performance.now()
      const frame = recorder.readSync()
      const now = performance.now()
      endAt = now - started > READ_MS ? now : endAt + FRAME_MS
      heard({
        endAt: wallClock + endAt,
        rms: levelOf(frame),
        b64: resample(frame, before).toString('base64'),
      })
      before = frame.at(-1)!
    }

    const timer = setInterval(() => {
      try {
        while (performance.now() >= endAt + FRAME_MS + SPARE_MS) readFrame()
      } catch {
        close()
        lost('no-sound')
      }
    }, LOOK_EVERY_MS)
    end = () => {
      clearInterval(timer)
      try {
        recorder.stop()
      } catch {
        // A device that was unplugged can't be stopped.
      }
      recorder.release()
    }
  }

  return {
    async open(heard, lost) {
      const own = ++opened
      const lidClosed = isLidClosed()
      const wireless = isWireless()
      const recorder = await openRecorder().catch(() => {
        throw new Refusal('unavailable')
      })
      // Creating it held up this thread. A call to close it that came in that time is received now.
      await new Promise((done) => setTimeout(() => setImmediate(done)))
      try {
        const device = recorder.getSelectedDevice()
        if (wireless ?? isWirelessName(device)) throw new Refusal('wireless-input')
        if (isBuiltInName(device) && (await lidClosed)) throw new Refusal('lid-closed')
        if (own !== opened) throw new Refusal('closed')
        recorder.start()
      } catch (error) {
        recorder.release()
        throw error instanceof Refusal ? error : new Refusal('unavailable')
      }
      follow(recorder, heard, lost)
    },
    close,
  }
}
