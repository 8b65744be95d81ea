/*
 * Wires the input of one line together and exposes it as a single object. The microphone feeds its
 * stream to the analyser, whose level is read by the level loop and by the probe of each hold. The
 * capture turns a hold into a commit and arms the gate. A transcript that the gate claims goes on
 * to be settled as a turn, together with the cut line, the merger and the metrics. These parts are
 * created once and shared, so a line cut by a press can be forgotten or said again by the code
 * that settles the turn.
 */
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { Line } from '../line.ts'
import type { InputServices, LineInput } from '../parts/input.ts'
import { PressCutLine } from './capture/cut-line.ts'
import { PttCapture } from './capture/ptt-capture.ts'
import { settleTurn } from './capture/settle-turn.ts'
import { TranscriptGate } from './capture/transcript-gate.ts'
import { MicAnalyser } from './meter/analyser.ts'
import { InputProbe } from './meter/input-probe.ts'
import { LevelLoop } from './meter/level-loop.ts'
import { LineMicrophone } from './microphone/line-microphone.ts'
import { DuplexMetricsTracker } from './turn-taking/duplex-metrics.ts'
import { EarlyTurnMerger } from './turn-taking/early-turn-merger.ts'
import { AdaptiveEnergyVad } from './turn-taking/energy-vad.ts'

/**
 * Translates the microphone's needs into calls on the line and the services, so the microphone
 * itself does not hold the line. Its failures reach the owner as notices or the line's life as a
 * failure.
 */
function createMicrophone(line: Line, services: InputServices, analyser: MicAnalyser): LineMicrophone {
  const { mediaDevices, micChooser, storage, jarn } = services
  return new LineMicrophone({
    pttMode: line.pttMode,
    media: mediaDevices,
    storage,
    chooseMicDevice: () => micChooser.chooseMicDevice(),
    describeMicInputs: () => micChooser.describeMicInputs(),
    reportMicFailure: (errorName) => withoutWaiting(() => jarn.reportMicFailure(errorName)),
    reportMicKind: (kind) => withoutWaiting(() => jarn.setRealtimeMicKind(kind)),
    attachLevelSource: (stream) => analyser.attachLevelSource(stream),
    onMicIssue: (message) => line.owner.notify('onMicIssue', message),
    onMicDevice: (open) => line.owner.notify('onMicDevice', open),
    closeConversationWindow: (reason) => line.window.close(reason),
    fail: (message) => line.life.fail(message),
  })
}

/** Connects the microphone, the level meter, the capture of holds and the transcript gate of one line. */
export function createLineInput(line: Line, services: InputServices): LineInput {
  const { pttMode, owner, channel } = line
  const analyser = new MicAnalyser()
  const vad = new AdaptiveEnergyVad()
  const merger = new EarlyTurnMerger()
  const metrics = new DuplexMetricsTracker()
  const gate = new TranscriptGate(line)
  const cutLine = new PressCutLine(line)
  const microphone = createMicrophone(line, services, analyser)
  // A function rather than a value, because the partial words change during the turn and each
  // reader needs the current ones.
  const partialTranscript = () => line.turns.partial
  // Gives false until the microphone has made a choice.
  const bluetoothOutput = () => microphone.choice?.bluetoothOutput ?? false
  const probeDeps = { analyser, microphone, vad, partialTranscript, notePttLevel: services.notePttLevel }

  const levels = new LevelLoop({
    pttMode,
    analyser,
    vad,
    // The transcript of a finished turn may arrive when the voice already answers it.
    partialTranscript: () => (line.turns.speaking ? partialTranscript() : ''),
    bluetoothOutput,
    channelOpen: () => channel.isOpen,
    // The capture is declared further down and itself needs the level loop. This works because the
    // function reads it only when called; a call before the capture exists would throw.
    capturing: () => capture.isOpen,
    canBargeIn: () => !microphone.muted && line.output.playing,
    interrupt: (reason) => line.interrupt({ reason }),
    onLevel: (rms) => owner.notify('onLevel', rms),
  })
  const capture: PttCapture = new PttCapture(line, {
    pttMode,
    microphone,
    gate,
    cutLine,
    metrics,
    chooser: services.micChooser,
    onMicIssue: (message) => owner.notify('onMicIssue', message),
    // Each hold gets a new probe, while the analyser, microphone and voice detector behind it are
    // shared by all holds.
    startProbe: (probed) => new InputProbe(probeDeps, probed),
    wakeLevelLoop: () => levels.start(),
  })
  channel.on('output_audio_buffer.started', () => metrics.markFirstAudio())

  return {
    get capturing() {
      return capture.isOpen
    },
    get muted() {
      return microphone.muted
    },
    get deviceOpen() {
      return microphone.isOpen
    },
    get bluetoothOutput() {
      return bluetoothOutput()
    },
    get gateArmed() {
      return gate.isArmed
    },
    get audioContext() {
      return analyser.context
    },

    async open({ lazy }) {
      // A closed line must not open a device, so the answer is an empty result and not an error.
      if (line.life.closed) return { track: null, meterMs: 0 }
      // The device opens while the meter is built.
      const track = lazy && pttMode ? null : microphone.open()
      const startedAt = performance.now()
      // The analyser is built before the loop that reads it starts.
      analyser.setup()
      levels.start()
      // The meter's time is worked out before the track is awaited, so a slow device or permission
      // prompt does not count towards it. A track of null means that the opening was put off or
      // gave none.
      return { meterMs: performance.now() - startedAt, track: await track }
    },
    attachSender: (sender) => microphone.attach(sender),

    // A start time of 0 is treated like a missing one and becomes the present moment.
    beginPttCapture: (heldSince, prebuffer, lateHead, { held = true } = {}) =>
      capture.begin({ startedAt: heldSince || Date.now(), held, prebuffer, lateHead }),
    // Release asks for a commit, but the hold may still be refused as too short, silent or only
    // drawn.
    endPttCapture: () => capture.finish({ commit: true, reason: 'release' }),
    cancelPttCapture: (reason) => capture.finish({ commit: false, reason }),
    setPttDrawing: (on) => capture.setDrawing(on),
    setMuted: (muted) => microphone.setMuted(muted),

    releaseMic: () => microphone.release(),
    releaseMicSoon: () => microphone.releaseSoon(),
    windowOpened: (onLive = () => {}) => microphone.beginUse({ kind: 'window', onLive }),
    windowClosed: (options) => microphone.endUse('window', options),
    audioServiceGone: () => microphone.noteAudioServiceGone(),

    armTranscriptGate: (reason, alreadyCommitted) => gate.arm(reason, alreadyCommitted),
    settleTranscriptGate(text, itemId) {
      const reason = gate.claim(itemId)
      // Compared with undefined, so that an empty reason would still count as a claim. Without a
      // claim the transcript is left alone and the result is false.
      if (reason !== undefined) settleTurn(line, { cutLine, merger, metrics }, text, reason)
      return reason !== undefined
    },
    clearTranscriptGate: (reason) => gate.clear(reason),
    forgetPressCutLine: () => cutLine.forget(),

    noteInterrupt({ audible, itemId, audioEndMs }) {
      const now = Date.now()
      // With no recorded onset, the interrupt counts as starting now, so both times passed to the
      // metrics are equal.
      const onsetAt = levels.takeBargeInOnset() ?? now
      // A position of 0 ms is valid and is kept. Only a missing item or a missing position leaves
      // the cut unrecorded.
      const truncate = itemId && audioEndMs !== undefined ? { itemId, audioEndMs } : undefined
      if (audible) console.log(metrics.formatTurnLog(metrics.markBargeIn(onsetAt, now, truncate)))
    },
    holdUnspoken(text) {
      // Null empties what was held. Text is held for joining with the next turn.
      if (text === null) merger.clear()
      // A turn that has already started a task would start it again as part of the next one.
      else if (!line.slot.actionTaken) merger.holdUnspoken(text)
    },

    dispose() {
      // The gate goes first, so its timer cannot request a reply during teardown. The capture
      // stops its probe before the microphone goes, and the level loop stops before the analyser
      // it reads is closed.
      gate.clear('session teardown')
      capture.dispose()
      microphone.dispose()
      levels.stop()
      analyser.dispose()
    },
  }
}
