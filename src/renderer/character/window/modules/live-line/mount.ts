/*
 * Wires the live voice line to the page: connection, screen context, snow asks, conversation sync
 * and memory. The connection factory and the host need each other, so they are joined by callbacks
 * that run only once both exist. When a line goes live it gets a digest of the session, and turns
 * recorded later are passed on by the sync. One release function undoes the wiring.
 */
import { matchWinterSnowAsk, matchWinterSnowStopAsk } from '../../../../../shared/overlay/snow/asks.ts'
import { wrapUntrusted } from '../../../../../shared/safety/untrusted.ts'
import { releaseAll } from '../../../../../shared/util/release-all.ts'
import type { RecentConversation } from '../../../../shared/conversation/recent-conversation.ts'
import type { MicChooser } from '../../../../shared/microphone/choice/mic-chooser.ts'
import { LiveConversationSync } from '../../../live-line/asks/conversation-sync.ts'
import { createScreenPush } from '../../../live-line/context/screen-push.ts'
import { readServiceConnections } from '../../../live-line/context/service-connections.ts'
import { type HostedLine, hostLiveLine } from '../../../live-line/host/live-line.ts'
import type { HostDeps } from '../../../live-line/host/parts.ts'
import { GreetingCadence } from '../../../live-line/output/greeting-cadence.ts'
import { VoiceOutputPreparation } from '../../../live-line/output/preparation.ts'
import { RealtimeLines } from '../../../live-line/realtime-lines.ts'
import type { RecordStore } from '../../../live-line/state/record-store.ts'
import type { CharacterMemory } from '../memory/character-memory.ts'
import { sessionDigestForVoice } from './session-digest.ts'
import { mountSnowAsks } from './snow-asks.ts'

/** A hands-free conversation continues the latest one if that ended within this time. */
const CONTINUES_WITHIN_MS = 10 * 60_000

interface LiveLineDeps
  extends Pick<
    HostDeps,
    | 'controller'
    | 'speech'
    | 'intake'
    | 'personal'
    | 'learnHomeFromTurn'
    | 'concernsTasks'
    | 'answersEarlierQuestion'
    | 'workspaceQuestionPending'
    | 'writeCard'
  > {
  page: Window
  memory: CharacterMemory
  recent: RecentConversation
  records: RecordStore
  micChooser: MicChooser
  /**
   * The host's listening part, plus a sink for the microphone level that the connection reports
   * during push-to-talk.
   */
  listening: HostDeps['listening'] & { notePttLevel(rms: number): void }
  /** Replaces the connection to the voice service. */
  startLine?: HostDeps['startLine']
}

export type WindowLine = ReturnType<typeof mountLiveLine>

/** Gives the live voice line the page's services, and tells each new line what the page knows. */
export function mountLiveLine(deps: LiveLineDeps) {
  const { page, controller, speech, intake, memory, recent, records, listening } = deps
  const { jarn, localStorage: storage } = page
  const greetingCadence = new GreetingCadence()
  const outputPreparation = new VoiceOutputPreparation()
  const lines = new RealtimeLines({
    jarn,
    storage,
    records,
    recent,
    greetingCadence,
    outputPreparation,
    callsUrl: page.jarnSpeech.voiceCallsUrl,
    mediaDevices: page.navigator.mediaDevices,
    micChooser: deps.micChooser,
    notePttLevel: listening.notePttLevel,
    lastAskStartedAt: speech.lastAskStartedAt,
    taskNarrationEnabled: speech.taskNarrationEnabled,
    isMuted: speech.isMuted,
    // The panel has the switch, and another page's change of the storage is an event here.
    onMuteChange(listener) {
      // The browser fires storage events only in the other pages of the same origin, so a change
      // made by this page does not reach the listener.
      page.addEventListener('storage', listener)
      return () => page.removeEventListener('storage', listener)
    },
    offers: controller.offers.pending,
    // A walkthrough takes "okay" as its next step.
    questionOpen: () =>
      controller.questions.isUp ||
      deps.writeCard.shown() !== undefined ||
      controller.coach.narratingWalkthrough(),
    // The source is fixed here, as text from this line is always voice.
    refuseSecret: (text) => intake.refuseSecret(text, 'voice'),
    concernsTasks: deps.concernsTasks,
    // Uses the line that is declared further down. This works because the callback runs later;
    // calling it during setup would throw.
    handOffHeldLine(text) {
      line.holdSpokenLine(text)
      return true
    },
  })
  // Looked up at each use and never kept, so the screen push and the sync follow a replaced
  // session. It may give nothing when no session is live.
  const activeLine = () => line.host.liveSession()
  const screen = createScreenPush({
    jarn,
    activeLine,
    userName: memory.knownUserNameInfo,
    serviceConnections: () => readServiceConnections(page.jarnConnectors),
  })
  // Gets the lookup, not a session, because no line exists yet at this point.
  const sync = new LiveConversationSync(activeLine)
  const { overlaySnow, onSnow } = jarn
  const snow = mountSnowAsks({ controller, matchWinterSnowAsk, matchWinterSnowStopAsk, overlaySnow, onSnow })
  // The spread comes first so that the fields below win. In particular, a startLine left undefined
  // in the deps is replaced by the real connection.
  const line: HostedLine = hostLiveLine({
    ...deps,
    jarn,
    startLine:
      deps.startLine ?? ((options, callbacks) => lines.startRealtimeConversation(options, callbacks)),
    // The push is not awaited, so the host goes on without waiting for the screen to be read.
    pushScreenContext: (options) => void screen.pushRealtimeScreenContext(options),
    noteActivity: () => greetingCadence.activity(),
    noteChat: () => recent.noteChat(),
    tryHandleWinterSnow: snow.tryHandleWinterSnow,
    stopSnowIfIdle: snow.stopSnowIfIdle,
    // The window is 600,000 ms: a conversation that ended 9 minutes ago can be resumed, one that
    // ended 11 minutes ago starts afresh.
    latestConversation: () => records.latestResumableSessionId(CONTINUES_WITHIN_MS),
  })

  // Runs each time the host reports a live line, since a new session knows nothing of earlier
  // turns. An empty digest sends nothing.
  function pushSessionDigest(): void {
    const digest = sessionDigestForVoice(controller, {
      // The digest chooses the ask and the limits; this callback only adds the voice tag and asks
      // for silence when nothing is found.
      recallBlock: (ask, limit, cap) =>
        memory.memoryForAsk({ ask }, { limit, cap, tag: 'voice', whenEmpty: 'silent' }),
      priorConversationTurns: () => recent.priorConversationTurns(),
    })
    // A task's result may be the text of a web page.
    if (digest) activeLine()?.injectContext(`[session memory] ${wrapUntrusted('session memory', digest)}`)
  }

  const release = releaseAll(
    line.release,
    snow.release,
    // For asks that do not come through the live line.
    controller.askClaims.register('snow', { besideTask: snow.tryHandleWinterSnow }),
    line.host.onLive(pushSessionDigest),
    recent.onRecentTurnRecorded((turn) => {
      // A task's result is recorded before its state changes, and the line must know it for a result.
      if (!controller.task.active && !controller.questions.isUp) activeLine()?.setTaskActive(false)
      // Runs for each recorded turn, also while a task is active; only the state change above
      // depends on the task.
      sync.onTurn(turn)
    }),
    jarn.onRealtimePrewarm(() => line.mayConnect() && lines.warmRealtimeVoicePath()),
    jarn.onPttDown(() => line.mayConnect() && outputPreparation.prepare()),
    controller.onAccountReset((cause) => {
      // Only a change of account clears the stored conversations. The sync and the screen context
      // are reset for any cause, so nothing already sent is taken as known afterwards.
      if (cause === 'account') records.clear()
      sync.reset()
      screen.reset()
    }),
    () => lines.dispose(),
    () => outputPreparation.cancel(),
  )
  // The release key comes after the spread and replaces the host's own, which the combined one
  // already calls. Swapping the order would leave the other subscriptions open.
  return { ...line, greetingCadence, release }
}
