/*
 * Turns what one line reports into changes to the window's view and to the parts that keep track
 * of turns. A finished turn enters through `onTurn` and splits by role, while captions, levels and
 * microphone state go to the view with little in between. Asks and tool calls also send a result
 * back to the line. The parts are shared with the rest of the host, but `hasHeardUser` and the
 * level throttle belong to one set of callbacks.
 */
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { islandLevel } from '../../listening/capture-line.ts'
import type { LineTurn } from '../session.ts'
import { createRealtimeTools } from '../tools/realtime-tools.ts'
import type { LineControls } from './controls.ts'
import type { LineEvents } from './line-slot.ts'
import type { HostDeps, HostParts } from './parts.ts'
import { throttleLevel } from './view/level.ts'

/** Returns the callbacks through which one line reaches the window. */
export function createLineEvents(deps: HostDeps, parts: HostParts, controls: LineControls): LineEvents {
  const { jarn, controller, speech } = deps
  const { view, connection, answering, replyWindow, holds, heard, intercept, directChat, listeners } = parts
  const showLevel = throttleLevel((rms) => view.send({ level: islandLevel(rms) }))
  const execRealtimeTool = createRealtimeTools({
    controller,
    replyToQuestion: heard.replyToQuestion,
    writeCard: deps.writeCard,
    stopAssistantResponse: controls.stopAssistantResponse,
    stopSnowIfIdle: deps.stopSnowIfIdle,
  })

  /** A line that has only answered typed asks stays open without the user's knowledge, as it heard nobody. */
  let hasHeardUser = false

  function onUserTurn(turn: LineTurn): void {
    holds.noteWords()
    // On true the turn is only added to the view: no listener hears of it, and `hasHeardUser`
    // stays as it was, so such a turn alone never makes `onLinger` send an end time.
    if (directChat.noteUserTurn()) {
      view.addTurn(turn)
      return
    }
    hasHeardUser = true
    directChat.cancel()
    deps.noteActivity()
    heard.noteSpokenTurn(turn.text)
    replyWindow.noteSpokenAsk(turn.text)
    // The voice answers a hands-free turn without offering it to the window first.
    if (parts.slot.handsFree) void intercept.learnHome(turn.text)
    if (!holds.carriesHold()) answering.beginAnswering()
    // Listeners come last, when the parts above have already taken the turn in.
    listeners.userTurn.emit(turn.text)
  }

  function onAssistantTurn(turn: LineTurn): void {
    holds.noteWords()
    view.addTurn(turn)
    directChat.noteVoice()
    directChat.noteReply(turn.text)
    answering.noteReplyDone()
  }

  return {
    onTurn(turn) {
      connection.noteTurn()
      if (turn.role === 'user') onUserTurn(turn)
      else onAssistantTurn(turn)
    },
    onUserPartial: heard.notePartial,
    onCaptureEnd: holds.noteCaptureEnd,
    onMicDevice: (micLive) => view.update({ micLive }),
    onMicIssue: (message) => view.showNotice(message),
    onTransportDropped: connection.noteVoiceDropped,
    onSpokenLineLost: (line) => speech.respeakLostLine(line),
    onReadAlong: (readAlong) => view.send({ readAlong }),
    onVoiceTalking: (voiceTalking) => view.send({ voiceTalking }),
    onLinger: (endsAt) => view.send({ lingerEndsAt: hasHeardUser ? endsAt : null }),

    onLevel(rms) {
      // The page shows a hold's level itself.
      if (!holds.carriesHold()) showLevel(rms)
    },

    onConversationWindow(endsAt) {
      if (endsAt) {
        view.show({ replyWindow: true })
        withoutWaiting(jarn.islandShow)
      } else view.update({ replyWindow: false })
    },

    onSpokenLine(spokenLine) {
      // Read before the update replaces the line. From '' to 'Hi' the intercept is told that the
      // voice began; from 'Hi' to '' it is told that the voice stopped, and the conversation
      // window is armed. From '' to '' neither happens.
      const wasSpeaking = view.shown.spokenLine !== ''
      view.update({ spokenLine })
      if (spokenLine) directChat.noteVoice()
      if (spokenLine || wasSpeaking) intercept.noteVoice(spokenLine !== '')
      if (wasSpeaking && !spokenLine) replyWindow.armConversationWindow()
    },

    async interceptUserAsk(ask) {
      const isTaken = await intercept.interceptUserAsk(ask)
      // A taken ask gets its answer elsewhere, so the line must no longer count as answering it.
      if (isTaken) answering.clearAnswering()
      return isTaken
    },

    onToolCall(call) {
      // A task that the voice starts writes its own card.
      directChat.cancel()
      answering.clearAnswering()
      return execRealtimeTool(call)
    },

    onOfferReply({ kind }) {
      const { offers } = controller
      // Written on each reply, so a kind other than 'declined' resets an earlier refusal to false.
      offers.nextStepDeclined = kind === 'declined'
      offers.noteBackgroundOfferReply(kind, undefined, 'voice')
      offers.dropNextStep()
    },
  }
}
