import { isExplainedMicError } from '../open-microphone.ts'
import { floatInputRms, toBase64Pcm16 } from '../pcm.ts'
import type { OpenPcmTap } from '../pcm-tap.ts'
import { AudioRing, type PrebufferEntry } from './hold-audio.ts'

export const PTT_MIC_LINGER_MS = 8000
/** An open headset microphone keeps the headphones in their call profile, so a doubtful name is enough. */
const WIRELESS_LINGER_RE = /airpods|bluetooth|hands-?free|headset|buds\b|beats|jabra|bose|sony|soundcore/i

interface Device {
  readonly closer: AbortController
  readonly startedAt: number
  open: boolean
  wireless: boolean
}

/** The page's own microphone as a source. After a hold it stays open for a while, so that the next starts warm. */
export class DeviceFeed {
  readonly ring = new AudioRing()
  readonly #openTap: OpenPcmTap
  readonly #onEntry: (entry: PrebufferEntry, rms: number) => void
  readonly #onFault: () => void
  #device: Device | null = null
  #inHold = false
  #lingerUntil = 0
  #lingerTimer: ReturnType<typeof setTimeout> | undefined

  /** `onFault` is called when the device does not open, unless the main process has told the user why. */
  constructor(
    openTap: OpenPcmTap,
    onEntry: (entry: PrebufferEntry, rms: number) => void,
    onFault: () => void,
  ) {
    this.#openTap = openTap
    this.#onEntry = onEntry
    this.#onFault = onFault
  }

  get isOpen(): boolean {
    return this.#device?.open ?? false
  }

  /** Keeps the device open until `endHold`, opening it if needed. `keyDownAt` is only logged. */
  beginHold(keyDownAt: number): void {
    clearTimeout(this.#lingerTimer)
    this.#lingerTimer = undefined
    this.#inHold = true
    if (this.#device) return
    const device = { closer: new AbortController(), startedAt: Date.now(), open: false, wireless: false }
    this.#device = device
    void this.#open(device, keyDownAt)
  }

  /** A confirmed hold starts a new linger; any other keeps the end of the one that runs. */
  endHold(confirmed: boolean): void {
    this.ring.clear()
    this.#inHold = false
    if (confirmed) this.#lingerUntil = Date.now() + PTT_MIC_LINGER_MS
    const leftMs = this.#lingerUntil - Date.now()
    if (!this.#device || this.#device.wireless || leftMs <= 0) {
      this.close()
      return
    }
    this.#lingerTimer = setTimeout(() => {
      this.close()
      console.log(`[jarn-realtime] ptt mic released after ${PTT_MIC_LINGER_MS / 1000}s with no new hold`)
    }, leftMs)
  }

  close(): void {
    clearTimeout(this.#lingerTimer)
    this.#lingerTimer = undefined
    this.#lingerUntil = 0
    this.#inHold = false
    this.#device?.closer.abort()
    this.#device = null
    this.ring.clear()
  }

  async #open(device: Device, keyDownAt: number): Promise<void> {
    const since = (at: number) => `${Date.now() - at}ms`
    let logFirstSample = keyDownAt > 0
    const onSamples = (samples: Float32Array) => {
      if (logFirstSample)
        console.log(
          `[jarn-latency] ptt-mic first sample ${since(keyDownAt)} after key-down (cold open, ${since(device.startedAt)} from open)`,
        )
      logFirstSample = false
      const entry = { b64: toBase64Pcm16(samples), samples: samples.length, endAt: Date.now() }
      this.ring.add(entry)
      this.#onEntry(entry, floatInputRms(samples))
    }

    const onUnplugged = () => {
      const isSpeaking = this.#inHold
      // Otherwise every new hold would find the dead device still open, and extend its linger.
      this.close()
      if (isSpeaking) this.beginHold(0)
    }
    let isExplained = false
    const choice = await this.#openTap(onSamples, device.closer.signal, onUnplugged).catch(
      (error: unknown) => {
        isExplained = isExplainedMicError(error)
        return null
      },
    )
    if (this.#device !== device) return
    if (!choice && !isExplained) this.#onFault()
    device.wireless = Boolean(choice && (choice.bluetoothInput || WIRELESS_LINGER_RE.test(choice.label)))
    // A hold that ended before the device was known has started a linger, which a wireless device must not have.
    if (!choice || (device.wireless && this.#lingerTimer !== undefined)) {
      this.close()
      return
    }
    device.open = true
    const afterKeyDown = keyDownAt ? `, ${since(keyDownAt)} after key-down` : ''
    console.log(
      `[jarn-realtime] ptt-prebuffer recording (24kHz PCM16, pre-live hold audio; device opened in ${since(device.startedAt)}${afterKeyDown})`,
    )
  }
}
