/*
 * Wires the unasked speech of the page together: it builds the background speech, the result check
 * reminder, the tap greeting and the terminal announcer, then connects them to events from the
 * bridge, the live line, the intake and the controller. Results and notifications flow into the
 * background speech, which a live line flushes and which a new turn or input clears. The
 * subscriptions are made before the first snapshot is fetched, so that no update falls between the
 * two. The returned dispose releases the subscriptions and the background speech together.
 */
import { releaseAll } from '../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { PageStorage } from '../../shared/memory/store/backing.ts'
import { asksForWords } from '../background/task-replies.ts'
import type { GuideController } from '../controller/guide-controller.ts'
import type { AskIntake } from '../intake/ask-intake.ts'
import type { GreetingCadence } from '../live-line/output/greeting-cadence.ts'
import type { Speech } from '../speaking/speech.ts'
import { BackgroundSpeech } from './background-speech.ts'
import type { DeliveryLine } from './free-line.ts'
import type { GreetingSources } from './greeting/context.ts'
import { TapGreeting } from './greeting/tap-greeting.ts'
import type { QueuedDeliveriesDeps } from './queue/queued-deliveries.ts'
import { ResultCheckReminder } from './quiet/result-check-reminder.ts'
import { taskRestHold } from './rest-hold.ts'
import { createTaskReport } from './tasks/task-report.ts'
import { createTerminalWatchAnnouncer } from './terminal/announcer.ts'

interface DeliveryDeps extends Pick<QueuedDeliveriesDeps, 'agentSessions'> {
  jarn: Window['jarn']
  storage: PageStorage
  controller: GuideController
  intake: AskIntake
  speech: Speech
  line: DeliveryLine
  cadence: GreetingCadence
  greetingSources: GreetingSources
  /** A service's write card is on show. */
  writeCardIsUp(): boolean
  isCapturing(): boolean
}

export type Delivery = ReturnType<typeof mountDelivery>

/** Everything that Jarn says without being asked: results, notifications, reminders and the greeting on a tap. */
export function mountDelivery(deps: DeliveryDeps) {
  const { jarn, storage, controller, intake, speech, line, cadence, isCapturing, agentSessions } = deps
  const { task, questions, coach, explanations } = controller
  // This object and resultChecks call each other, so each reaches the other through a closure. The
  // closures must not run while the constructors do, because resultChecks is still uninitialized
  // at this point.
  const background: BackgroundSpeech = new BackgroundSpeech({
    jarn,
    storage,
    line,
    speech,
    isCapturing,
    agentSessions,
    narratingWalkthrough: () => coach.narratingWalkthrough(),
    taskIsOpen: () => task.getState().active,
    // No yes answers "Which database?", so that may be asked at any time.
    mayAsk: ({ operationId, text }) =>
      questions.isOf(operationId) ||
      asksForWords({ question: text }) ||
      !(questions.isUp || deps.writeCardIsUp()),
    takeAfterword: () => resultChecks.take(),
  })
  const resultChecks = new ResultCheckReminder({
    jarn,
    speechContractOn: speech.speechContractOn,
    // A stopped receipt counts as busy even though the task itself is no longer active.
    isBusy: () => task.active || task.stoppedReceipt !== null || speech.isMuted() || speech.voiceSpeaking(),
    // Kept apart from isBusy: here the user's own activity counts, such as guide mode, an
    // explanation or a recording, while isBusy covers the task and the voice.
    isUserOccupied: () =>
      task.interactionMode === 'guide' ||
      speech.taskNarrationEnabled() ||
      explanations.explanationActive() ||
      isCapturing(),
    say: (text) => background.sayResultCheckLine(text),
  })
  const greeting = new TapGreeting({
    jarn,
    line,
    cadence,
    isCapturing,
    sources: deps.greetingSources,
    isMuted: speech.isMuted,
    questionIsUp: () => questions.isUp,
  })
  // The session asks for the hold through this hook. The queue size is passed as a function, so
  // that it is read when it is needed and not frozen at mount.
  controller.session.taskRest = {
    hold: () => taskRestHold({ line, isCapturing, queuedBeats: () => background.queued.size }),
    rested() {},
  }

  // The announcer shares the queue of the background speech, so whatever clears that queue also
  // reaches the terminal lines in it.
  const announceCommands = createTerminalWatchAnnouncer({
    queued: background.queued,
    resultChecks,
    ack: (id) => withoutWaiting(() => jarn.acknowledgeTerminalWatch(id)),
  })

  // Guards against an old snapshot. If a push arrives while getOperations is still pending, the
  // fetched result may be older than the push and would overwrite it, so it is dropped.
  let snapshotPushed = false
  const release = releaseAll(
    () => background.dispose(),
    resultChecks.attachStore(storage),
    jarn.onOperationsUpdate((snapshot) => {
      snapshotPushed = true
      background.sync(snapshot)
    }),
    jarn.onTerminalWatches(announceCommands),
    jarn.onNotifySpeak((text) => background.sayResultCheckLine(text)),
    intake.onInput((_ask, source) => {
      // Each new ask makes the waiting speech out of date, whether it was typed or spoken. Input
      // from a source other than voice also engages the terminal's away handling.
      background.clearBackgroundSpeech()
      if (source !== 'voice') void background.engageTerminalAway('typed')
    }),
    line.onUserTurn(() => background.clearBackgroundSpeech()),
    line.onHeldLine((text) => background.queued.parkSpoken({ kind: 'caption', text })),
    line.onLive(() => {
      // The greeting gets the first try at a line that has just turned live. The flush comes
      // second and must find its own free moment.
      greeting.flushPendingTapGreeting()
      withoutWaiting(() => background.flush())
    }),
    line.onSilence((cause) => {
      // A parked greeting is dropped on every silence. The waiting speech outlives a line that
      // merely ended, and is cleared for the other causes.
      greeting.drop()
      if (cause !== 'line-ended') background.clearBackgroundSpeech()
    }),
    line.onTap(() => {
      void background.engageTerminalAway('notch')
      void greeting.runTapGreeting()
    }),
    // A question that was answered on the island must not be asked aloud afterwards.
    onQuestionDown(controller, () => background.queued.dropReplies()),
    controller.onAccountReset(() => {
      // All three hold state that belongs to the account, so each is emptied before the next one
      // can hear it.
      greeting.drop()
      background.resetForAccount()
      resultChecks.clear()
    }),
  )

  withoutWaiting(() => background.queued.fileRestored())
  withoutWaiting(async () => {
    const snapshot = await jarn.getOperations()
    // The flag is read after the await, since a push may have come in the meantime.
    if (!snapshotPushed) background.sync(snapshot)
  })
  withoutWaiting(async () => announceCommands(await jarn.getTerminalWatches()))
  // This also makes the page the listener, so that later lines are pushed.
  withoutWaiting(async () => {
    for (const text of await jarn.takeNotifySpoken()) background.sayResultCheckLine(text)
  })
  const taskReport = createTaskReport({
    jarn,
    background,
    contract: speech.contract,
    session: controller.session,
    island: controller.island,
    // A question that is up counts as busy even when no task is active.
    isBusy: () => task.getState().active || questions.isUp,
  })
  return {
    background,
    resultChecks,
    reportTask: taskReport.reportTask,
    showTaskCard: taskReport.showCard,
    onOutcomeSpoken: background.onOutcomeSpoken,
    dispose: release,
  }
}

/**
 * Calls back on the change from a question to none. The first value is read at once, so a question
 * already up at mount counts too. For states A, B, none, the callback runs once, at the last step:
 * replacing A with B is no end, and later changes without a question do nothing. The returned
 * function ends the subscription.
 */
function onQuestionDown({ task }: GuideController, callback: () => void): () => void {
  let shown = task.getState().question
  return task.onStateChange(() => {
    const { question } = task.getState()
    if (shown && !question) callback()
    shown = question
  })
}
