import type { HelperMicChunk } from '../../../../shared/ipc/ptt.ts'
import { isDigitalZero, msOfSamples, samplesIn } from '../pcm.ts'
import type { OpenPcmTap } from '../pcm-tap.ts'
import { DeviceFeed } from './device-feed.ts'
import { HelperFeed } from './helper-feed.ts'
import { HoldAudio, PREBUFFER_CAP_MS, type PrebufferEntry, turnStartFor } from './hold-audio.ts'

const PTT_HEAD_GAP_BUDGET_MS = 50
/** A helper that comes on later belongs to another press, and its audio lacks what the device has recorded. */
const HELPER_TAKEOVER_MAX_MS = 1000

export interface PttPrebufferResult {
  /** Base64 PCM, in capture order. */
  chunks: string[]
  ms: number
  digitalZero?: true
  /** The helper sent a dead stream, and the hold moved to the page's own device; or that device did not open. */
  captureFault?: true
  /** From the key-down to the first kept sample. */
  headGapMs?: number
  /** The wall-clock time of the last sample that a reader has returned so far. */
  endAt?: number
}

interface PrebufferDeps {
  openTap: OpenPcmTap
  /** Receives the RMS of each chunk of a hold, and 0 when the hold ends. */
  onLevel(rms: number): void
  diagNote(kind: 'ptt.prebuffer.full' | 'ptt.helper.zeros' | 'ptt.head.gap', n: number): void
}

interface Hold {
  feed: 'device' | 'helper'
  audio: HoldAudio
  /** 0 when unknown. */
  keyDownAt: number
  confirmed: boolean
  faulted: boolean
  overflowed: boolean
}

const firstSampleAt = ({ endAt, samples }: PrebufferEntry) => endAt - msOfSamples(samples)

/** Captures the audio of a push-to-talk hold from its key-down, out of the helper's microphone or the page's own. */
export class PttPrebuffer {
  readonly #deps: PrebufferDeps
  readonly #helper = new HelperFeed()
  readonly #device: DeviceFeed
  #hold: Hold | null = null

  constructor(deps: PrebufferDeps) {
    this.#deps = deps
    this.#device = new DeviceFeed(
      deps.openTap,
      (entry, rms) => {
        if (this.#hold?.feed === 'device' && this.#keep(this.#hold, entry)) deps.onLevel(rms)
      },
      () => {
        if (this.#hold?.feed === 'device') this.#hold.faulted = true
      },
    )
  }

  /** The length of the audio that the open hold has so far. */
  pttPrebufferMs(): number {
    return this.#hold?.audio.ms ?? 0
  }

  /** Starts a hold, or adjusts the one that is open. `hold` confirms that the press is one. */
  startPttPrebuffer({ hold: confirmed = false, keyDownAt: given = 0 } = {}): void {
    const keyDownAt = given <= Date.now() ? given : 0
    const open = this.#hold
    if (open) {
      open.confirmed ||= confirmed
      if (!keyDownAt) return
      open.keyDownAt = Math.min(open.keyDownAt || keyDownAt, keyDownAt)
      open.audio.startNoLaterThan(keyDownAt)
      return
    }

    const audio = new HoldAudio(keyDownAt || Date.now(), this.#device.ring.entries)
    const hold: Hold = { feed: 'device', audio, keyDownAt, confirmed, faulted: false, overflowed: false }
    this.#hold = hold
    if (this.#helper.on) {
      this.#moveToHelper(hold)
      return
    }
    if (this.#device.isOpen)
      console.log(
        `[jarn-latency] ptt-mic warm (device still open): turn starts at the key-down, ${audio.ms}ms already kept`,
      )
    this.#device.beginHold(keyDownAt)
  }

  /** Each call of the reader returns the open hold's audio since its previous call. The recording goes on. */
  pttPrebufferReader(): () => PttPrebufferResult {
    let readUntil = 0
    return () => {
      const unread = this.#hold?.audio.kept.filter(({ endAt }) => endAt > readUntil) ?? []
      readUntil = unread.at(-1)?.endAt ?? readUntil
      const samples = unread.reduce((sum, entry) => sum + entry.samples, 0)
      return {
        chunks: unread.map(({ b64 }) => b64),
        ms: Math.round(msOfSamples(samples)),
        endAt: readUntil || undefined,
      }
    }
  }

  /** Ends the hold and returns its audio. */
  stopPttPrebuffer(): PttPrebufferResult {
    const hold = this.#hold
    if (!hold) return { chunks: [], ms: 0 }
    const result = this.#resultOf(hold)
    this.discardPttPrebuffer()
    return result
  }

  discardPttPrebuffer(): void {
    const hold = this.#hold
    if (!hold) return
    this.#hold = null
    if (hold.feed === 'device') this.#device.endHold(hold.confirmed)
    this.#deps.onLevel(0)
  }

  releasePttMic(reason: string): void {
    if (this.#device.isOpen) console.log(`[jarn-realtime] ptt mic released (${reason})`)
    this.discardPttPrebuffer()
    this.#device.close()
    this.#helper.noteState(false)
    this.#helper.ring.clear()
  }

  noteHelperMic(state: string, reason = 'unknown'): void {
    const hold = this.#hold
    this.#helper.noteState(state === 'on')
    if (hold?.feed === 'device' && this.#helper.on && hold.audio.ms < HELPER_TAKEOVER_MAX_MS)
      this.#moveToHelper(hold)
    if (hold?.feed !== 'helper' || state !== 'failed') return
    console.log(`[jarn-realtime] ptt-prebuffer: helper capture failed (${reason}), opening the device here`)
    this.#moveToDevice(hold)
  }

  ingestHelperMicChunk({ b64, endAt, rms }: HelperMicChunk): void {
    if (typeof b64 !== 'string' || !Number.isFinite(endAt)) return
    const entry = { b64, endAt, samples: samplesIn(b64) }
    this.#helper.ring.add(entry)
    const hold = this.#hold
    if (hold?.feed !== 'helper' || !hold.audio.covers(entry)) return
    const isFirst = hold.audio.ms === 0
    if (!this.#keep(hold, entry)) return

    const zeroMs = this.#helper.faultAfter(entry)
    if (zeroMs !== null) {
      hold.faulted = true
      hold.audio.dropDigitalZeros()
      this.#deps.diagNote('ptt.helper.zeros', zeroMs)
      this.#moveToDevice(hold)
      return
    }
    if (isFirst && hold.keyDownAt)
      console.log(
        `[jarn-latency] ptt-mic helper first sample ${Math.round(firstSampleAt(entry) - hold.keyDownAt)}ms after key-down`,
      )
    this.#deps.onLevel(Number.isFinite(rms) ? rms : 0)
  }

  #moveToHelper(hold: Hold): void {
    this.#device.close()
    this.#helper.beginHold()
    hold.feed = 'helper'
    hold.audio = new HoldAudio(turnStartFor(hold.keyDownAt), this.#helper.ring.entries)
    console.log(
      `[jarn-latency] ptt-mic helper (captured in jarn-ax from the key-down): ${hold.audio.ms}ms already kept`,
    )
  }

  /** What the helper has delivered stays, and the device's audio follows it. */
  #moveToDevice(hold: Hold): void {
    hold.feed = 'device'
    this.#device.beginHold(hold.keyDownAt)
  }

  #keep(hold: Hold, entry: PrebufferEntry): boolean {
    if (hold.audio.add(entry)) return true
    if (!hold.overflowed) {
      console.warn(`[jarn-realtime] ptt-prebuffer is full at ${PREBUFFER_CAP_MS}ms; later audio is dropped`)
      this.#deps.diagNote('ptt.prebuffer.full', PREBUFFER_CAP_MS)
    }
    hold.overflowed = true
    return false
  }

  #resultOf({ audio: { kept, ms }, feed, keyDownAt, faulted }: Hold): PttPrebufferResult {
    const result: PttPrebufferResult = { chunks: kept.map(({ b64 }) => b64), ms }
    if (faulted) result.captureFault = true
    const [first] = kept
    if (!first) return result

    if (result.chunks.every(isDigitalZero)) result.digitalZero = true
    console.log(
      `[jarn-mic] ptt hold capture mode=${feed}${this.#helper.distrusted ? ' (helper distrusted)' : ''} ${ms}ms${result.digitalZero ? ' ALL DIGITAL ZERO' : ''}`,
    )
    if (keyDownAt) {
      const gap = Math.max(0, Math.round(firstSampleAt(first) - keyDownAt))
      result.headGapMs = gap
      console.log(`[jarn-latency] ptt-prebuffer took ${ms}ms, first kept sample ${gap}ms after key-down`)
      if (gap > PTT_HEAD_GAP_BUDGET_MS) this.#deps.diagNote('ptt.head.gap', gap)
    }
    return result
  }
}
