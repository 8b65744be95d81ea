/*
 * Turns the audio chunks of one socket into transcripts. Each valid message goes to `hear`, which
 * adds it to the current segment and decides whether `transcribe` should read that segment now.
 * Recognition runs through a promise chain, one job at a time, so transcripts leave in the order
 * in which they were asked for.
 */
import type { WebSocket } from 'ws'
import { z } from 'zod'
import { parseJson } from '../../src/shared/util/json.ts'
import { messageOf } from '../../src/shared/util/message-of.ts'
import { durationMs, joinSamples, rmsOf, type Sound, samplesOf } from './pcm.ts'
import { type Recogniser, SPEECH_RMS } from './recogniser.ts'

const PARTIAL_EVERY_MS = 500
const DEFAULT_PAUSE_S = 1.5

const AudioChunk = z.object({
  message_type: z.literal('input_audio_chunk'),
  audio_base_64: z.string(),
  sample_rate: z.number().min(8000).max(48_000),
  commit: z.boolean().optional(),
})

/** Streams transcripts: partial ones while somebody speaks, and a committed one on request or after a pause. */
export function serveCaptions(socket: WebSocket, query: URLSearchParams, { recognise }: Recogniser): void {
  const pauseMs = Number(query.get('vad_silence_threshold_secs') ?? DEFAULT_PAUSE_S) * 1000
  const commitsAtPauses = query.get('commit_strategy') === 'vad'
  const newSegment = () => ({ parts: [] as Int16Array[], hasSpeech: false, quietMs: 0, unreadSpeechMs: 0 })
  let segment = newSegment()
  let queue = Promise.resolve()
  let queued = 0

  const send = (message_type: string, fields: object) =>
    socket.send(JSON.stringify({ message_type, ...fields }))

  function transcribe(type: 'partial_transcript' | 'committed_transcript', rate: number) {
    // The parts are joined before the job is queued, because `hear` starts a new segment right
    // after a commit.
    const sound = { samples: joinSamples(segment.parts), rate }
    segment.unreadSpeechMs = 0
    queued += 1
    queue = queue.then(async () => {
      try {
        // The socket may have closed while earlier jobs ran, and then the recogniser is spared the
        // work.
        if (socket.readyState === socket.OPEN) send(type, { text: await recognise(sound) })
      } catch (error) {
        // An error must not leave the job: a rejected `queue` would skip all later jobs, and
        // `queued` would never return to 0.
        send('transcriber_error', { error: messageOf(error) })
      }
      queued -= 1
    })
  }

  function hear(sound: Sound, commit: boolean) {
    segment.parts.push(sound.samples)
    const isSpeech = rmsOf(sound.samples) >= SPEECH_RMS
    segment.hasSpeech ||= isSpeech
    segment.quietMs = isSpeech ? 0 : segment.quietMs + durationMs(sound)
    if (isSpeech) segment.unreadSpeechMs += durationMs(sound)
    // A pause commits only a segment with speech in it, so lasting silence sends nothing. A
    // requested commit goes through even then.
    if (commit || (commitsAtPauses && segment.hasSpeech && segment.quietMs >= pauseMs)) {
      transcribe('committed_transcript', sound.rate)
      segment = newSegment()
    } else if (queued === 0 && segment.unreadSpeechMs > (isSpeech ? PARTIAL_EVERY_MS : 0))
      transcribe('partial_transcript', sound.rate)
  }

  socket.on('message', (message) => {
    const { data, error } = AudioChunk.safeParse(parseJson(String(message)))
    if (!data) return send('input_error', { error: z.prettifyError(error) })
    const samples = samplesOf(Buffer.from(data.audio_base_64, 'base64'))
    hear({ samples, rate: data.sample_rate }, data.commit === true)
  })
  send('session_started', { session_id: crypto.randomUUID(), config: Object.fromEntries(query) })
}
