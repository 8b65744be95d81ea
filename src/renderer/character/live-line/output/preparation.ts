/*
 * Keeps at most one audio element playing silence until the voice needs it. prepare fills #idle,
 * acquire moves that element or a fresh one into #active, and release discards it. An idle element
 * that fails, ages or is cancelled goes through #retire, which stores the reason in #lastMiss for
 * the next acquire to report. The browser is reached through injected deps, with pageDeps as the
 * default.
 */
import { prebufferToWav, SAMPLE_RATE, toBase64Pcm16 } from '../../../shared/microphone/pcm.ts'

/**
 * Used twice: by a timer, and by the age check in acquire. An age of exactly 30,000 ms already
 * counts as expired.
 */
const VOICE_OUTPUT_PREP_TTL_MS = 30_000
/**
 * Covers a play() that never settles. Once playback starts this timer is cleared, and the longer
 * lifetime goes on.
 */
const VOICE_OUTPUT_PLAY_TIMEOUT_MS = 3000

type LossReason = 'failed' | 'expired' | 'timeout' | 'devicechange' | 'cancelled'

interface PreparationReport {
  status: 'hit' | 'miss'
  reason: 'prepared' | 'pending' | 'active' | 'cold' | LossReason
  /** The age of the preparation, or of the one that was lost. */
  ageMs: number | null
}

interface PreparationDeps {
  createElement(): HTMLAudioElement
  silentClipUrl(): string
  now(): number
  /** Returns an unsubscribe function. */
  onDeviceChange(listener: () => void): () => void
}

interface Prepared {
  element: HTMLAudioElement
  createdAt: number
  /**
   * Affects the report alone: an element taken before play() resolves is still handed out, as
   * 'pending'.
   */
  ready: boolean
  /** Each cancels one timer or listener. */
  cleanUps: (() => void)[]
}

/** Plays silence before the voice is needed, so that a sleeping output device does not swallow the first syllable. */
export class VoiceOutputPreparation {
  readonly #deps: PreparationDeps
  readonly #active = new Set<HTMLAudioElement>()
  #idle: Prepared | undefined
  #lastMiss: { reason: LossReason; createdAt: number } | undefined

  constructor(deps = pageDeps()) {
    this.#deps = deps
  }

  prepare(): void {
    if (this.#idle || this.#active.size > 0) return
    const createdAt = this.#deps.now()
    try {
      // Stored before the silence starts, so that a throw in #playSilence can still retire the
      // element and undo what was registered up to then.
      this.#idle = { element: this.#deps.createElement(), createdAt, ready: false, cleanUps: [] }
      this.#lastMiss = undefined
      this.#playSilence(this.#idle)
    } catch {
      this.#retire(this.#idle, 'failed')
      // When createElement throws there is no idle entry and #retire does nothing, so the loss is
      // noted here as well.
      this.#lastMiss = { reason: 'failed', createdAt }
    }
  }

  acquire(): { element: HTMLAudioElement; preparation: PreparationReport } {
    const now = this.#deps.now()
    // A background page's timers can be late.
    if (this.#idle && now - this.#idle.createdAt >= VOICE_OUTPUT_PREP_TTL_MS)
      this.#retire(this.#idle, 'expired')
    const taken = this.#idle ? this.#takePrepared(this.#idle, now) : this.#takeFresh(now)
    // A loss is reported once. Without this, a later acquire would name it again instead of
    // 'cold'.
    this.#lastMiss = undefined
    this.#active.add(taken.element)
    return taken
  }

  release(element: HTMLAudioElement): void {
    // A second release, or an element that was not acquired here, has no effect.
    if (this.#active.delete(element)) discard(element)
  }

  cancel(): void {
    this.#retire(this.#idle, 'cancelled')
  }

  #playSilence(entry: Prepared): void {
    const { element, cleanUps } = entry
    const retireWith = (reason: LossReason) => () => this.#retire(entry, reason)
    const fail = retireWith('failed')
    Object.assign(element, { autoplay: false, loop: false, preload: 'auto', src: this.#deps.silentClipUrl() })
    element.addEventListener('error', fail)
    // Pushed straight after the listener is added, so that it is removed even if the device
    // subscription below throws.
    cleanUps.push(() => element.removeEventListener('error', fail))
    cleanUps.push(this.#deps.onDeviceChange(retireWith('devicechange')))
    const lifetime = setTimeout(retireWith('expired'), VOICE_OUTPUT_PREP_TTL_MS)
    const playTimeout = setTimeout(retireWith('timeout'), VOICE_OUTPUT_PLAY_TIMEOUT_MS)
    cleanUps.push(
      () => clearTimeout(lifetime),
      () => clearTimeout(playTimeout),
    )
    // Pausing or reloading a pending element rejects this promise. By then the entry has left
    // #idle, so the late fail changes nothing.
    element.play().then(() => {
      entry.ready = true
      clearTimeout(playTimeout)
    }, fail)
  }

  #takePrepared(entry: Prepared, now: number) {
    this.#stopWaiting(entry)
    const ageMs = now - entry.createdAt
    // An element that cannot be reset is not handed out. The caller gets a fresh one and the
    // report says 'failed', even if the silence had played.
    if (!reset(entry.element)) {
      attempt(() => entry.element.remove())
      return { element: this.#deps.createElement(), preparation: report('failed', ageMs) }
    }
    return { element: entry.element, preparation: report(entry.ready ? 'prepared' : 'pending', ageMs) }
  }

  #takeFresh(now: number) {
    const miss = this.#lastMiss
    // While an element is active, prepare does nothing and #lastMiss is empty, so 'active' comes
    // with a null age.
    const reason = this.#active.size > 0 ? 'active' : (miss?.reason ?? 'cold')
    return {
      element: this.#deps.createElement(),
      preparation: report(reason, miss ? now - miss.createdAt : null),
    }
  }

  #retire(entry: Prepared | undefined, reason: LossReason): void {
    // Timers, events and promises may fire for an entry that was already taken or replaced, and
    // must not touch the current one.
    if (!entry || entry !== this.#idle) return
    this.#stopWaiting(entry)
    this.#lastMiss = { reason, createdAt: entry.createdAt }
    discard(entry.element)
  }

  #stopWaiting(entry: Prepared): void {
    this.#idle = undefined
    for (const cleanUp of entry.cleanUps) attempt(cleanUp)
  }
}

const report = (reason: PreparationReport['reason'], ageMs: number | null): PreparationReport => ({
  status: reason === 'prepared' ? 'hit' : 'miss',
  reason,
  ageMs,
})

function attempt(step: () => void): boolean {
  try {
    step()
    return true
  } catch {
    return false
  }
}

/** Runs every step, and returns whether all of them succeeded. */
function reset(element: HTMLAudioElement): boolean {
  // The array runs all four attempts before the results are checked. A chain of && would skip the
  // steps after a failure and could leave the source attached.
  return [
    attempt(() => element.pause()),
    attempt(() => {
      element.srcObject = null
    }),
    attempt(() => element.removeAttribute('src')),
    attempt(() => element.load()),
  ].every(Boolean)
}

function discard(element: HTMLAudioElement): void {
  reset(element)
  attempt(() => element.remove())
}

function silentWav(): Blob {
  // A new Float32Array holds zeros, which are silence, and SAMPLE_RATE / 4 samples last a quarter
  // of a second.
  const wav = prebufferToWav({ chunks: [toBase64Pcm16(new Float32Array(SAMPLE_RATE / 4))] })
  return new Blob([wav], { type: 'audio/wav' })
}

function pageDeps(): PreparationDeps {
  let clipUrl: string | undefined
  return {
    createElement: () => new Audio(),
    silentClipUrl() {
      clipUrl ??= URL.createObjectURL(silentWav())
      return clipUrl
    },
    // Does not follow changes to the system clock, so an age cannot jump or turn negative.
    now: () => performance.now(),
    onDeviceChange(listener) {
      navigator.mediaDevices.addEventListener('devicechange', listener)
      return () => navigator.mediaDevices.removeEventListener('devicechange', listener)
    },
  }
}
