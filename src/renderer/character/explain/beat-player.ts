import { clamp } from '../../../shared/util/clamp.ts'
import { pause } from '../../../shared/util/pause.ts'
import { type BeatDeps, type BeatTiming, type ExplanationBeat, logBeats } from './beat.ts'
import type { Drawing } from './drawing.ts'
import { hasSpatialLanguage } from './spatial-language.ts'

const MAX_OFFSET_MS = 5000
const MAX_AFTER_DELAY_MS = 10_000
const DEFAULT_REVEAL_MS = 700
const MAX_REVEAL_MS = 5000
const FRAME_MS = 33

/** Starts the work unless the signal has fired, and rejects as soon as it does. The work itself is not cancelled. */
function guard<Value>(signal: AbortSignal, work: () => Promise<Value> | Value): Promise<Value> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    const interrupt = () => reject(signal.reason)
    signal.addEventListener('abort', interrupt)
    Promise.resolve(work())
      .then(resolve, reject)
      .finally(() => signal.removeEventListener('abort', interrupt))
  })
}

/** Plays one beat, and remembers how far it got so that it can go on after an interruption. */
export class BeatPlayer {
  readonly timing: BeatTiming
  readonly #beat: ExplanationBeat
  readonly #drawing: Drawing
  readonly #deps: BeatDeps
  readonly #place: { step: number; total: number }
  #isStarted = false
  #isSpoken = false
  /** The line that no voice has said, until it has been read. */
  #unheard = ''
  /** The shape that is still growing. Only time spent playing counts towards its reveal. */
  #growing: { markId: string; totalMs: number; activeMs: number } | null = null

  constructor(
    beat: ExplanationBeat,
    drawing: Drawing,
    deps: BeatDeps,
    place: { step: number; total: number },
  ) {
    this.#place = place
    this.#beat = beat
    this.#drawing = drawing
    this.#deps = deps
    this.timing = {
      beatId: beat.id,
      visualAt: null,
      displayed: false,
      speechAt: null,
      declaredSpeechOffsetMs: clamp(beat.speechOffsetMs ?? 0, 0, MAX_OFFSET_MS),
      speechOffsetErrorMs: null,
      revealMs: null,
      revealDoneAt: null,
      revealErrorMs: null,
      spoken: 'none',
    }
  }

  /** Rejects when the signal fires. */
  async playBeat(signal: AbortSignal): Promise<void> {
    const beat = this.#beat
    if (!this.#isStarted) await guard(signal, () => beat.beforeVisual?.())
    this.#isStarted = true
    if (this.timing.visualAt === null) await this.#showVisual(signal)
    await Promise.all([this.#reveal(signal), this.#speakBeat(signal)])
    await this.#showUnheard(signal)
    await guard(signal, () => pause(clamp(beat.afterVisualDelayMs ?? 0, 0, MAX_AFTER_DELAY_MS)))
    await guard(signal, () => beat.afterVisual?.())
  }

  async #showVisual(signal: AbortSignal): Promise<void> {
    const { resolveVisual } = this.#beat
    const visual = resolveVisual ? await guard(signal, resolveVisual) : this.#beat.visual
    const displayed = visual !== null && (await guard(signal, () => this.#drawing.show(visual)))
    Object.assign(this.timing, { displayed, visualAt: Date.now() })
    if (displayed && visual.kind === 'shape') {
      const totalMs = clamp(visual.revealMs ?? DEFAULT_REVEAL_MS, 0, MAX_REVEAL_MS)
      this.timing.revealMs = totalMs
      this.#growing = { markId: visual.mark.id, totalMs, activeMs: 0 }
    }
    if (visual) this.#deps.onVisual?.(displayed)
  }

  async #reveal(signal: AbortSignal): Promise<void> {
    const shape = this.#growing
    if (!shape) return
    for (let progress = 0, lastFrameAt = Date.now(); progress < 1; ) {
      await guard(signal, () => pause(FRAME_MS))
      shape.activeMs += Date.now() - lastFrameAt
      lastFrameAt = Date.now()
      progress = shape.totalMs > 0 ? Math.min(1, shape.activeMs / shape.totalMs) : 1
      await guard(signal, () => this.#drawing.reveal(shape.markId, progress))
    }
    this.#growing = null
    this.timing.revealDoneAt = Date.now()
    this.timing.revealErrorMs = Math.abs(shape.activeMs - shape.totalMs)
  }

  #lineFor(): [line: string, spoken: BeatTiming['spoken']] {
    const { id, speech = '', speechWithoutVisual, visual, resolveVisual } = this.#beat
    if ((visual || resolveVisual) && !this.timing.displayed) {
      if (speechWithoutVisual) return [speechWithoutVisual, 'fallback']
      if (hasSpatialLanguage(speech)) {
        logBeats(`beat ${id}: visual not shown, pointing line withheld`)
        return ['', 'skipped-spatial']
      }
    }
    return [speech, speech ? 'speech' : 'none']
  }

  /** A line that was interrupted is not said again. */
  async #speakBeat(signal: AbortSignal): Promise<void> {
    if (this.#isSpoken) return
    const { timing } = this
    const [line, spoken] = this.#lineFor()
    timing.spoken = spoken
    if (!line) return
    const dueAt = timing.visualAt! + timing.declaredSpeechOffsetMs
    await guard(signal, () => pause(dueAt - Date.now()))
    const isHeard = await guard(signal, () => {
      this.#isSpoken = true
      timing.speechAt = Date.now()
      timing.speechOffsetErrorMs = Math.abs(timing.speechAt - dueAt)
      this.#deps.speak(line)
      return this.#deps.speechDone(line)
    })
    if (!isHeard) this.#unheard = line
  }

  /** Without a voice the drawing would run ahead of the user. The text of the answer covers a single beat. */
  async #showUnheard(signal: AbortSignal): Promise<void> {
    const { step, total } = this.#place
    if (!this.#unheard || total === 1) return
    const { visual } = this.#beat
    // The highlight's own explanation already stands beside it.
    const ring = this.timing.displayed && visual?.kind === 'highlight' && !visual.explanation
    await guard(signal, () => this.#deps.showLine({ step, total, text: this.#unheard, ring }, signal))
    this.#unheard = ''
  }
}
