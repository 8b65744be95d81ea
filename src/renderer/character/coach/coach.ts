import { isTaskLike } from '../../../shared/asks/ask-shapes.ts'
import type { GuideEvent } from '../../../shared/loop/events.ts'
import type { CoachAction } from '../../../shared/overlay/step-card.ts'
import type { Explanations } from '../explain/explanations.ts'
import type { TeachView } from '../outcomes/lesson.ts'
import type { LocalFinish } from '../outcomes/local-finish.ts'
import type { SpeechOutput } from '../task/neighbours.ts'
import type { TaskTelemetry } from '../task/task-telemetry.ts'
import { asksAgain, asksToWait, coachActionOf, readLearner } from './asks/utterances.ts'
import { type CoachBridge, type CoachEnding, type CoachRun, STOPPED } from './run.ts'
import { CoachStage, type StageDeps } from './stage.ts'
import { runTourMode } from './tour/run-tour.ts'
import { WaiterSlot } from './waiter-slot.ts'
import { noteLearnerWords } from './walk/history.ts'
import { Walkthrough } from './walk/walkthrough.ts'

const RESUME_TOUR_ASK = 'Go on with the tour'
const TOUR_WAITS_MS = 10 * 60_000
const FAILED: CoachEnding = { outcome: 'error', line: 'Something went wrong, so I stopped guiding you.' }

export interface CoachHost extends StageDeps {
  jarn: CoachBridge
  speech: Pick<SpeechOutput, 'setTaskNarration'>
  telemetry: TaskTelemetry
  local: Pick<LocalFinish, 'finishLocal'>
  presentLesson(view: TeachView): void
  explanations: Pick<Explanations, 'stopExplanation'>
  releaseKeyboard(): Promise<unknown>
  /** Stops the task, as the user's stop does. */
  stop(): void
  start(ask: string, options: { source: string }): void
}

/** Runs the tour or walkthrough that a loop ask ends with, and passes the user's input on to it. */
export class Coach {
  readonly #host: CoachHost
  readonly #stage: CoachStage
  readonly #waiters: CoachRun['waiters'] = { tour: new WaiterSlot(), step: new WaiterSlot() }
  #live: GuideEvent['action'] | null = null
  /** The tour that is live, or that waits while a question of the user's is answered. */
  #tour: { guide: GuideEvent; at: number; shownAt: number } | null = null
  #said = { text: '', source: 'voice' }

  constructor(host: CoachHost) {
    this.#host = host
    this.#stage = new CoachStage(host, (text, source) => {
      this.#said = { text, source }
    })
  }

  narratingWalkthrough(): boolean {
    return this.#live !== null
  }

  /** Takes over the current task, and ends it when the guide is over. */
  async startGuide(guide: GuideEvent, from = 0): Promise<void> {
    const { jarn, task, speech, telemetry, releaseKeyboard } = this.#host
    const { runId } = task
    const stale = () => task.stale(runId)
    const run: CoachRun = { jarn, stage: this.#stage, waiters: this.#waiters, stale, releaseKeyboard }
    const isTour = guide.action === 'tour'
    const mode = isTour ? 'tour' : 'coach'
    this.#host.explanations.stopExplanation('replaced')
    this.#live = guide.action
    task.interactionMode = 'guide'
    speech.setTaskNarration(true)
    task.setRoute('coach')
    this.#host.island.islandUpdate({ routeWord: 'explaining' })

    const onStop = (at: number) => {
      this.#tour = { guide, at, shownAt: Date.now() }
    }
    const playing = isTour
      ? runTourMode(run, guide, { from, onStop })
      : new Walkthrough(run, guide, task).runCoachMode()
    const ending = await playing.catch((error: unknown) => {
      console.error('[jarn-coach] the guide failed', error)
      return FAILED
    })
    if (!stale()) this.#finish(ending)
    telemetry.finalizeTask(mode, (stale() ? STOPPED : ending).outcome, {}, runId)
  }

  /** What the user says to the guide on show, or null when the words are a new ask. */
  #readingOf(text: string): CoachAction | 'wait' | 'again' | 'remark' | null {
    if (!this.#live) return null
    if (this.#live === 'walk') return readLearner(text)
    const action = coachActionOf(text)
    if (action || asksToWait(text)) return action ?? 'wait'
    return asksAgain(text) ? 'again' : null
  }

  /** Whether the words are about the guide on show, and not a new ask. */
  claims(text: string): boolean {
    return this.#readingOf(text) !== null
  }

  /** Acts on words such as "next" or "wait". Returns false for other words, and when no guide is live. */
  takeCommand(text: string): boolean {
    const reading = this.#readingOf(text)
    if (reading === null || reading === 'remark') return false
    if (reading === 'again') this.#waiters.tour.resolve('again')
    else if (reading === 'wait') for (const waiter of Object.values(this.#waiters)) waiter.resolve('wait')
    else this.act(reading)
    return true
  }

  /** Hands the learner's words to the live walkthrough. Returns false when none is live. */
  takeSteer(text: string, source: string): boolean {
    if (this.#live !== 'walk') return false
    this.#said = { text, source }
    noteLearnerWords(this.#host.task, text)
    this.#waiters.step.resolve('said')
    return true
  }

  /** A walkthrough's card has no way back, and between two steps only "close" does anything. */
  act(action: CoachAction): void {
    if (!this.#live) return
    if (action === 'close') this.#host.stop()
    else if (!this.#waiters.tour.resolve(action) && action === 'next') this.#waiters.step.resolve(action)
  }

  /** Takes the live guide down for a new ask. A tour goes on after a question, if the user wants it. */
  yieldTo(ask: string): void {
    const tour = this.#tour
    this.clearWaiters()
    const waits = tour && Date.now() - tour.shownAt < TOUR_WAITS_MS
    if (waits && (!isTaskLike(ask) || this.#resumes(ask))) this.#tour = tour
  }

  /** Call it once a question has been answered. */
  offerTour(): void {
    if (this.#tour && !this.#live)
      this.#host.island.islandUpdate({
        nextAction: { label: RESUME_TOUR_ASK, ask: RESUME_TOUR_ASK },
      })
  }

  readonly #resumes = (ask: string) => ask === RESUME_TOUR_ASK || coachActionOf(ask) === 'next'

  /** Goes on with the tour that waits, if the ask says so. */
  resumeTour(ask: string): boolean {
    if (!this.#tour || this.#live || !this.#resumes(ask)) return false
    void this.startGuide(this.#tour.guide, this.#tour.at)
    return true
  }

  /** Takes the live guide off the screen and settles its waits. The caller makes the run stale. */
  clearWaiters(): void {
    this.#tour = null
    if (!this.#live) return
    this.#live = null
    this.#host.task.interactionMode = ''
    this.#host.speech.setTaskNarration(false)
    this.#waiters.tour.resolve('stop')
    this.#waiters.step.resolve('stop')
    this.#stage.clear()
  }

  #finish({ outcome, line, lesson, isNewAsk }: CoachEnding): void {
    const { local, presentLesson, speaker, start } = this.#host
    if (isNewAsk) {
      start(this.#said.text, this.#said)
      return
    }
    this.clearWaiters()
    if (lesson) {
      presentLesson({ answer: lesson })
      speaker.voice(line)
    } else local.finishLocal(line, { ok: outcome === 'done', say: line, standing: outcome !== 'aborted' })
  }
}
