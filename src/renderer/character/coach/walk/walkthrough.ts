/*
 * Leads the learner to a goal in a loop of turns. A turn observes the screen, fetches a route plan
 * if one is due, requests a single step, and then opens something, asks a question or shows an
 * instruction. What came of it goes into the task's history, which is sent with the next request
 * together with the briefing's notes, so that the backend can build on it. A turn that gives null
 * lets the loop go on, and a CoachEnding ends it. Waits are followed by checks whether the run has
 * gone stale.
 */
import type { ComputerObservation } from '../../../../shared/ipc/computer-acts.ts'
import type { GuideEvent } from '../../../../shared/loop/events.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { pause } from '../../../../shared/util/pause.ts'
import type { CurrentTask } from '../../task/current-task.ts'
import { coachAskSkipsRoutePlan } from '../asks/kinds.ts'
import { callGuideEdge, type GuideEdgeRequest } from '../guide-edge.ts'
import { fetchRoutePlan } from '../route/fetch-plan.ts'
import { planContextOf, type RoutePlan } from '../route/texts.ts'
import { type CoachEnding, type CoachRun, STOPPED } from '../run.ts'
import { observeScreen, waitCoachScreenSettle } from '../screen.ts'
import { RepeatWatch } from '../steps/repeats.ts'
import { type CoachStep, coachStepOf, coachStepSaysLoading } from '../steps/step.ts'
import { type AddressCheck, createAddressCheck } from './address-check.ts'
import { Briefing } from './briefing.ts'
import { coachStep } from './coach-step.ts'
import { noteInHistory, noteLearnerWords } from './history.ts'
import { Launcher } from './launcher.ts'

/**
 * Limits turns, not instructions: questions, launches, loading waits and failed requests use them
 * up too.
 */
const MAX_COACH_STEPS = 40
const MAX_COACH_FAILURES = 3
const MAX_LOADING_WAITS = 4
const COACH_SETTLE_MS = 2000
const RETRY_MS = 1500

const gaveUp = (line: string): CoachEnding => ({ outcome: 'gave_up', line })
const LEFT_IDLE: CoachEnding = {
  outcome: 'aborted',
  line: "I'll stop here. Ask again when you want to go on.",
}

/** Leads the learner to a goal: looks at the screen, asks the backend for the next step, and waits until it is done. */
export class Walkthrough {
  readonly #run: CoachRun
  readonly #guide: GuideEvent
  readonly #task: Pick<CurrentTask, 'history' | 'userAsk'>
  readonly #addresses: AddressCheck
  readonly #launcher: Launcher
  readonly #briefing: Briefing
  /**
   * Kept for the whole walkthrough, so that a step that comes again does not type its command a
   * second time.
   */
  readonly #typedCommands = new Set<string>()
  #repeats = new RepeatWatch()
  #plan: RoutePlan | null = null
  /**
   * True at the start unless the ask needs no plan, cleared by the fetch, and set once more when
   * the walkthrough gets stuck.
   */
  #needsPlan: boolean
  /** The instruction that the walkthrough got stuck on. The route is revised only once. */
  #failedInstruction: string | undefined
  /**
   * Gives the number shown with the next instruction. Launches and steps that the learner
   * interrupted with words don't raise it.
   */
  #stepsDone = 0
  /** Both count turns in a row. */
  #failures = 0
  #loadingWaits = 0

  constructor(run: CoachRun, guide: GuideEvent, task: Pick<CurrentTask, 'history' | 'userAsk'>) {
    this.#run = run
    this.#guide = guide
    this.#task = task
    this.#addresses = createAddressCheck(run.jarn, guide.ask_id)
    this.#launcher = new Launcher(run, task, this.#addresses)
    this.#briefing = new Briefing(run, guide)
    this.#needsPlan = !coachAskSkipsRoutePlan(task.userAsk)
  }

  async runCoachMode(): Promise<CoachEnding> {
    const run = this.#run
    run.stage.showThinking('Working out the first step…')
    // Awaited before the first turn, so that the first screen observed already shows the app that
    // was opened.
    const target = await this.#launcher.openTarget(this.#guide)
    // Not awaited, so the first step is not held up. Each request takes the notes as they stand at
    // that moment.
    if (target) void this.#briefing.gather(target)
    for (let turn = 0; turn < MAX_COACH_STEPS; turn++) {
      if (run.stale()) return STOPPED
      const ending = await this.#turn()
      if (ending || run.stale()) return ending ?? STOPPED
      run.stage.showThinking('Working out the next step…')
      await waitCoachScreenSettle(run, COACH_SETTLE_MS)
    }
    return gaveUp("That's as many steps as I can guide at once. Ask again to go on from here.")
  }

  /** Resolves to null when the walkthrough goes on. */
  async #turn(): Promise<CoachEnding | null> {
    const run = this.#run
    const screen = await observeScreen(run)
    if (!screen) return this.#failed("I can't see your screen, so I can't guide you.")
    this.#addresses.noteScreen(screen)
    if (this.#needsPlan && !run.stale()) await this.#fetchPlan(screen)
    if (run.stale()) return STOPPED

    // Taken before the request. Noting an entry replaces the array, so another reference after the
    // reply means that something was added meanwhile; the length would not tell once the history
    // is full.
    const { history } = this.#task
    const projectContext = this.#plan ? planContextOf(this.#plan) : undefined
    const step = coachStepOf(
      await this.#send(screen, { mode: 'coach', ask: this.#guide.text, projectContext }),
    )
    if (run.stale()) return STOPPED
    if (!step) return this.#failed("I couldn't work out the next step. Try again in a moment.")
    // Counts as a success even if the step is dropped just below.
    this.#failures = 0
    // The learner said something after the request was sent, which this step does not answer.
    if (history !== this.#task.history) return null
    if (this.#plan && step.planProgress)
      this.#plan.current = clamp(Math.round(step.planProgress), 1, this.#plan.milestones.length)
    return this.#follow(step, screen)
  }

  async #follow(step: CoachStep, screen: ComputerObservation): Promise<CoachEnding | null> {
    const { action, say } = step
    if (action === 'done') return { outcome: 'done', line: say }
    if (action === 'teach') return { outcome: 'done', line: say, lesson: step.answer || say }
    if (action === 'other') return { outcome: 'aborted', line: '', isNewAsk: true }
    if (action === 'ask') return this.#ask(step)
    // The count rises only for steps that speak of loading. Four of them are waited out, and the
    // fifth is handled like any other step. Waits are left out of the history and the repeat
    // check.
    if (coachStepSaysLoading(step) && this.#loadingWaits++ < MAX_LOADING_WAITS) {
      this.#run.stage.narrate(say)
      await pause(RETRY_MS)
      return null
    }
    this.#loadingWaits = 0
    // Checked before the launch, so that an instruction that keeps coming back is not carried out
    // yet again.
    if (this.#repeats.isStuckOn(say)) return this.#reroute(say)

    const isLaunched = await this.#launcher.tryLaunch(step, screen)
    const outcome = isLaunched
      ? 'advanced'
      : await coachStep(this.#run, step, this.#stepsDone + 1, screen, {
          addresses: this.#addresses,
          typedCommands: this.#typedCommands,
        })
    if (outcome === 'stop' || this.#run.stale()) return STOPPED
    if (outcome === 'timeout') return LEFT_IDLE
    // What the learner said may be a good reason for the same instruction to come again, so
    // earlier repeats are forgotten.
    if (outcome === 'said') this.#repeats = new RepeatWatch()
    else if (!isLaunched) this.#stepsDone += 1
    const note = isLaunched ? 'Jarn opened it.' : outcome === 'copied' ? 'The clipboard changed.' : undefined
    noteInHistory(this.#task, { say, action, result: outcome === 'said' ? 'not done' : 'done', note })
    return null
  }

  async #ask({ action, say, choices = [] }: CoachStep): Promise<CoachEnding | null> {
    const known = this.#briefing.answerTo(say)
    // A known answer is given without troubling the learner. If the question keeps coming back all
    // the same, that answer did not settle it, and the learner is asked after all.
    if (known && !this.#repeats.isStuckOn(say)) {
      noteInHistory(this.#task, { say, action, result: 'answered', note: known })
      return null
    }
    const reply = await this.#run.stage.presentCoachAsk(say, choices)
    if (this.#run.stale()) return STOPPED
    if (reply === null) return LEFT_IDLE
    // The question goes in before the reply, so that the history reads in the order of the talk.
    noteInHistory(this.#task, { say, action, result: 'answered' })
    noteLearnerWords(this.#task, reply)
    await this.#run.releaseKeyboard().catch(() => {})
    return null
  }

  #reroute(instruction: string): CoachEnding | null {
    // The first time, the next turn fetches a new plan that takes the failed instruction into
    // account. The second time ends the walkthrough, whichever instruction it got stuck on.
    if (this.#failedInstruction) return gaveUp("We keep coming back to the same step, so I'll stop here.")
    this.#failedInstruction = instruction
    this.#needsPlan = true
    return null
  }

  async #failed(line: string): Promise<CoachEnding | null> {
    // The first two failures in a row wait 1.5 s and let the next turn try again; the third ends
    // the walkthrough with the line.
    if (++this.#failures >= MAX_COACH_FAILURES) return gaveUp(line)
    await pause(RETRY_MS)
    return null
  }

  async #fetchPlan(screen: ComputerObservation): Promise<void> {
    // Cleared before the request, so that a plan that can't be had is not requested again on every
    // turn. The walkthrough then goes on without one.
    this.#needsPlan = false
    const milestones = await fetchRoutePlan({
      ask: this.#guide.text,
      failedInstruction: this.#failedInstruction,
      send: (request) => this.#send(screen, request),
      stale: this.#run.stale,
    })
    // A new plan starts at its first milestone, and a null result also discards the earlier plan.
    this.#plan = milestones && { milestones, current: 1 }
  }

  #send(
    { elements = [], screenshot, frontApp: site, url }: ComputerObservation,
    request: Pick<GuideEdgeRequest, 'mode' | 'ask' | 'projectContext'>,
  ) {
    // Plan requests and step requests both pass through here, so both carry the same screen, notes
    // and history.
    return callGuideEdge(this.#run.jarn, {
      ...request,
      elements,
      screenshot,
      site,
      url,
      notes: this.#briefing.text,
      history: this.#task.history,
    })
  }
}
