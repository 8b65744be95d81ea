/*
 * Keeps the played sounds and their start times in one shared list, and mixes them on request into
 * a single WAV in base64. Adding a sound drops those that started a minute or more before it.
 * Taking the mix empties the list, so a second take with nothing played in between returns null.
 */
import type { SpeakerSound } from '../../../src/platform/chromium/protocol.ts'
import { clamp } from '../../../src/shared/util/clamp.ts'
import { durationMs, resample, type Sound, toWav } from '../../speech/pcm.ts'

const RATE = 48_000
const KEPT_MS = 60_000

/** Records what Jarn's pages have played in the last minute. */
export function createSpeaker() {
  let blocks: { sound: Sound; at: number }[] = []

  return {
    played(sound: Sound, at: number): void {
      blocks = [...blocks.filter((block) => block.at > at - KEPT_MS), { sound, at }]
    },

    take(): SpeakerSound | null {
      const taken = blocks.splice(0)
      if (taken.length === 0) return null
      const startAt = Math.min(...taken.map(({ at }) => at))
      const endAt = Math.max(...taken.map(({ sound, at }) => at + durationMs(sound)))
      const indexOf = (at: number) => Math.round(((at - startAt) * RATE) / 1000)
      const samples = new Int16Array(indexOf(endAt) + 1)
      for (const { sound, at } of taken) {
        const mixed = samples.subarray(indexOf(at))
        // Overlapping sounds add up: 30000 + 10000 is held at 32767, where an Int16Array would
        // wrap to a negative sample.
        for (const [index, sample] of resample(sound, RATE).entries())
          mixed[index] = clamp(mixed[index]! + sample, -32768, 32767)
      }
      return { wav: toWav({ samples, rate: RATE }).toString('base64'), startAt, endAt }
    },
  }
}
