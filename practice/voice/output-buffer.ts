/*
 * Queues the sound of responses and hands it out in frames of equal length. The caller sets the
 * pace, since sound advances only when `nextFrame` is called, and the started and stopped events
 * follow from that.
 */
import { type Emit, RATE } from './protocol.ts'

export const FRAME_MS = 20
/**
 * At 24000 samples a second, 20 ms are 480 samples.
 */
export const FRAME_SAMPLES = (RATE * FRAME_MS) / 1000

export type OutputBuffer = ReturnType<typeof createOutputBuffer>

/** The voice's sound that has not been sent yet. Responses play one after another. */
export function createOutputBuffer(emit: Emit) {
  let queue: { responseId: string; samples: Int16Array; sent: number }[] = []

  return {
    play: (responseId: string, samples: Int16Array) => void queue.push({ responseId, samples, sent: 0 }),

    isPlaying: () => (queue[0]?.sent ?? 0) > 0,

    /** Returns the next frame, which is silent when nothing plays. */
    nextFrame(): Int16Array {
      const frame = new Int16Array(FRAME_SAMPLES)
      const [current] = queue
      if (!current) return frame
      if (current.sent === 0) emit('output_audio_buffer.started', { response_id: current.responseId })
      // A last piece shorter than a frame leaves zeros behind it: 1000 samples make three frames,
      // the third with 40 samples and 440 zeros.
      frame.set(current.samples.subarray(current.sent, current.sent + FRAME_SAMPLES))
      current.sent += FRAME_SAMPLES
      if (current.sent >= current.samples.length) {
        queue.shift()
        emit('output_audio_buffer.stopped', { response_id: current.responseId })
      }
      return frame
    },

    clear(): void {
      const [current] = queue
      queue = []
      // Names only the response at the head, though those waiting behind it are dropped too.
      if (current) emit('output_audio_buffer.cleared', { response_id: current.responseId })
    },
  }
}
