/*
 * Wires the ways of taking the user's voice into one object: a turn that is held by keys or begun
 * by a knock, and a capture that stays open until it is ended. Both sides work on the same
 * `state`, `line` and `transcripts`, so a new press cancels the open capture, and a new open
 * capture abandons the turn. Events from the main process, the intake, the controller and the live
 * line are subscribed once and steer `turn`, `controls`, `prebuffer` and `knock`. The caller must
 * call `dispose` to undo the subscriptions.
 */
import { releaseAll } from '../../../shared/util/release-all.ts'
import { prepareInput } from '../../shared/bridge/prepare-input.ts'
import { HoldLevel } from '../../shared/microphone/hold-level.ts'
import type { Microphone } from '../../shared/microphone/microphone.ts'
import { PttPrebuffer } from '../../shared/microphone/prebuffer/prebuffer.ts'
import type { GuideController } from '../controller/guide-controller.ts'
import { diagNote } from '../diagnostics/ask-diagnostics.ts'
import type { AskIntake } from '../intake/ask-intake.ts'
import { CaptureLine } from './capture-line.ts'
import { CaptureState } from './capture-state.ts'
import { createPttCaptions } from './hold/captions.ts'
import { PttTurn, STOP_REASON } from './hold/ptt-turn.ts'
import { resolvePttTargetApp } from './hold/target-app.ts'
import { createKnockTurn } from './knock/knock-turn.ts'
import { createMediaHold } from './media-hold.ts'
import { MicCapture } from './mic/mic-capture.ts'
import { createMicControls } from './mic/mic-controls.ts'
import type { HeardWords, LineForListening, SpeechToText } from './neighbours.ts'
import { Transcripts } from './transcripts.ts'

interface ListeningDeps {
  jarn: Window['jarn']
  controller: GuideController
  intake: AskIntake
  microphone: Pick<Microphone, 'openTap' | 'startLiveCaptions' | 'startStreamingMic'>
  transcriber: SpeechToText
  vocabulary: HeardWords
  liveLine: LineForListening
}

export type Listening = ReturnType<typeof mountListening>

/** Turns the user's voice into asks, answers and dictated text. */
export function mountListening(deps: ListeningDeps) {
  const { jarn, controller, intake, microphone, transcriber, vocabulary, liveLine } = deps
  const { task } = controller
  const state = new CaptureState()
  const level = new HoldLevel()
  const line = new CaptureLine({
    jarn,
    islandInUse: () => task.getState().active,
    keepIslandUp: () => controller.session.clearFinishTimer(),
  })
  // The question is read at each call, since `send` compares the one noted earlier with the one on
  // show at that moment.
  const transcripts = new Transcripts({ intake, line, heldQuestion: () => task.getState().question })
  const media = createMediaHold({
    jarn,
    voiceOpen: () => state.getPhase() !== 'idle' || liveLine.micOpen(),
    inConversation: liveLine.inConversation,
  })
  const prebuffer = new PttPrebuffer({
    openTap: microphone.openTap,
    onLevel: (rms) => level.notePttLevel(rms),
    diagNote,
  })
  const captions = createPttCaptions({
    start: microphone.startLiveCaptions,
    // The clearing after the linger must not wipe the words that were heard since.
    push: (text) => turn.isBusy && state.getPhase() !== 'idle' && transcripts.showPartial(text),
  })
  const shared = { state, line, transcripts, vocabulary, liveLine }
  // The `push` callback of `captions` reads this constant, so it must not run before this line
  // has: an earlier read would throw.
  const turn: PttTurn = new PttTurn({
    ...shared,
    prebuffer,
    level,
    captions,
    transcriber,
    resolveTargetApp: () => resolvePttTargetApp(jarn),
  })
  const mic = new MicCapture({
    state,
    startStreamingMic: microphone.startStreamingMic,
    onLevel: (rms) => line.showLevel(rms),
  })
  const controls = createMicControls({ ...shared, jarn, controller, mic, turn, warmVoicePath })
  const knock = createKnockTurn({
    press,
    turnOpen: () => turn.isOpen,
    release: () => turn.endPttTurn(),
    cancel: (reason) => turn.cancelPttTurn(reason),
  })

  function warmVoicePath(reason: string): void {
    transcriber.warmSttEdge(reason)
    vocabulary.primeVoiceVocabulary()
  }

  // Begins a turn for the keys and for a knock alike. The open capture has to be cancelled first:
  // its `cancel` sets the phase to idle and lets its taker clear up, which after `turn.press`
  // would hit the new turn.
  function press(): void {
    mic.cancel()
    turn.press()
    intake.keepIslandUp()
    prepareInput('ptt')
    warmVoicePath('ptt')
  }

  // Ends whatever runs without sending it, a text in the review field included.
  function stopListening(): void {
    turn.abandon(STOP_REASON)
    controls.cancelCapture()
  }

  // A text in review counts too, although its microphone has already been closed.
  const isCapturing = () => turn.isBusy || mic.stage !== 'idle' || transcripts.inReview

  const release = releaseAll(
    state.onChange(media.syncMediaHold),
    level.onHoldLevel(knock.level),
    level.onHoldLevel((rms) => turn.isOpen && line.showLevel(rms)),
    controller.onAccountReset(stopListening),
    // An ask of a later moment must not be followed by an earlier one.
    intake.onInput(() => turn.forgetSent()),
    intake.onInput(() => line.noteInput()),
    liveLine.onWordsLost(() => turn.recoverSent()),
    jarn.onPttKeyDown((at) => turn.noteKeyDown(at)),
    jarn.onPttDown(() => {
      // The keys take a knock's turn over, and their release ends it.
      knock.dispose()
      press()
    }),
    jarn.onPttUp(() => turn.endPttTurn()),
    jarn.onPttCancel(() => turn.cancelPttTurn('ptt-cancel')),
    jarn.onPttModWarm(() => void transcriber.warmSttEdge('modifier')),
    jarn.onPttMic(({ state, reason }) => prebuffer.noteHelperMic(state, reason)),
    jarn.onPttMicChunk((chunk) => prebuffer.ingestHelperMicChunk(chunk)),
    jarn.onKnockTalk((peakMg) => void knock.start(peakMg)),
    jarn.onVoiceEnd((text) => void controls.endCapture(text)),
    jarn.onDictationStart((captureId) => void controls.startDictation(captureId)),
    jarn.onDictationEnd((captureId, end) => void controls.endDictation(captureId, end)),
    jarn.onNotchClose(stopListening),
  )

  return {
    controls,
    state,
    level,
    turn,
    isCapturing,
    stopListening,
    syncMediaHold: media.syncMediaHold,
    // The subscriptions go first, so that the phase changes caused by stopping no longer reach
    // `syncMediaHold`. The media is let go last, when no capture is left to pause it.
    dispose(): void {
      release()
      knock.dispose()
      stopListening()
      captions.dispose()
      line.dispose()
      prebuffer.releasePttMic('window teardown')
      media.dispose()
    },
  }
}
