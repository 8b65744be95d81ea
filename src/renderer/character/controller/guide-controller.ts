/*
 * Builds the parts that carry an ask and moves each ask through them. `start` clears away the
 * outgoing task, opens the new one, offers it to the areas of the page and, if none takes it, runs
 * it in the agent loop. The parts share one CurrentTask, whose `runId` rises with every teardown
 * too, so code that resumes after an await can tell whether its task is still the current one.
 * `stop` and `dismiss` both end in the same teardown, but only `stop` leaves a record and a
 * receipt.
 */
import type { IslandState } from '../../../shared/island/state.ts'
import type { WorkspaceOrder } from '../../../shared/loop/events.ts'
import type { LoopOutcome, StopCause } from '../../../shared/loop/outcome.ts'
import { maskToldSecretsForUser } from '../../../shared/memory/looks-secret.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { trackTyped } from '../../shared/analytics/track.ts'
import { styleSentence } from '../../shared/answer-style/preferences.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { SessionStore } from '../../shared/work-sessions/session-store.ts'
import { Coach } from '../coach/coach.ts'
import type { CoachBridge } from '../coach/run.ts'
import { noteAbortCause } from '../diagnostics/ask-diagnostics.ts'
import { noteTaker } from '../diagnostics/note-taker.ts'
import { Explanations } from '../explain/explanations.ts'
import { type DrawingBridge, liveBeatDeps } from '../explain/live-deps.ts'
import { refuseSecretAsk } from '../local-asks/secret-ask.ts'
import { TaskOffers } from '../offers/task-offers.ts'
import { type AdvisorNotes, presentRecipeTeach, type TeachView } from '../outcomes/lesson.ts'
import { createLocalFinish, type EndingDeps, type LocalFinish } from '../outcomes/local-finish.ts'
import {
  type AppendConvo,
  type ConversationRecordDeps,
  createConversationRecord,
} from '../task/conversation/conversation-record.ts'
import { LearnedMemories } from '../task/conversation/learned-memories.ts'
import type { LearningMemory, TurnMemory } from '../task/conversation/memory-interfaces.ts'
import { TaskSessions } from '../task/conversation/task-sessions.ts'
import { CurrentTask } from '../task/current-task.ts'
import { GuideSession } from '../task/guide-session.ts'
import { IDLE, THINKING } from '../task/guide-state.ts'
import { IslandMirror } from '../task/island/mirror.ts'
import { NO_ANSWER, NO_TASK } from '../task/island/patches.ts'
import type { ControllerBridge, ScreenTimeline, SpeechOutput } from '../task/neighbours.ts'
import { OwnWords } from '../task/own-words.ts'
import { HeldQuestions } from '../task/questions/held-questions.ts'
import { createChoiceReader, type ReadChoice } from '../task/questions/reply-reader.ts'
import { TaskVoice } from '../task/speech/task-voice.ts'
import { TaskTelemetry } from '../task/task-telemetry.ts'
import { AskClaims } from './ask-claims.ts'
import type { StartOptions } from './loop/loop-ask.ts'
import { LoopAsks } from './loop/loop-asks.ts'
import { LoopEnding } from './loop/loop-ending.ts'
import { loopHostPlaces, type PlaceSources } from './loop/places.ts'
import { createSteering } from './steering.ts'

const START_FAILED_LINE = 'Something went wrong running that. Try again.'
const EXPLAIN_READING =
  'Explain this in depth. Where it is about something on the screen, draw on the screen as you explain.'

export interface GuideControllerDeps
  extends Pick<ConversationRecordDeps, 'recent' | 'storage' | 'userId'>,
    Pick<PlaceSources, 'peekUserSavedUrls'> {
  jarn: ControllerBridge & CoachBridge & DrawingBridge
  jarnIsland: Pick<Window['jarnIsland'], 'nudgeFocus'>
  speech: SpeechOutput
  timeline: ScreenTimeline
  sessionStore: SessionStore
  memory: TurnMemory & LearningMemory
}

/**
 * Runs every ask as a task: starts it, hands it to an area of the page or to the agent loop, and stops it. Each concern
 * is a part with its own state. Other areas use those parts, and plug in through `askClaims` and the `on…` methods.
 */
export class GuideController implements EndingDeps {
  /**
   * Field initializers run in order and before the constructor body, so `task` has to stand above
   * `offers`, which takes it.
   */
  readonly task = new CurrentTask()
  readonly askClaims = new AskClaims()
  readonly offers = new TaskOffers(this.task)
  readonly ownWords = new OwnWords()
  readonly island: IslandMirror
  readonly speaker: TaskVoice
  readonly readChoice: ReadChoice
  readonly questions: HeldQuestions
  readonly session: GuideSession
  readonly sessions: TaskSessions
  readonly learned: LearnedMemories
  readonly telemetry: TaskTelemetry
  readonly local: LocalFinish
  readonly coach: Coach
  readonly explanations: Explanations
  readonly steering: ReturnType<typeof createSteering>
  readonly appendConvo: AppendConvo
  /**
   * Stays null until another area sets it. It is read anew for each lesson, so it may be set long
   * after construction.
   */
  advisor: AdvisorNotes | null = null
  /** Carries out an order about workspaces that a plan handed back. */
  carryOutWorkspace: ((order: WorkspaceOrder) => boolean) | null = null

  readonly #deps: GuideControllerDeps
  readonly #ending: LoopEnding
  readonly #loopAsks: LoopAsks
  readonly #teardownListeners = createListeners<[reason: 'stop' | 'dismiss']>('task teardown')
  readonly #accountListeners = createListeners<[cause: 'account' | 'deletion']>('account reset')

  /** Calls back when a stop or a dismissal takes the task down. Returns an unsubscribe function. */
  readonly onTeardown = this.#teardownListeners.add
  /** Calls back when the account has changed or the user has had the history deleted. Returns an unsubscribe function. */
  readonly onAccountReset = this.#accountListeners.add

  /**
   * The order of construction follows the dependencies: the coach needs `local`, the loop ending
   * needs the coach, and the loop asks need the ending. The parts get closures over `this` for
   * `start` and `stop`, so they can call back without holding the controller.
   */
  constructor(deps: GuideControllerDeps) {
    const { jarn, speech, timeline, sessionStore, memory, recent, storage, userId } = deps
    const { task, offers, ownWords } = this
    this.readChoice = createChoiceReader(jarn.route)
    // Drops the promise, which is fine because `start` catches its own errors and does not reject.
    const start = (ask: string, options: StartOptions) => void this.start(ask, options)
    const island = new IslandMirror(task, jarn)
    const speaker = new TaskVoice(task, speech)
    const explanations = new Explanations(liveBeatDeps({ jarn, speaker, speech }))
    const questions = new HeldQuestions({
      readChoice: this.readChoice,
      task,
      island,
      speaker,
      // `session` is declared only below, since it needs `questions` itself. These callbacks may
      // therefore run only once the constructor has got past that declaration; an earlier call
      // would throw.
      onPresent: () => {
        session.clearFinishTimer()
        offers.dropNextStep()
      },
      onExpired: () => session.endGuideSession(),
    })
    const session: GuideSession = new GuideSession({ task, island, questions, jarn, speech, explanations })
    const sessions = new TaskSessions(task, sessionStore, memory)
    const learned = new LearnedMemories(memory, sessionStore)
    const telemetry = new TaskTelemetry({
      task,
      island,
      jarn,
      timeline,
      onDone: (summary) => sessions.retitle(summary),
    })
    const appendConvo = createConversationRecord({ task, sessions, recent, storage, userId })
    const endingDeps = { task, island, speaker, questions, session, offers, appendConvo }

    this.#deps = deps
    this.island = island
    this.speaker = speaker
    this.questions = questions
    this.session = session
    this.sessions = sessions
    this.learned = learned
    this.telemetry = telemetry
    this.appendConvo = appendConvo
    this.local = createLocalFinish(endingDeps)
    const coach = new Coach({
      jarn,
      task,
      island,
      speaker,
      questions,
      speech,
      telemetry,
      explanations,
      local: this.local,
      presentLesson: (view) => this.presentRecipeTeach(view),
      start,
      releaseKeyboard: () => deps.jarnIsland.nudgeFocus(false),
      // A stop from the coach also ends the guide over the bridge, without waiting for it. The
      // stop handed to the steering below does not.
      stop: () => {
        this.stop()
        withoutWaiting(() => jarn.endGuide())
      },
    })
    this.coach = coach
    this.explanations = explanations
    this.steering = createSteering({
      task,
      ownWords,
      island,
      speaker,
      coach,
      loop: jarn.loop,
      readChoice: this.readChoice,
      recent,
      start,
      stop: () => this.stop(),
    })
    this.#ending = new LoopEnding({
      ...endingDeps,
      telemetry,
      coach,
      explanations,
      start,
      ownWords,
      // Looked up at the time of the order, so an area may fill it in later. While nothing is set,
      // the order counts as not carried out.
      carryOutWorkspace: (order) => this.carryOutWorkspace?.(order) ?? false,
      local: this.local,
      presentLesson: (view, more) => this.presentRecipeTeach(view, more),
      noteFor: (lesson) => this.advisor?.noteFor(lesson) ?? null,
    })
    this.#loopAsks = new LoopAsks({
      task,
      ownWords,
      island,
      speaker,
      questions,
      telemetry,
      sessions,
      learned,
      start,
      loop: jarn.loop,
      explanations,
      ending: this.#ending,
      // Gathered again on each call, so that addresses and memories saved since construction are
      // included.
      places: () =>
        loopHostPlaces({ peekUserSavedUrls: deps.peekUserSavedUrls, readMemory: memory.readMemory }),
      style: () => memory.style.currentStyle().prefs.map(styleSentence),
      openTask: (...task) => this.#openTask(...task),
    })
  }

  /** Runs a new ask in place of whatever runs now. Resolves when it has ended, and never rejects. */
  async start(ask: string, options: StartOptions): Promise<void> {
    // Not every caller comes through the intake, and a task's ask is logged and stored.
    if (refuseSecretAsk(ask, options.source, this.#deps.jarn)) {
      // The caller learns of the refusal before any task is opened, so a running task is left
      // untouched.
      options.decided?.('refused')
      return
    }
    // The number this task will have once #openTask begins it. With `runId` at 4, `run` is 5; a
    // stop then makes it 6, and whatever still awaits under 5 finds itself outdated.
    const run = this.task.runId + 1
    // Read now, because opening the new task replaces the ids of the running one.
    const runningId = this.task.loopAskId ?? this.task.taskAskId
    try {
      this.#loopAsks.yieldTo(options)
      // An ask that follows a loop ask, or comes while a confirm is pending, carries on that
      // exchange: it keeps the list of replaced asks and is not offered to the page's areas. These
      // values describe the outgoing task, so they are worked out before #openTask and written
      // back after it.
      const continuesLoopAsk = Boolean(options.follows || options.pendingConfirm)
      const replaced = continuesLoopAsk ? this.task.replaced : this.#replacedBy(ask)
      const hasOwnRecord = continuesLoopAsk ? !options.follows : this.#pauseForReplacement(ask)
      // A running task that was not closed with a record of its own lives on in the new one, so
      // its id joins the list: earlier ids [a] with b running give [a, b]. Otherwise the list
      // starts empty.
      const earlier = this.task.active && !hasOwnRecord ? [...this.task.earlierAskIds, runningId] : []
      this.#openTask(ask, options.source, options.shownAs ?? this.#shownInPlaceOf(ask), options.follows)
      this.task.replaced = replaced
      this.task.earlierAskIds = earlier
      // An ask that is shown as something else is kept out of the recent conversation, since its
      // real words may be a password.
      if (this.task.shownAs === undefined)
        this.#deps.recent.recordConversationTurn('user', this.task.userAsk, options.source, {
          askId: this.task.taskAskId,
        })
      for (const answer of continuesLoopAsk ? [] : this.askClaims.answersAsTask()) {
        // An answer may take long enough for a stop or a newer ask to come in. Then the loop ends
        // as well, so that no further area acts for an outdated task.
        if ((await answer(run)) || this.task.stale(run)) {
          // Only an answer to the current task is noted, since the note reads the task's present
          // state, which by now may belong to another ask.
          if (!this.task.stale(run)) this.#notePageAnswer()
          options.decided?.('done')
          return
        }
      }
      noteTaker('the planner')
      // Told before the loop runs, so a caller that only wants to know who took the ask need not
      // wait for the outcome.
      options.decided?.('started')
      await this.#loopAsks.run(options)
    } catch (error) {
      console.error('[jarn] guide start failed', error)
      // A later run owns the view by now and must not be ended with this failure. An error from
      // before #openTask leaves `runId` below `run`, so it is still reported.
      if (this.task.runId > run) return
      this.local.finish(START_FAILED_LINE, '', false)
      this.telemetry.finalizeTask('start', 'error')
    } finally {
      // Runs after every way out of the `try`, early returns included. Only the task that is still
      // current and has come to rest may bring up the tour or resume an explanation that it
      // interrupted.
      const { active, finished } = this.task.getState()
      if (!this.task.stale(run) && !active) {
        this.coach.offerTour()
        void this.explanations.resumeAfterFollowUp(finished?.message ?? '')
      }
    }
  }

  /** Runs the ask as an explanation, which the planner may draw on the screen. It speaks for itself. */
  startExplain(ask: string, options: StartOptions): Promise<void> {
    return this.start(ask, { ...options, loopReading: EXPLAIN_READING })
  }

  /** Takes the user's reply to the question on show. A reply that nothing waits for is dropped. */
  answer(reply: string, source = 'typed'): void {
    // A reply goes on to the coach as "next" only when no question is up. If one is up and did not
    // take the reply, the coach must not move on because of it.
    if (!this.questions.answer(reply, source) && !this.questions.isUp) this.coach.act('next')
  }

  presentRecipeTeach(view: TeachView, more?: IslandState): void {
    this.#deps.speech.setTaskNarration(false)
    presentRecipeTeach(this, view, more)
  }

  /** Stops the task. Nothing more of it is shown or spoken. */
  stop(cause: StopCause = 'user_stop'): void {
    const { task } = this
    // Comes before the check for a receipt, so a repeated stop still reaches the loop asks but
    // does not tear down the view a second time.
    this.#loopAsks.stopAsks(cause)
    if (task.stoppedReceipt) return
    // Has to be read before #teardown, which resets both the task and its state.
    const wasRunning = task.active || task.getState().active
    if (wasRunning) {
      this.telemetry.noteStopped()
      if (task.active) this.appendConvo('stopped before finishing', false)
      this.sessions.noteStopped()
      this.#deps.speech.retireVoiceGoalOnStop()
      this.#clearHighlight()
    }
    this.#teardown('stop', { listening: false, ...(wasRunning && { realtime: null }) })
    // Set last, once the teardown is through. It marks the task as stopped for the next call.
    if (wasRunning) task.stoppedReceipt = { goal: task.userAsk }
  }

  /** Stops the task, and resolves to what it had done until then. */
  stopForOutcome(): Promise<LoopOutcome | undefined> {
    // Requested before `stop`, which ends the loop asks without handing back their outcome.
    const outcome = this.#loopAsks.stopForOutcome()
    this.stop()
    return outcome
  }

  /** Drops the task and its view without recording anything. */
  dismiss(): void {
    this.#loopAsks.stopAsks('user_stop')
    // Without this, a receipt left by an earlier stop would make the next `stop` return early.
    this.task.stoppedReceipt = null
    if (this.task.active) this.#deps.speech.retireVoiceGoalOnStop()
    this.#clearHighlight()
    this.#teardown('dismiss')
  }

  resetAccountConversation(): void {
    // Makes the task inactive first, so that forgetConversation also empties its ask and history
    // instead of sparing them as those of a running task.
    this.dismiss()
    this.forgetConversation('account')
  }

  /** Forgets all that was asked and answered. A running task goes on. */
  forgetConversation(cause: 'account' | 'deletion' = 'deletion'): void {
    if (!this.task.active) {
      this.dismiss()
      Object.assign(this.task, { ask: '', userAsk: '', history: [] })
    }
    // A later "yes" or a picked choice must not refer back to an ask that has been forgotten.
    this.#ending.choiceOffer = null
    this.offers.nextStepDeclined = false
    this.sessions.resetForAccount()
    this.learned.resetForAccount()
    this.forgetPageAnswers()
    this.#deps.recent.clearRecentConversation()
    this.island.islandUpdate({ taskReceipt: null })
    // Told last, so the listeners find the controller's own records already cleared.
    this.#accountListeners.emit(cause)
  }

  dispose(): void {
    // Goes first because it still calls on the loop asks, which are disposed of after it.
    this.dismiss()
    this.#loopAsks.dispose()
  }

  /** Later asks no longer tell the loop what the page answered. */
  forgetPageAnswers(): void {
    this.#loopAsks.forgetPageAnswers()
  }

  #notePageAnswer(): void {
    const { taskAskId: askId, userAsk } = this.task
    const { finished } = this.task.getState()
    // The ask is masked before it is kept, because later loop asks are told of it.
    const said = maskToldSecretsForUser(userAsk)
    if (!finished) return
    const { message: answer, listed } = finished
    this.#loopAsks.notePageAnswer({ askId, said, answer, listed, at: Date.now() })
  }

  #replacedBy(ask: string): string[] {
    // An explanation goes on after the new ask.
    if (this.explanations.explanationActive()) return []
    // Repeating an unfinished ask does not count as replacing it, whatever the case: with "Open
    // Notes" and "Find tea" unfinished, "open notes" replaces only "Find tea".
    return this.task.unfinished().filter((each) => each.toLowerCase() !== ask.toLowerCase())
  }

  /** Records the running ask as paused, unless the new one continues it. Returns whether it did. */
  #pauseForReplacement(ask: string): boolean {
    if (this.sessions.ridesRunningTask(ask) || !this.task.active) return false
    // Recorded before the session is left, so that the pause is noted while the paused ask's
    // session is still the current one.
    this.appendConvo('paused for a new task', false)
    this.sessions.leaveSession()
    trackTyped('task_replaced', { source: 'user-ask' })
    return true
  }

  /** A word that is typed as an ask while Jarn asks for a password may be that password. */
  #shownInPlaceOf(ask: string): string | undefined {
    // Spaces around the word do not matter, but one inside does: "open Notes" is shown as typed
    // even while a secret is asked for.
    const isWord = !/\s/.test(ask.trim())
    return isWord && this.questions.asksForSecret ? this.task.userAsk : undefined
  }

  #openTask(ask: string, source: string, shownAs?: string, follows?: string): number {
    // Everything down to `begin` clears away the outgoing task: its question, timer and offered
    // next step must not act on the new one. What comes after belongs to the new task, and the
    // island shows it once its session is settled.
    if (this.task.active) noteAbortCause('user_new_ask')
    this.coach.yieldTo(ask)
    this.explanations.pauseForFollowUp()
    this.questions.drop()
    this.session.clearFinishTimer()
    this.offers.dropNextStep()
    const run = this.task.begin(ask, source, shownAs)
    this.task.setState(THINKING)
    this.telemetry.beginTask()
    this.sessions.ensureTaskSession({ chipTap: source === 'chip', follows: Boolean(follows) })
    this.island.showNewTask()
    return run
  }

  /** The box of an ask that has ended is its result, and stays when the island is closed. */
  #clearHighlight(): void {
    withoutWaiting(() => this.#deps.jarn.overlayHighlight([]))
  }

  #teardown(reason: 'stop' | 'dismiss', patch: IslandState = {}): void {
    const { task } = this
    const { speech } = this.#deps
    noteAbortCause('user_stop')
    this.telemetry.endTimelineTask()
    // Outdates every run that still awaits something, including an answer in `start`, though no
    // new task begins. This comes before the listeners are called, so they already see the task as
    // over.
    task.runId += 1
    task.active = false
    this.questions.drop()
    this.session.clearFinishTimer()
    this.offers.dropNextStep()
    this.coach.clearWaiters()
    this.explanations.stopExplanation(reason)
    this.#teardownListeners.emit(reason)
    speech.setTaskNarration(false)
    speech.stopVoice()
    task.setState(IDLE)
    // `patch` is spread last, so the caller's values win over the empty defaults.
    this.island.islandUpdate({ ...NO_TASK, ...NO_ANSWER, ...patch })
  }
}
