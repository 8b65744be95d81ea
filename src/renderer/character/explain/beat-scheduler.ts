import { type BeatDeps, type BeatTiming, type ExplanationBeat, logBeats } from './beat.ts'
import { BeatPlayer } from './beat-player.ts'
import { Drawing } from './drawing.ts'

export interface BeatRun {
  status: 'done' | 'stopped'
  timeline: BeatTiming[]
}

/** Plays the beats of one explanation in order. It can be paused, resumed and stopped at any moment. */
export class BeatScheduler {
  readonly drawing: Drawing
  readonly #deps: BeatDeps
  #state: 'new' | 'running' | 'paused' | 'done' | 'stopped' = 'new'
  #index = 0
  #interruption = new AbortController()
  #wake: (() => void) | undefined
  #running: Promise<BeatRun> | undefined

  constructor(deps: BeatDeps, groupId?: string) {
    this.#deps = deps
    this.drawing = new Drawing(deps, groupId)
  }

  get isPaused(): boolean {
    return this.#state === 'paused'
  }

  get isStopped(): boolean {
    return this.#state === 'stopped'
  }

  /** A second call returns the same run. The marks of a run that reaches its end stay up. */
  run(beats: readonly ExplanationBeat[]): Promise<BeatRun> {
    if (this.#state === 'new') this.#state = 'running'
    const total = beats.length
    this.#running ??= this.#play(
      beats.map((beat, index) => new BeatPlayer(beat, this.drawing, this.#deps, { step: index + 1, total })),
    )
    return this.#running
  }

  /** The beat keeps its place and its marks. Returns false when nothing was playing. */
  interrupt(reason = 'interrupt'): boolean {
    if (this.#state !== 'running') return false
    this.#state = 'paused'
    this.#interruption.abort()
    this.#interruption = new AbortController()
    this.#deps.stopSpeech()
    logBeats(`interrupted at beat ${this.#index} (${reason})`)
    return true
  }

  resume(): boolean {
    if (!this.isPaused) return false
    this.#state = 'running'
    logBeats(`resumed at beat ${this.#index}`)
    this.#wake?.()
    return true
  }

  /** Takes every mark down, also those of a run that has finished. */
  stop(reason = 'stop'): void {
    if (this.isStopped) return
    // In any other state, the voice belongs to someone else.
    if (this.#state === 'running') this.#deps.stopSpeech()
    this.#state = 'stopped'
    this.#interruption.abort()
    this.drawing.erase()
    this.#wake?.()
    logBeats(`stopped (${reason})`)
  }

  async #play(players: BeatPlayer[]): Promise<BeatRun> {
    while (this.#index < players.length && !this.isStopped) {
      if (this.isPaused) {
        await new Promise<void>((resolve) => {
          this.#wake = resolve
        })
        continue
      }
      const { signal } = this.#interruption
      try {
        await players[this.#index]!.playBeat(signal)
        this.#index += 1
      } catch (error) {
        if (!signal.aborted) throw error
      }
    }
    const timeline = players.map(({ timing }) => ({ ...timing }))
    if (this.isStopped) return { status: 'stopped', timeline }
    this.#state = 'done'
    await this.drawing.removePointer()
    return { status: 'done', timeline }
  }
}
