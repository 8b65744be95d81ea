/*
 * Builds the two receivers of a microphone capture. One shows the capture on the island and passes
 * its text to `Transcripts` as an ask or an answer; the other turns each step into a relay for the
 * requester of a dictation. `MicCapture` calls `started` and `partial` while it runs and then a
 * single closing method, so both leave nothing open whichever way a capture ends.
 */
import type { DictationRelay } from '../../../../shared/ipc/dictation.ts'
import { looksLikeSecret } from '../../../../shared/safety/secret-shape.ts'
import { interactionAbandon, interactionEnd } from '../../../shared/trace/interaction-clock.ts'
import { TranscriptionFailed } from '../../../shared/transcription/transcriber.ts'
import { NOTHING_HEARD_LINE } from '../../intake/ask-intake.ts'
import type { CaptureLine } from '../capture-line.ts'
import type { HeardWords } from '../neighbours.ts'
import type { Transcripts } from '../transcripts.ts'
import type { CaptureTaker } from './mic-capture.ts'

const MIC_UNAVAILABLE = 'Microphone unavailable'
const NOT_TRANSCRIBED = "Couldn't transcribe that. Try again."
const MIC_UNAVAILABLE_HIDE_MS = 2400
const VOICE_ERROR_HIDE_MS = 2600

const unavailableLine = (isWindows: boolean) =>
  `${MIC_UNAVAILABLE}. ${isWindows ? 'Check Settings > Privacy & security > Microphone.' : 'Check mic permissions in System Settings.'}`

export interface AskTakerDeps {
  line: CaptureLine
  transcripts: Transcripts
  vocabulary: Pick<HeardWords, 'noteHeardTranscript'>
  isWindows: boolean
}

/** Shows a capture on the island, and makes its text an ask or an answer. */
export function createAskTaker({ line, transcripts, vocabulary, isWindows }: AskTakerDeps): CaptureTaker {
  function abandon(reason: string): void {
    transcripts.drop()
    interactionAbandon(reason)
    line.clear()
  }

  return {
    started() {
      line.showListening()
      line.update({ thinking: false, speaking: false })
    },
    partial: (text) => transcripts.showPartial(text),
    final(text, end) {
      // Comes before the text is noted or shown. A refusal has already dropped the transcript and
      // cleared the line, so nothing is left to do here.
      if (transcripts.refuseSecret(text)) return
      if (text) vocabulary.noteHeardTranscript(text)
      // An empty text is still passed on with 'send', whereas with 'review' it is abandoned as no
      // speech.
      if (end === 'send') transcripts.send(text)
      else if (text) transcripts.review(text)
      else abandon('no-speech')
    },
    openFailed(isExplained) {
      transcripts.drop()
      interactionEnd('mic-failed')
      if (isExplained) line.clear()
      else line.showFailure(MIC_UNAVAILABLE, unavailableLine(isWindows), MIC_UNAVAILABLE_HIDE_MS)
    },
    stopFailed(error, end) {
      console.error('[jarn-voice] the capture could not be transcribed', error)
      // Clears the line, so it has to run before one of the messages below is shown.
      abandon('asr-failed')
      if (error instanceof TranscriptionFailed) line.showExplanation(error.message)
      else if (end === 'review') line.showNotice(NOT_TRANSCRIBED)
      else
        line.showFailure('Voice error. Try again', "Voice didn't go through. Try again.", VOICE_ERROR_HIDE_MS)
    },
    cancelled: () => abandon('cancelled'),
  }
}

interface DictationTakerDeps {
  send(relay: DictationRelay): void
  refuseSecret(text: string): boolean
  isWindows: boolean
}

/** Relays a capture to whoever asked for the dictation, which takes the text and decides whether it becomes an ask. */
export function createDictationTaker(
  captureId: string,
  { send, refuseSecret, isWindows }: DictationTakerDeps,
): CaptureTaker {
  const relay = (phase: DictationRelay['phase'], text = '') => send({ captureId, phase, text })
  return {
    started: () => relay('start'),
    // A partial that looks like a secret goes out with an empty text, and the capture continues.
    partial: (text) => relay('partial', looksLikeSecret(text) ? '' : text),
    // The requester gets one end in each case: 'final' with the text, or 'cancel'. An empty text
    // after 'send' brings the line that nothing was heard, and after 'review' no text.
    final(text, end) {
      // A user who left the field expects no answer.
      if (!text) relay('cancel', end === 'review' ? '' : NOTHING_HEARD_LINE)
      else if (refuseSecret(text)) relay('cancel')
      else relay('final', text)
    },
    openFailed: (isExplained) => relay('cancel', isExplained ? '' : unavailableLine(isWindows)),
    stopFailed: (error) =>
      relay('cancel', error instanceof TranscriptionFailed ? error.message : NOT_TRANSCRIBED),
    cancelled: () => relay('cancel'),
  }
}
