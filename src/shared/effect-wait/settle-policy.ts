import { clamp } from '../util/clamp.ts'
import { EFFECT_ACTION_WAIT_CAP_MS, EFFECT_QUIET_MAX_MS, EFFECT_QUIET_MIN_MS } from './request.ts'

/** How long a click may show nothing before it counts as having had no effect. */
export const CLICK_FLOOR_MS = 350

export interface SettlePolicy<Class extends string = string> {
  actionClass: Class
  floorMs: number
  quietMs: number
  maxMs: number
  liftedFloor: boolean
  /** Reading the focused element back can confirm the effect. */
  useFocusedReadback: boolean
}

interface SettleOptions {
  /** An accessibility change or notification has already shown that the action landed. */
  hasAxOrNotify?: boolean
  focusedConfirmed?: boolean
  quietMs?: number
  maxMs?: number
}

const KEYBOARD = { floor: 0, quiet: 24, quietMax: 250, max: 250, maxMin: 24 }
const OTHER = { floor: 120, quiet: 50, quietMax: EFFECT_QUIET_MAX_MS, max: 1000, maxMin: 120 }
const TIMES = new Map([
  ['type', KEYBOARD],
  ['key', KEYBOARD],
  ['scroll', { floor: 0, quiet: 40, quietMax: 500, max: 400, maxMin: 40 }],
  ['ax', { floor: 0, quiet: 40, quietMax: 400, max: 400, maxMin: 40 }],
  ['click', { floor: CLICK_FLOOR_MS, quiet: 50, quietMax: EFFECT_QUIET_MAX_MS, max: 1200, maxMin: 50 }],
])

/** How to wait for the effect of an action of this class. */
export function actionSettlePolicy<Class extends string>(
  actionClass: Class,
  options: SettleOptions = {},
): SettlePolicy<Class> {
  const times = TIMES.get(actionClass) ?? OTHER
  const floorMs = options.hasAxOrNotify || options.focusedConfirmed ? 0 : times.floor
  return {
    actionClass,
    floorMs,
    quietMs: clamp(options.quietMs ?? times.quiet, EFFECT_QUIET_MIN_MS, times.quietMax),
    maxMs: clamp(options.maxMs ?? times.max, Math.max(floorMs, times.maxMin), EFFECT_ACTION_WAIT_CAP_MS),
    liftedFloor: floorMs === 0,
    useFocusedReadback: times === KEYBOARD,
  }
}
