import { durationMs, joinSamples, rmsOf, type Sound } from '../speech/pcm.ts'
import { SPEECH_RMS } from '../speech/recogniser.ts'
import { type Emit, EventRefused, newId, RATE, type TurnDetection } from './protocol.ts'

const LEAST_COMMIT_MS = 100
const LEAST_SPEECH_MS = 60
const DEFAULT_PAUSE_MS = 700
/** A disabled track sends frames below this level. A real microphone's noise is above it. */
const MUTED_RMS = 0.0001
/** A minute of frames. */
const PARTS_KEPT = 3000

interface InputDeps {
  emit: Emit
  turnDetection(): TurnDetection
  onSpeechStarted(): void
  /** `detected` is true when the service, not the client, ended the turn. */
  onCommitted(itemId: string, sound: Sound, detected: boolean): void
}

/** Collects the microphone track and appended audio into turns. It detects a turn's end by a pause. */
export function createInputBuffer({ emit, turnDetection, onSpeechStarted, onCommitted }: InputDeps) {
  const newTurn = () => ({ itemId: newId('item'), parts: [] as Int16Array[], ms: 0, speechMs: 0, quietMs: 0 })
  let turn = newTurn()

  function commit(detected: boolean): void {
    const { itemId, parts, ms } = turn
    if (ms < LEAST_COMMIT_MS)
      throw new EventRefused('input_audio_buffer_commit_empty', `The buffer has only ${ms}ms of audio.`)
    turn = newTurn()
    emit('input_audio_buffer.committed', { item_id: itemId })
    onCommitted(itemId, { samples: joinSamples(parts), rate: RATE }, detected)
  }

  function detectTurn(isSpeech: boolean, ms: number, pauseMs: number): void {
    const hadStarted = turn.speechMs >= LEAST_SPEECH_MS
    turn.quietMs = isSpeech ? 0 : turn.quietMs + ms
    if (isSpeech) turn.speechMs += ms
    else if (!hadStarted) turn.speechMs = 0
    if (!hadStarted && turn.speechMs >= LEAST_SPEECH_MS) {
      emit('input_audio_buffer.speech_started', { item_id: turn.itemId, audio_start_ms: Math.round(turn.ms) })
      onSpeechStarted()
    } else if (hadStarted && turn.quietMs >= pauseMs) {
      emit('input_audio_buffer.speech_stopped', { item_id: turn.itemId, audio_end_ms: Math.round(turn.ms) })
      commit(true)
    }
  }

  return {
    hear(samples: Int16Array): void {
      const [rms, ms] = [rmsOf(samples), durationMs({ samples, rate: RATE })]
      turn.ms += ms
      // Muted frames between two appended chunks would split a word, which this recogniser cannot bridge.
      if (rms >= MUTED_RMS) turn.parts.push(samples)
      if (turn.parts.length > PARTS_KEPT) turn.parts.shift()
      const detection = turnDetection()
      if (detection) detectTurn(rms >= SPEECH_RMS, ms, detection.silence_duration_ms ?? DEFAULT_PAUSE_MS)
    },

    commit: () => commit(false),

    clear(): void {
      turn = newTurn()
      emit('input_audio_buffer.cleared')
    },
  }
}
