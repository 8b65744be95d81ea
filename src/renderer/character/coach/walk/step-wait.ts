/*
 * Waits until the step on show has been carried out, and reports how it ended. One StepWait stands
 * for one wait: ring signals, thumbnails, the window's text, the clipboard and the run's step
 * waiter all lead to a single settling, where the first outcome wins and timers and subscriptions
 * are dropped. Around it runs a loop that starts a new StepWait with the same options when the
 * wait is to begin again, or when "next" came but the learner's app could not be brought back to
 * the front.
 */
import type { RingSignal } from '../../../../shared/ipc/overlay.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import { type CoachRun, logCoach } from '../run.ts'
import { type Thumb, takeThumb } from '../screen.ts'
import type { RequiredAction } from '../steps/step.ts'
import { createCoachActionEvidence } from './action-evidence.ts'
import { ChangeWatch } from './change-watch.ts'
import { type CoachLearnerApp, restoreCoachAppAfterDone } from './learner-app.ts'
import type { TextWatch } from './text-watch.ts'

const COACH_POLL_MS = 900
const COACH_HOT_POLL_MS = 300
const COACH_HOT_POLL2_MS = 150
const COACH_HOT_WINDOW_MS = 4000
const COACH_CLICK_ADVANCE_MS = 450
const COACH_TARGET_GONE_ACTIVITY_MS = 3000
const COACH_IDLE_TIMEOUT_MS = 120_000

/**
 * "said" and "next" are not decided by the watching below; they come in through the run's step
 * waiter. "stop" is returned when the run has gone stale.
 */
export type StepOutcome = 'advanced' | 'copied' | 'said' | 'next' | 'timeout' | 'stop'

interface StepWaitOptions {
  /** The screen before the step was shown. */
  baseline: Thumb | null
  windowText: TextWatch
  requiredAction: RequiredAction
  /** A change of the screen advances the step without a click on the ring. */
  passiveWait: boolean
  /** Given for a step that copies something. */
  clipboardBefore?: string
  learner: CoachLearnerApp | null
}

/** "wait" starts the wait again, with its whole time. */
type WaitOutcome = StepOutcome | 'wait'

/**
 * One timer runs under each name, and setting it again replaces the earlier one.
 */
type Timer = 'poll' | 'idle' | 'click'

/** Watches the ring, the screen and the user's words until one of them ends the step. It settles once. */
class StepWait {
  readonly #run: CoachRun
  readonly #options: StepWaitOptions
  readonly #resolve: (outcome: WaitOutcome) => void
  readonly #evidence: ReturnType<typeof createCoachActionEvidence>
  readonly #changes: ChangeWatch
  readonly #timers = new Map<Timer, ReturnType<typeof setTimeout>>()
  readonly #release: () => void
  #isSettled = false
  #isPolling = false
  #hotUntil = 0
  /**
   * Lies infinitely far back, so that no movement counts as following a vanished target before
   * there was one.
   */
  #targetGoneAt = Number.NEGATIVE_INFINITY

  constructor(run: CoachRun, options: StepWaitOptions, resolve: (outcome: WaitOutcome) => void) {
    this.#run = run
    this.#options = options
    this.#resolve = resolve
    this.#evidence = createCoachActionEvidence(options.requiredAction, options.passiveWait)
    this.#changes = new ChangeWatch(options.baseline)
    // Subscribes only after the evidence and the change watch exist, because the signal handler
    // and the polls use them.
    this.#release = releaseAll(
      run.waiters.step.arm((outcome) => this.#settle(outcome)),
      run.jarn.onRingSignal((signal) => this.#onRingSignal(signal)),
    )
    run.stage.offerDone(true)
    this.#armIdle()
    this.#pollIn(COACH_POLL_MS)
  }

  #settle(outcome: WaitOutcome, why?: string): void {
    if (this.#isSettled) return
    // Set before anything else, since a poll that is already awaiting a read can't be cancelled.
    // When it resumes, its calls to settle or to set a timer do nothing.
    this.#isSettled = true
    this.#release()
    for (const timer of this.#timers.values()) clearTimeout(timer)
    if (why) logCoach(why)
    if (!this.#run.stale()) this.#run.stage.offerDone(false)
    this.#resolve(outcome)
  }

  #after(name: Timer, delayMs: number, action: () => void): void {
    clearTimeout(this.#timers.get(name))
    if (!this.#isSettled) this.#timers.set(name, setTimeout(action, delayMs))
  }

  #pollIn(delayMs: number): void {
    this.#after('poll', delayMs, () => void this.#poll())
  }

  #armIdle(): void {
    this.#after('idle', COACH_IDLE_TIMEOUT_MS, () => void this.#expire())
  }

  #onRingSignal({ kind }: RingSignal): void {
    if (kind === 'target-gone') {
      if (this.#evidence.canAdvance()) this.#settle('advanced', 'advance: target element gone')
      // Without enough evidence the moment is only remembered. If evidence follows and the screen
      // moves within 3 s, that movement advances the step.
      this.#targetGoneAt = Date.now()
    } else {
      this.#armIdle()
      this.#hotUntil = Date.now() + COACH_HOT_WINDOW_MS
    }
    if (kind === 'clicked') this.#evidence.recordClick()
    const { requiredAction, clipboardBefore } = this.#options
    // A click on the ring is enough for a plain click step, which advances 450 ms later even if
    // the screen stays the same. A copy step keeps polling instead, because its clipboard has to
    // be compared. Polls go on during the delay of neither: they are only rescheduled for the
    // other signals.
    if (kind === 'clicked' && requiredAction === 'click' && clipboardBefore === undefined)
      this.#after('click', COACH_CLICK_ADVANCE_MS, () =>
        this.#settle('advanced', 'advance: the learner clicked the highlighted target'),
      )
    else this.#pollIn(kind === 'clicked' ? COACH_HOT_POLL_MS : COACH_HOT_POLL2_MS)
  }

  /** Checks for the copy that the step asked for, and then takes a thumbnail. */
  async #look(): Promise<Thumb | null> {
    const { clipboardBefore } = this.#options
    if (clipboardBefore !== undefined && this.#evidence.canAdvance()) {
      const text = await this.#run.jarn.readClipboard().catch(() => '')
      // An empty text also stands for a failed read, so it proves nothing. Copying the same text
      // again goes unnoticed here, and the step then depends on the screen.
      if (text && text !== clipboardBefore)
        this.#settle('copied', 'advance: targeted copy click changed the clipboard')
    }
    return this.#isSettled ? null : takeThumb(this.#run)
  }

  async #poll(): Promise<void> {
    // A ring signal can start a poll while an earlier one still awaits its reads. The later one
    // gives way, and the earlier one sets the next timer when it ends.
    if (this.#isPolling) return
    this.#isPolling = true
    const { windowText, requiredAction } = this.#options
    const thumb = await this.#look()
    // Typing that is too small for the thumbnails still shows that the learner is active, so the
    // idle time starts over.
    if (await windowText.update(thumb)) this.#armIdle()
    this.#isPolling = false

    const isHot = Date.now() < this.#hotUntil
    const { isMoving, change } = this.#changes.read(thumb, isHot)
    if (isMoving) this.#armIdle()
    const actedElsewhere = isMoving && Date.now() - this.#targetGoneAt < COACH_TARGET_GONE_ACTIVITY_MS
    // In a typing step a local change may be no more than the first letters, so there the window's
    // text has to decide.
    const isEffect = change === 'some' || (change === 'local' && requiredAction !== 'type')
    // A big change needs no evidence, unlike the smaller ones below.
    if (change === 'big') this.#settle('advanced', 'advance: the learner acted, click signal or not')
    else if (this.#evidence.canAdvance() && (isEffect || actedElsewhere))
      this.#settle('advanced', 'advance: the screen changed')
    else if (windowText.isDone()) this.#settle('advanced', "advance: the window's text changed")
    this.#pollIn(isHot ? COACH_HOT_POLL_MS : COACH_POLL_MS)
  }

  async #expire(): Promise<void> {
    // One last look before giving up. It may itself settle the step as copied, and the calls below
    // then have no effect.
    const thumb = await this.#look()
    if (this.#evidence.canAdvance() && this.#changes.differsAtAll(thumb)) this.#settle('advanced')
    else
      this.#settle(
        'timeout',
        `no action detected for ${COACH_IDLE_TIMEOUT_MS / 1000}s (screen still pre-step) → ending walkthrough gently`,
      )
  }
}

/** "next" is given only once the learner's app is in front again, so that the next step is not about Jarn's window. */
export async function awaitUserAction(run: CoachRun, options: StepWaitOptions): Promise<StepOutcome> {
  for (;;) {
    const outcome = await new Promise<WaitOutcome>((resolve) => new StepWait(run, options, resolve))
    if (outcome === 'wait') continue
    // Only "next" needs the restore. When that fails, the learner is asked to switch back, and the
    // next wait still compares with the screen from before the step.
    const isOver = outcome !== 'next' || (await restoreCoachAppAfterDone(run, options.learner))
    if (run.stale()) return 'stop'
    if (isOver) return outcome
    run.stage.narrate(`Switch back to ${options.learner?.name ?? 'your app'}, then choose Done to continue.`)
  }
}
