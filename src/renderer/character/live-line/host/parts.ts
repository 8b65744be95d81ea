import { createListeners } from '../../../../shared/util/listeners.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import type { Speech } from '../../speaking/speech.ts'
import { isClosing, isForLaterLine } from '../../spoken-turns/passing-words.ts'
import { IDLE } from '../../task/guide-state.ts'
import { NO_ANSWER, NO_TASK } from '../../task/island/patches.ts'
import type { RealtimeCallbacks, RealtimeOptions, RealtimeSession } from '../session.ts'
import { createConnection } from './connection.ts'
import { createDirectChat } from './direct-chat.ts'
import type { SilenceCause } from './line-host.ts'
import { type LineEvents, LineSlot } from './line-slot.ts'
import { createRefusalNotice } from './refusal-notice.ts'
import { SpokenLines } from './spoken-lines.ts'
import { createAnswering } from './turns/answering.ts'
import { createHeardTurns } from './turns/heard-turns.ts'
import { createHolds } from './turns/holds.ts'
import { createIntercept, type TurnSources } from './turns/intercept.ts'
import { createReplyWindow } from './turns/reply-window.ts'
import { LineView } from './view/line-view.ts'

/** What the host needs of the window. */
export interface HostDeps extends TurnSources {
  jarn: Window['jarn']
  controller: GuideController
  speech: Speech
  listening: {
    /** A hold or a microphone capture is open, or its words have not been sent yet. */
    isCapturing(): boolean
    stopListening(): void
    syncMediaHold(): void
  }
  startLine(options: RealtimeOptions, callbacks: RealtimeCallbacks): RealtimeSession
  pushScreenContext(options: { force: boolean }): void
  /** The next ask may be the name or the workspace that Jarn asked for. */
  workspaceQuestionPending(): boolean
  /** The card that asks whether to write to a connected service. */
  writeCard: {
    shown(): string | undefined
    /** Whether the words answer the card. */
    takeReply(words: string): boolean | Promise<boolean>
  }
  /** The user spoke or asked something, which holds back a greeting. */
  noteActivity(): void
  /** The voice answers the user by itself. */
  noteChat(): void
  stopSnowIfIdle(): void
  /** The id of the stored conversation that ended a short while ago, if any. */
  latestConversation(): string | undefined
}

export type HostParts = ReturnType<typeof createHostParts>

/** Builds the owners of the host's state. `events` returns the callbacks for each line that is opened. */
export function createHostParts(deps: HostDeps, events: () => LineEvents) {
  const { jarn, controller, speech, listening } = deps
  const { task, questions, session, offers } = controller
  const { isMuted } = speech
  const taskActive = () => task.getState().active
  const listeners = {
    live: createListeners<[]>('live line up'),
    silence: createListeners<[cause: SilenceCause]>('live line silence'),
    userTurn: createListeners<[text: string]>('live line turn'),
    tap: createListeners<[]>('talk keys tap'),
    wordsLost: createListeners<[]>('lost words of a hold'),
    heldLine: createListeners<[line: string]>('held line'),
  }

  const refusals = createRefusalNotice({ jarn, controller })
  const slot = new LineSlot({
    start: deps.startLine,
    realtimeEnd: jarn.realtimeEnd,
    // The view of a conversation shows the reason itself.
    onRefused: (reason) => view.ambient && refusals.note(reason),
  })
  const view = new LineView({ slot, jarn, taskActive })
  const connection = createConnection({ slot, view, events, taskActive, userBusy: listening.isCapturing })
  const { attachAmbient } = connection
  const answering = createAnswering({ slot, view, onTimeout: () => directChat.fallBack() })
  const replyWindow = createReplyWindow({ slot, busy: () => taskActive() || listening.isCapturing() })
  const holds = createHolds({
    slot,
    view,
    answering,
    questionIsUp: () => questions.isUp || deps.writeCard.shown() !== undefined,
  })
  const heard = createHeardTurns({
    slot,
    view,
    openQuestion: () => task.getState().question ?? deps.writeCard.shown(),
    isForLaterLine: (words) => isForLaterLine(words, questions),
    pushScreenContext: deps.pushScreenContext,
  })
  const spoken = new SpokenLines({
    slot,
    controller,
    isMuted,
    attachAmbient,
    holdSpokenLine: listeners.heldLine.emit,
    pageListens: () => listening.isCapturing() && !holds.carriesHold(),
  })
  const intercept = createIntercept({
    ...deps,
    slot,
    heard,
    clearIsland,
    pointingMarkPending: jarn.pointingMarkPending,
    silenceTask: () => spoken.silenceTask(),
    isMuted,
    noteSpokenChat: (ask) => directChat.noteSpokenChat(ask),
  })
  const directChat: ReturnType<typeof createDirectChat> = createDirectChat({
    slot,
    view,
    answering,
    controller,
    isMuted,
    isInChat: intercept.isInChat,
    attachAmbient,
    onTaken(ask) {
      dropParked('direct-chat')
      intercept.noteChat()
      clearIsland(ask)
    },
  })

  function clearIsland(ask: string): void {
    // After "thanks", "cancel it" still means what Jarn spoke of before.
    if (!isClosing(ask, false)) deps.noteChat()
    session.clearFinishTimer()
    offers.dropNextStep()
    task.setState(IDLE)
    view.send({ ...NO_TASK, ...NO_ANSWER, targetApp: null })
    withoutWaiting(jarn.islandShow)
  }

  function dropParked(cause: SilenceCause): void {
    spoken.drop()
    listeners.silence.emit(cause)
  }

  return {
    slot,
    refusals,
    view,
    connection,
    answering,
    replyWindow,
    holds,
    heard,
    spoken,
    intercept,
    directChat,
    listeners,
    clearIsland,
    dropParked,
  }
}
