/*
 * Reads the parts of a planner reply that decide what the caller gets: the kind of failure, the
 * wait before a retry, and the usage and stamp of a success. Usage and stamp are taken whole or
 * not at all, so one missing field gives undefined.
 */
import type { PlannerStamp, PlannerUsage } from '../../../../shared/loop/planner.ts'
import { asObject, numberOr } from '../../../../shared/util/json.ts'
import type { PlannerError, PlannerReply } from './records.ts'

const RATE_WAIT_MAX_MS = 4000
export const RATE_WAITS_MS = [500, 1500] as const

/** Classifies a reply that brought no plan. */
export function plannerErrorOf({ status, error }: PlannerReply, callerAborted: boolean): PlannerError {
  // The order matters: an abort by the caller outranks whatever status the reply carries.
  if (callerAborted || error === 'aborted' || status === 499) return 'aborted'
  if (error === 'signed-out' || status === 401) return 'signed-out'
  if (status === 429) return 'rate'
  if (error === 'timeout' || status === 504) return 'timeout'
  if (status === 502 || status === 200) return 'invalid'
  if (status === 422) return 'declined'
  if (status === 400) return 'rejected'
  return error === 'network' ? 'network' : 'unavailable'
}

/** How long to wait after a rate-limited attempt. `index` counts the waits of this call from 0. */
export function rateWaitMs({ retryAfterMs, body }: PlannerReply, index: number): number {
  // `retry_after` is in seconds, so 2 gives 2000 and 10 is cut to 4000 below. A missing hint
  // becomes NaN, which fails the finite check and leads to the fixed waits.
  const hint = retryAfterMs ?? numberOr(asObject(body)?.retry_after, Number.NaN) * 1000
  if (Number.isFinite(hint) && hint >= 0) return Math.min(Math.round(hint), RATE_WAIT_MAX_MS)
  // The third 429 of a call asks with index 2, which is held at the last entry, 1500.
  return RATE_WAITS_MS[Math.min(index, RATE_WAITS_MS.length - 1)]!
}

const isCount = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0

export function usageOf(value: unknown): PlannerUsage | undefined {
  const { input, cache_read, cache_write, output } = asObject(value) ?? {}
  if (!isCount(input) || !isCount(cache_read) || !isCount(cache_write) || !isCount(output)) return undefined
  return { input, cache_read, cache_write, output }
}

export function stampOf(value: unknown): PlannerStamp | undefined {
  const { version, prompt_hash } = asObject(value) ?? {}
  return typeof version === 'string' && typeof prompt_hash === 'string' ? { version, prompt_hash } : undefined
}
