import type { SceneId } from '../../../shared/setup/scenes.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { LiveClips } from '../../shared/spoken-lines/live-clips.ts'
import { loadStageClip } from '../../shared/spoken-lines/load-stage-clip.ts'
import { platformLine } from '../../shared/spoken-lines/platform-line.ts'
import { NO_CAPTION, type StageStore } from '../app/state.ts'
import { notchCaption } from './captions/notch-caption.ts'
import { wordTimings } from './captions/word-timings.ts'
import { fadeOutClip } from './clips/fade-out-clip.ts'
import { SCENE_LINES, STAGE_LINES, type StageLineId } from './lines/stage-lines.ts'

const NOTCH_LINGER_MS = 1200
const CLIP_WAIT_MS = 5000
/** Once the voice has been late, the lines don't wait for it again until it is back. */
const LATE_CLIP_WAIT_MS = 400
const AFTER_CLIP_MS = 250
const AFTER_CAPTION_MS = 450
const HELD_VOLUME = 0.25

/** A line of the stage, or a text that only one place says. */
export type Line = StageLineId | { text: string }

export interface SayOptions {
  /** Shows a short form of the line on the notch as well. */
  notch?: boolean
  /** Receives the length of the line when it starts. */
  onStart?(ms: number): void
}

interface SpeakerDeps {
  store: StageStore
  clips: LiveClips
  notch(mode: 'working' | 'clear', text?: string): void
  duckMusic(on: boolean): void
}

/** The line that is being said. */
interface Current {
  clip?: HTMLAudioElement
  isCut: boolean
  /** Resolves when another line or `quiet` ends this one. */
  cut: Promise<void>
  end(): void
  over: Promise<void>
}

/** Says the lines of the stage one at a time: with a voice clip if there is one, and always with a caption. */
export class Speaker {
  readonly #deps: SpeakerDeps
  #current: Current | undefined
  #answers: Promise<void> = Promise.resolve()
  #notchCaptions = 0
  #isHeld = false
  #clipWaitMs = CLIP_WAIT_MS

  constructor(deps: SpeakerDeps) {
    this.#deps = deps
  }

  /** Resolves when the line is over. A line whose scene has ended is not said. */
  async say(line: Line, options: SayOptions = {}): Promise<void> {
    const { store } = this.#deps
    const { scene } = store.get()
    const isWanted = () => !store.get().closing && store.get().scene === scene
    await this.#answersOver()
    if (isWanted()) await this.#speak(line, options, isWanted)
  }

  /** Gets the clips of a scene one after the other, before they are needed. */
  async prepare(scene: SceneId): Promise<void> {
    const { clips, store } = this.#deps
    const lines: Partial<Record<SceneId, Record<string, string>>> = SCENE_LINES
    for (const line of Object.values(lines[scene] ?? {})) {
      const { voice, trigger, closing, scene: current } = store.get()
      if (closing || current !== scene) return
      await clips.liveClip(platformLine(line, trigger).spoken, voice)
    }
  }

  /** Says an answer after the current line and the earlier answers. The scene's next line waits for it. */
  answer(reply: Promise<string>, options: SayOptions): void {
    const { store } = this.#deps
    const isWanted = () => !store.get().closing
    this.#answers = this.#answers
      .then(async () => {
        const text = await reply
        await this.#current?.over
        if (isWanted()) await this.#speak({ text }, options, isWanted)
      })
      .catch((error) => console.warn('[jarn-stage] an answer was not said:', error))
  }

  /** Silences the current line at once. */
  quiet(): void {
    this.#cutCurrent()
    this.#deps.store.set({ caption: NO_CAPTION })
  }

  /** Lowers the voice while the user speaks. */
  setHeld(isHeld: boolean): void {
    this.#isHeld = isHeld
    if (this.#current?.clip) this.#current.clip.volume = isHeld ? HELD_VOLUME : 1
  }

  fadeOut = (ms: number): Promise<void> => fadeOutClip(this.#current?.clip, ms)

  async #answersOver(): Promise<void> {
    let waitedFor: Promise<void> | undefined
    while (waitedFor !== this.#answers) {
      waitedFor = this.#answers
      await waitedFor
    }
  }

  #cutCurrent(): void {
    const current = this.#current
    if (!current) return
    current.isCut = true
    current.clip?.pause()
    current.end()
  }

  async #speak(line: Line, options: SayOptions, isWanted: () => boolean): Promise<void> {
    this.#cutCurrent()
    const cut = Promise.withResolvers<void>()
    const over = Promise.withResolvers<void>()
    const current: Current = { isCut: false, cut: cut.promise, end: cut.resolve, over: over.promise }
    this.#current = current
    try {
      await this.#perform(current, line, options, () => !current.isCut && isWanted())
    } finally {
      over.resolve()
      if (this.#current === current) this.#current = undefined
    }
  }

  async #perform(
    current: Current,
    line: Line,
    { notch = false, onStart }: SayOptions,
    isWanted: () => boolean,
  ): Promise<void> {
    const { store, duckMusic } = this.#deps
    const id = typeof line === 'string' ? line : 'live'
    const written = typeof line === 'string' ? STAGE_LINES[line] : line.text
    const { spoken, caption } = platformLine(written, store.get().trigger)
    const clip = await Promise.race([this.#clipOf(current, id, spoken, isWanted), current.cut])
    if (!isWanted()) return

    const { total } = wordTimings(spoken)
    const clipMs = clip ? clip.duration * 1000 : null
    store.set({ caption: { text: caption, ms: clipMs } })
    onStart?.(clipMs ?? total)
    const releaseNotch = notch ? this.#showOnNotch(caption) : () => {}

    if (clip && (await this.#play(clip, id))) {
      duckMusic(true)
      await Promise.race([endOf(clip), current.cut])
      duckMusic(false)
      releaseNotch()
      if (isWanted()) await wait(AFTER_CLIP_MS)
      return
    }
    await Promise.race([wait(total + AFTER_CAPTION_MS), current.cut])
    releaseNotch()
  }

  async #clipOf(
    current: Current,
    id: string,
    text: string,
    isWanted: () => boolean,
  ): Promise<HTMLAudioElement | null> {
    const { clips, store } = this.#deps
    const source = clips.liveClip(text, store.get().voice)
    const src = await settledWithin(source, this.#clipWaitMs, null, () => {
      this.#clipWaitMs = LATE_CLIP_WAIT_MS
    })
    if (src) this.#clipWaitMs = CLIP_WAIT_MS
    const clip =
      src && isWanted()
        ? await loadStageClip(id, src, {
            wanted: isWanted,
            onElement: (element) => {
              element.volume = this.#isHeld ? HELD_VOLUME : 1
              current.clip = element
            },
          })
        : null
    if (!clip && isWanted()) console.log(`[jarn-stage] voice ${id} missing or not ready, caption only`)
    return clip
  }

  async #play(clip: HTMLAudioElement, id: string): Promise<boolean> {
    try {
      await clip.play()
      const ms = Math.round(clip.duration * 1000)
      console.log(`[jarn-stage] voice ${id} playing (${ms}ms, ${this.#deps.store.get().voice})`)
      return true
    } catch (error) {
      console.warn(`[jarn-stage] voice ${id} did not play:`, error)
      return false
    }
  }

  /** Returns a function that clears the notch after a moment, unless a later line is on it. */
  #showOnNotch(caption: string): () => void {
    const { notch, store } = this.#deps
    const { scene } = store.get()
    this.#notchCaptions += 1
    const generation = this.#notchCaptions
    notch('working', notchCaption(caption))
    return () =>
      void setTimeout(() => {
        const isLatest = generation === this.#notchCaptions && scene === store.get().scene
        if (isLatest && !store.get().closing) notch('clear')
      }, NOTCH_LINGER_MS)
  }
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** A clip that breaks off counts as ended, so that it never holds up a scene. */
const endOf = (clip: HTMLAudioElement) =>
  new Promise<void>((resolve) => {
    if (clip.ended || clip.paused) resolve()
    for (const event of ['ended', 'pause', 'error'])
      clip.addEventListener(event, () => resolve(), { once: true })
  })
