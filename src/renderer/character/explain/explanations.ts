import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { type BeatDeps, type ExplanationBeat, logBeats } from './beat.ts'
import { type BeatRun, BeatScheduler } from './beat-scheduler.ts'

const BRIDGE_LINES = ['Back to the drawing.', 'Now, where we were.', 'Picking it up again.']
const RESUME_INVALID_LINE = "The screen has changed, so I'll leave that drawing there."

interface ActiveExplanation {
  scheduler: BeatScheduler
  pausedByAsk: boolean
  /** A line that no voice has said is up to be read. */
  showsLine: boolean
  /** Present for a drawing that came with an answer, whose closing line it replaces. */
  wrapUp?: { firstVisual: 'pending' | 'shown' | 'failed'; deferred?(): void }
}

/** Owns the window's one drawn explanation. */
export class Explanations {
  readonly #deps: BeatDeps
  #active: ActiveExplanation | null = null
  /** The newest scheduler, whose marks may still be up after it has finished. */
  #last: BeatScheduler | null = null
  #pendingSessionEnd: (() => void) | null = null
  #resumes = 0

  constructor(deps: BeatDeps) {
    this.#deps = deps
  }

  explanationActive(): boolean {
    return this.#active !== null
  }

  /** Replaces the explanation on show. Returns null when there is nothing to play. */
  presentExplanation(beats: readonly ExplanationBeat[], { fromTool = false } = {}): Promise<BeatRun> | null {
    if (beats.length === 0) return null
    this.stopExplanation('replaced')
    const scheduler = new BeatScheduler({
      ...this.#deps,
      onVisual: (displayed) => this.#noteToolVisual(active, displayed),
      showLine: async (card, signal) => {
        active.showsLine = true
        await this.#deps.showLine(card, signal)
        active.showsLine = false
      },
    })
    const firstVisual = beats.some(({ visual }) => visual) ? 'pending' : 'shown'
    const active: ActiveExplanation = {
      scheduler,
      pausedByAsk: false,
      showsLine: false,
      wrapUp: fromTool ? { firstVisual } : undefined,
    }
    this.#active = active
    this.#last = scheduler
    return scheduler.run(beats).finally(() => {
      if (this.#active !== active) return
      this.#active = null
      this.#settleSessionEnd()
    })
  }

  /** Removes every mark and drops a held session end. Returns whether an explanation was under way. */
  stopExplanation(reason: string): boolean {
    const wasActive = this.explanationActive()
    this.#active = null
    this.#pendingSessionEnd = null
    this.#last?.stop(reason)
    this.#last = null
    return wasActive
  }

  /** Whether the explanation waits for the user to read a line. */
  waitsForReader(): boolean {
    return this.#active?.showsLine ?? false
  }

  /** Ends the explanation on show as if it were over. */
  closeExplanation(): void {
    if (this.#active) this.#abandon('closed')
  }

  interruptExplanation(reason: string): boolean {
    return this.#active?.scheduler.interrupt(reason) ?? false
  }

  resumeExplanation(): boolean {
    return this.#active?.scheduler.resume() ?? false
  }

  /** Holds the drawing still while the user asks something else. */
  pauseForFollowUp(): void {
    if (!this.#active) return
    // The end of the earlier session must not close the new one.
    this.#pendingSessionEnd = null
    this.interruptExplanation('follow-up')
    this.#active.pausedByAsk = true
  }

  /** Goes on once `answer` has been spoken, unless the marks are gone or the user has asked again. */
  async resumeAfterFollowUp(answer: string): Promise<'none' | 'resumed' | 'invalidated'> {
    const active = this.#active
    if (!active?.pausedByAsk) return 'none'
    active.pausedByAsk = false
    const { scene, speak, speechDone } = this.#deps
    const isOvertaken = () => this.#active !== active || active.pausedByAsk

    await speechDone(answer)
    const { markIds } = await scene({ op: 'probe' })
    if (isOvertaken()) return 'none'
    const isValid = active.scheduler.drawing.addedMarkIds().every((id) => markIds.includes(id))
    const line = isValid ? BRIDGE_LINES[this.#resumes++ % BRIDGE_LINES.length]! : RESUME_INVALID_LINE
    speak(line)
    await speechDone(line)
    if (isOvertaken()) return 'none'
    if (isValid) active.scheduler.resume()
    else this.#abandon('owner-invalidated')
    return isValid ? 'resumed' : 'invalidated'
  }

  /** Returns true when the caller must not speak its closing line. The line is said only if the drawing fails. */
  drawingOwnsWrapUp(speak: () => void): boolean {
    const { wrapUp, scheduler } = this.#active ?? {}
    if (!wrapUp || scheduler?.isPaused) return false
    if (wrapUp.firstVisual === 'failed') {
      this.#silenceFailedDrawingThenSpeak(speak)
      return true
    }
    if (wrapUp.firstVisual === 'pending') wrapUp.deferred = speak
    logBeats(`wrap-up speech held: the drawing is speaking (first visual ${wrapUp.firstVisual})`)
    return true
  }

  /** Returns true when a drawing is under way; it then calls `end` when it is done. */
  holdSessionEndForExplanation(end: () => void): boolean {
    // The follow-up ended without an answer, so nothing will resume the drawing.
    if (this.#active?.pausedByAsk) this.stopExplanation('abandoned')
    if (this.#active) this.#pendingSessionEnd = end
    return this.#active !== null
  }

  #noteToolVisual({ wrapUp }: ActiveExplanation, displayed: boolean): void {
    if (wrapUp?.firstVisual !== 'pending') return
    wrapUp.firstVisual = displayed ? 'shown' : 'failed'
    if (!displayed && wrapUp.deferred) this.#silenceFailedDrawingThenSpeak(wrapUp.deferred)
  }

  #silenceFailedDrawingThenSpeak(speak: () => void): void {
    this.#abandon('render-failed', speak)
    logBeats('drawing did not render; it stopped, and the wrap-up speaks once')
  }

  #abandon(reason: string, beforeEnd?: () => void): void {
    const end = this.#pendingSessionEnd
    this.stopExplanation(reason)
    withoutWaiting(() => beforeEnd?.())
    end?.()
  }

  #settleSessionEnd(): void {
    const end = this.#pendingSessionEnd
    this.#pendingSessionEnd = null
    end?.()
  }
}
