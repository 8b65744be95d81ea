import { z } from 'zod'

/** The kinds of use, in the order of every list and sum. */
export const USAGE_TYPES = ['explain', 'enhance', 'action', 'plan', 'prompt'] as const
export type UsageType = (typeof USAGE_TYPES)[number]

/** "extension-usage-series" */
export const UsageSeriesRequest = z.object({ days: z.int().min(7).max(366) })
export type UsageSeriesRequest = z.input<typeof UsageSeriesRequest>

export interface UsageDay extends Record<UsageType | 'completed' | 'failed', number> {
  /** A UTC date, "YYYY-MM-DD". */
  date: string
}
export interface UsageSeriesReply {
  ok: true
  /** The days with any use, oldest first. */
  days: UsageDay[]
}
