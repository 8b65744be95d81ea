/*
 * Reads the mute flag and volume through the helper and reuses the answer for 1.5 seconds, or
 * until invalidateOutput drops it.
 */
import type { OutputState } from '../../../shared/ipc/audio.ts'
import { type RunAx, readVolume } from './run-ax.ts'

const OUTPUT_STATE_TTL_MS = 1500

/** Whether the user can hear the output at all. */
export function createOutputState(runAx: RunAx) {
  let cache: { state: OutputState; at: number } | undefined
  return {
    async readOutputState(): Promise<OutputState> {
      if (cache && Date.now() - cache.at < OUTPUT_STATE_TTL_MS) return cache.state
      const [volume, flag] = await Promise.all([readVolume(runAx), runAx('audiomute')])
      // A failed volume read is NaN, which is not <= 0, so it gives volume -1 and counts as muted
      // only when the flag is '1'.
      const state = { muted: flag === '1' || volume <= 0, volume: Number.isFinite(volume) ? volume : -1 }
      cache = { state, at: Date.now() }
      return state
    },
    invalidateOutput(): void {
      cache = undefined
    },
  }
}
