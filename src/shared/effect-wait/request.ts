import { clamp } from '../util/clamp.ts'
import { asObject } from '../util/json.ts'

export const EFFECT_QUIET_MIN_MS = 16
export const EFFECT_QUIET_MAX_MS = 1000
export const EFFECT_ACTION_WAIT_CAP_MS = 2500
const EFFECT_WAKE_WAIT_CAP_MS = 30_000

/** "post-action" follows one of Jarn's actions; "wake" waits for anything to happen in the front window. */
const EFFECT_WAIT_KINDS = ['post-action', 'wake'] as const
const EFFECT_ACTION_CLASSES = ['click', 'type', 'key', 'scroll', 'ax', 'drag', 'open', 'other'] as const

export type EffectWaitKind = (typeof EFFECT_WAIT_KINDS)[number]
type EffectActionClass = (typeof EFFECT_ACTION_CLASSES)[number]

export interface EffectWaitRequest {
  kind: EffectWaitKind
  /** Changes count from this time on, in milliseconds since the epoch. */
  after: number
  /** How long to wait for a first change. */
  floorMs: number
  /** How long the screen must stay unchanged after the last change. */
  quietMs: number
  maxMs: number
  actionClass?: EffectActionClass
  frontOnly?: true
}

const effectWaitCapMs = (kind: EffectWaitKind) =>
  kind === 'wake' ? EFFECT_WAKE_WAIT_CAP_MS : EFFECT_ACTION_WAIT_CAP_MS

/** Returns the request with its times in bounds, or null when it is malformed. */
export function normalizeEffectWait(raw: unknown, now: number): EffectWaitRequest | null {
  if (!asObject(raw)) return null
  const { kind, after, floorMs, quietMs, maxMs, actionClass, frontOnly } = raw as EffectWaitRequest
  if (!EFFECT_WAIT_KINDS.includes(kind) || ![after, floorMs, quietMs, maxMs].every(Number.isFinite))
    return null
  if (actionClass !== undefined && !EFFECT_ACTION_CLASSES.includes(actionClass)) return null
  const quiet = clamp(quietMs, EFFECT_QUIET_MIN_MS, EFFECT_QUIET_MAX_MS)
  const max = clamp(maxMs, quiet, effectWaitCapMs(kind))
  return {
    after: Math.min(after, now),
    floorMs: clamp(floorMs, 0, max),
    quietMs: quiet,
    maxMs: max,
    kind,
    ...(actionClass && { actionClass }),
    ...(frontOnly === true && { frontOnly }),
  }
}
