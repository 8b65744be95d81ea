/*
 * Wires the parts of the live line to each other and to the window, and hands each area a narrow
 * object of its own. Status changes of the slot, task changes and view changes each have a
 * follower that passes them on to the parts. Requests from outside go through `controls` or
 * straight to a part. All of them share the one `parts` object, and a single `release` undoes the
 * subscriptions and ends the line.
 */
import { releaseAll } from '../../../../shared/util/release-all.ts'
import type { LiveLine } from '../../intake/ask-intake.ts'
import type { LineForListening } from '../../listening/neighbours.ts'
import { matchWorkspaceAsk } from '../../workspaces/workspace-ask.ts'
import type { RealtimeSession, RealtimeStatus } from '../session.ts'
import { createLineControls, type LineControls } from './controls.ts'
import { createLineEvents } from './line-events.ts'
import type { LineHost } from './line-host.ts'
import { createHostParts, type HostDeps, type HostParts } from './parts.ts'

/** Keeps the speech module, the parked work and the view in step with the line's status. */
function followStatus({ controller, speech }: HostDeps, parts: HostParts) {
  const { slot, view, answering, replyWindow, holds, spoken, intercept, directChat, listeners } = parts

  function noteLive(session: RealtimeSession): void {
    speech.registerRealtimeSpeaker(spoken.speak)
    speech.registerSpeechProbe(session)
    // A task may have begun while the line was still connecting, when `followTasks` had no live
    // session to tell.
    session.setTaskActive(controller.task.getState().active)
    view.update({})
    directChat.flushPendingDirectAsk(session)
    spoken.flushPendingAnswerLine(session)
    listeners.live.emit()
  }

  function noteDown(status: RealtimeStatus): void {
    // Read once at the start, so that both checks below use the same value whatever the calls
    // between them change in the view.
    const { reconnecting } = view.shown
    speech.registerRealtimeSpeaker(null)
    speech.registerSpeechProbe(null)
    intercept.supersede()
    // The slot ignores callbacks of a line that it has ended, so the empty caption that would
    // report the silence may never arrive.
    if (view.shown.spokenLine) intercept.noteVoice(false)
    parts.dropParked('line-ended')
    answering.clearAnswering()
    if (!reconnecting) replyWindow.disarm()
    view.noteLineDown()
    directChat.fallBack()
    // `takeWordsLost` stands first so that it runs whatever the status is. The listeners are told
    // only after an error, not when the line was ended.
    if (holds.takeWordsLost() && status === 'error') listeners.wordsLost.emit()
    if (status === 'ended' && !reconnecting) view.close()
  }

  // The slot stores the new status, and clears the session of a line that is down, before it
  // emits. So `liveSession()` is already right here, and is set just when the status is "live".
  return slot.onStatus((status) => {
    const session = slot.liveSession()
    if (session) noteLive(session)
    else if (status === 'connecting') view.update({})
    else noteDown(status)
  })
}

function followTasks({ controller: { task } }: HostDeps, parts: HostParts) {
  const { slot, view, replyWindow, spoken, intercept, directChat } = parts
  let wasActive = false

  return releaseAll(
    task.onBegin(() => {
      const session = slot.liveSession()
      intercept.endChat()
      directChat.cancel()
      spoken.noteTaskBegan()
      // A spoken ask has cut the voice already.
      if (task.source !== 'voice' && session?.speaking) session.interrupt({ hard: true, reason: 'a new ask' })
    }),
    task.onStateChange(() => {
      const { active } = task.getState()
      const session = slot.liveSession()
      // The state changes for many reasons. Only the step from active to inactive counts as an
      // end, so later changes of an idle task do not report it again.
      const hasEnded = wasActive && !active
      wasActive = active
      if (session && session.taskActive !== active) session.setTaskActive(active)
      if (!hasEnded) return
      replyWindow.noteTaskEnded()
      view.update({})
    }),
  )
}

function followListening({ listening }: HostDeps, { view }: HostParts) {
  // Joins both flags into one string, such as "true,false", to compare them in one go. A view
  // change that leaves both as they were does not reach the media hold.
  const state = () => [view.isListening(), view.inConversation()].join()
  let before = state()
  return view.onChange(() => {
    const now = state()
    if (now === before) return
    before = now
    listening.syncMediaHold()
  })
}

const isAnswering = ({ speech }: HostDeps, { view }: HostParts) =>
  view.shown.answering || speech.voiceSpeaking()

function lineForIntake(deps: HostDeps, parts: HostParts, controls: LineControls): LiveLine {
  const { speech, workspaceQuestionPending } = deps
  const { slot, connection, spoken, directChat } = parts
  return {
    isAnswering: () => isAnswering(deps, parts),
    // The direct chat is tried only if the hands-free line did not take the ask.
    tryDirectRealtimeChat: (ask, source) =>
      controls.tryHandsFreeAsk(ask, source) || directChat.tryDirectRealtimeChat(ask, source),

    silence() {
      spoken.silenceTask()
      parts.dropParked('stop')
      speech.stopVoice()
    },

    silenceForWorkspaceAsk(ask) {
      // On false nothing has been cut or dropped. A pending question is enough for true, even when
      // the ask itself does not match.
      if (!matchWorkspaceAsk(ask) && !workspaceQuestionPending()) return false
      console.log('[jarn-workspaces] workspace ask → live voice cut, greeting dropped (the picker is silent)')
      parts.dropParked('workspace-ask')
      slot.liveSession()?.interrupt({ hard: true, reason: 'workspace ask (the picker is silent)' })
      return true
    },

    noteTypedAsk() {
      if (speech.isMuted() || slot.liveSession()) return
      // Armed before the attach, so that the opening is ready when the line comes up.
      spoken.armTypedOpening()
      connection.attachAmbient()
    },
  }
}

export type HostedLine = ReturnType<typeof hostLiveLine>

/** Hosts the window's one live voice line, and returns what each of the window's areas may ask of it. */
export function hostLiveLine(deps: HostDeps) {
  const { jarn, speech } = deps
  // `parts` and `controls` need each other. The arrow function reads both only when a line is
  // opened, so it must not be called before the next statement has run; until then, reading
  // `controls` throws.
  const parts: HostParts = createHostParts(deps, () => createLineEvents(deps, parts, controls))
  const controls = createLineControls(deps, parts)
  const { slot, view, connection, answering, replyWindow, holds, spoken, intercept, directChat, listeners } =
    parts

  const host: LineHost = {
    liveSession: slot.liveSession,
    attachAmbient: connection.attachAmbient,
    spokenLine: () => view.shown.spokenLine,
    userPartial: () => view.shown.userPartial,
    isAnswering: () => isAnswering(deps, parts),
    clearAnswering: answering.clearAnswering,
    // The window counts as open while it is still arming, before the view shows it.
    replyWindowOpen: () => view.shown.replyWindow || replyWindow.isArming(),
    onLive: listeners.live.add,
    onSilence: listeners.silence.add,
    onUserTurn: listeners.userTurn.add,
    onTap: listeners.tap.add,
    onHeldLine: listeners.heldLine.add,
  }

  const forListening: LineForListening = {
    micOpen: view.isListening,
    inConversation: view.inConversation,
    // A new hold replaces whatever was under way: a pending intercept, a direct ask, the reply
    // window and parked speech are all cleared before the capture starts.
    beginPttCapture(heldSince, readBuffered) {
      intercept.supersede()
      directChat.cancel()
      replyWindow.disarm()
      spoken.drop()
      return holds.beginPttCapture(heldSince, readBuffered)
    },
    lostPttCapture: holds.lostPttCapture,
    endPttCapture: () => slot.liveSession()?.endPttCapture(),
    cancelPttCapture: (reason) => slot.liveSession()?.cancelPttCapture(reason),
    yieldToMicCapture: controls.yieldToMicCapture,
    runTapGreeting: listeners.tap.emit,
    onWordsLost: listeners.wordsLost.add,
  }

  function endAndClose(): void {
    controls.endRealtimeConvo()
    // `followStatus` drops parked speech only when the status changes. This also covers a line
    // that was already down.
    parts.dropParked('line-ended')
    view.hide()
  }

  speech.setDeferredSpeaker(spoken.parkSpokenLineForAmbientSession)
  const release = releaseAll(
    endAndClose,
    followStatus(deps, parts),
    followTasks(deps, parts),
    followListening(deps, parts),
    parts.refusals.release,
    deps.controller.onAccountReset((cause) => {
      // Nothing is reset for this cause; the line and its conversation stay as they are.
      if (cause === 'deletion') return
      endAndClose()
      // A line that ended with a drain cause is no longer the slot's session but may still be
      // speaking, so it has to be stopped separately.
      slot.cutDrainingVoice()
      slot.resetForAccount()
      intercept.endChat()
    }),
    jarn.onNotchClose(() => controls.stopAssistantResponse('notch-stop')),
    jarn.onRealtimeEnd(() => controls.endRealtimeConvo()),
    jarn.onRealtimeReconnect(() => void connection.startRealtimeConvo({ sessionId: slot.sessionId })),
    jarn.onVoicePicked(controls.previewVoice),
    jarn.onRealtimePrewarm(controls.yieldToPanel),
    jarn.onRealtimeToggleMute(controls.toggleRealtimeMuteLocal),
    jarn.onPttDrawing(holds.setPttDrawing),
    () => speech.setDeferredSpeaker(null),
  )

  return {
    host,
    forListening,
    forIntake: lineForIntake(deps, parts, controls),
    pose: { getPose: view.getPose, onChange: view.onChange },
    endRealtimeConvo: controls.endRealtimeConvo,
    // False while a line is connecting or live, and during the pause after a failed connect: 15
    // seconds, or 5 minutes after a refusal, unless the failure asks for longer.
    mayConnect: (): boolean => !slot.session && !slot.paused,
    holdSpokenLine: listeners.heldLine.emit,
    release,

    /** An input passed the intake's screening, and is about to be routed. */
    noteInput(ask: string, source: string): void {
      deps.noteActivity()
      intercept.supersede()
      directChat.cancel()
      // A spoken ask is noted by the reply window, while a typed one closes it at once.
      if (source === 'voice') replyWindow.noteSpokenAsk(ask)
      else replyWindow.closeConversationWindowNow('a typed ask')
      // A dropped line's notice would cover the new ask's progress.
      if (!slot.handsFree && (source !== 'voice' || !slot.liveSession())) view.hide()
    },
  }
}
