import { clamp } from '../../util/clamp.ts'
import { asObject, numberOr } from '../../util/json.ts'

export const SNOW_FADE_OUT_MS = 1000

export interface SnowPayload {
  action: 'start' | 'stop'
  active: boolean
  /** Absent for snow that falls until it is stopped. */
  durationMs?: number
}

export interface SnowState {
  active: boolean
  stopping: boolean
  durationMs?: number
}

export function isWinterSnowStopPayload(payload: unknown): boolean {
  const given = asObject(payload)
  if (!given) return true
  const { action, active, durationMs } = given
  return action === 'stop' || active === false || (typeof durationMs === 'number' && durationMs <= 0)
}

/** The length of a timed snowfall; undefined for an endless one. */
export const snowDuration = (durationMs: unknown): number | undefined =>
  numberOr(durationMs, 0) > 0 ? clamp(Number(durationMs), 2000, 60_000) : undefined

/** Returns `previous` itself when the snow on screen should go on unchanged. */
export function reduceWinterSnowState(previous: SnowState | null, payload: SnowPayload): SnowState | null {
  if (isWinterSnowStopPayload(payload)) return previous && { ...previous, active: false, stopping: true }
  const durationMs = numberOr(payload.durationMs, undefined)
  if (previous?.active && previous.durationMs === durationMs) return previous
  return { active: true, stopping: false, ...(durationMs && { durationMs }) }
}
