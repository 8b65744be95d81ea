/*
 * Works out how strongly the snow shows: it rises to 1, holds, and falls when time runs out or a
 * stop comes.
 */
import { SNOW_FADE_OUT_MS, snowDuration } from '../../../shared/overlay/snow/state.ts'

const SNOW_FADE_IN_MS = 900

interface EnvelopeStep {
  durationMs?: number
  elapsedMs: number
  /** The snowfall's strength, from 0 to 1. */
  envelope: number
  stopping: boolean
  dtMs: number
}

/** Advances the snowfall's strength by one frame. */
export function stepSnowEnvelope({ durationMs, elapsedMs, envelope, stopping, dtMs }: EnvelopeStep) {
  const totalMs = snowDuration(durationMs) ?? Number.POSITIVE_INFINITY
  // A total of 10000 ms fades for 1600 ms, one of 2000 ms for 640. Without a duration no timed
  // fade begins.
  const timedFadeMs = Math.min(1600, 0.32 * totalMs)
  const fadingOut = stopping || elapsedMs >= totalMs - timedFadeMs
  const next = fadingOut
    ? Math.max(0, envelope - dtMs / (stopping ? SNOW_FADE_OUT_MS : timedFadeMs))
    : Math.min(1, envelope + dtMs / SNOW_FADE_IN_MS)
  return { envelope: next, fadingOut, done: (stopping && next <= 0.005) || elapsedMs >= totalMs }
}
