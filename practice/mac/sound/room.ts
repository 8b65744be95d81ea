import { durationMs, resample, type Sound } from '../../speech/pcm.ts'

export const ROOM_RATE = 24_000
/** The peak of the room's noise, from 0 to 1. A working microphone never delivers exact zeros. */
export const NOISE_PEAK = 0.0005
const CHUNK_MS = 20
const SAMPLES_PER_MS = ROOM_RATE / 1000

/** Times are in milliseconds since 1970. */
export interface Utterance {
  samples: Int16Array
  startAt: number
  endAt: number
}

/** The sound in front of the practice Mac, which every microphone picks up. */
export function createRoom() {
  let utterances: Utterance[] = []

  function soundFrom(fromAt: number): Int16Array {
    const chunk = new Int16Array(CHUNK_MS * SAMPLES_PER_MS).map(
      () => (Math.random() * 2 - 1) * NOISE_PEAK * 32768,
    )
    for (const { samples, startAt } of utterances) {
      const offset = (fromAt - startAt) * SAMPLES_PER_MS
      for (let at = 0; at < chunk.length; at++) chunk[at] = samples[offset + at] || chunk[at]!
    }
    return chunk
  }

  return {
    /** Starts a sound now, or when the one before it has ended. */
    play(sound: Sound): Utterance {
      const startAt = Math.max(Date.now(), utterances.at(-1)?.endAt ?? 0)
      const endAt = startAt + Math.ceil(durationMs(sound))
      const utterance = { samples: resample(sound, ROOM_RATE), startAt, endAt }
      // A listener whose timer is late still needs the one that has just ended.
      utterances = [
        ...utterances.filter((each, at) => each.endAt > Date.now() || !utterances[at + 1]),
        utterance,
      ]
      return utterance
    },

    playing: () => utterances.filter(({ endAt }) => endAt > Date.now()),

    /** Delivers the sound from now on, without gaps, in chunks of 20 ms. Returns the function that stops it. */
    listen(onChunk: (samples: Int16Array, endAt: number) => void): () => void {
      let readUntil = Date.now()
      const timer = setInterval(() => {
        for (; readUntil + CHUNK_MS <= Date.now(); readUntil += CHUNK_MS)
          onChunk(soundFrom(readUntil), readUntil + CHUNK_MS)
      }, CHUNK_MS / 2)
      return () => clearInterval(timer)
    },
  }
}
