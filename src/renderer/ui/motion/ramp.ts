import { clamp } from '../../../shared/util/clamp.ts'

/** Goes smoothly from 0 to 1 while `value` goes from one bound to the other. */
export function ramp(from: number, to: number, value: number): number {
  const share = clamp((value - from) / (to - from), 0, 1)
  return share * share * (3 - 2 * share)
}
