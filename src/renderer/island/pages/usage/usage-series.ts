import { USAGE_TYPES, type UsageDay, type UsageType } from '../../../../shared/backend/protocol/usage.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'

export const USAGE_DAYS = 120
const DAY_MS = 86_400_000

export interface DayBucket extends Record<UsageType, number> {
  label: string
}

/** Reads a whole number of 0 or more. Anything else counts as 0. */
export const countFrom = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.max(0, Math.trunc(value)) : 0

/** Returns null for a row without a date. */
export function normalizeDay(raw: unknown): UsageDay | null {
  const row = asObject(raw) ?? {}
  const date = typeof row.date === 'string' ? row.date.slice(0, 10) : ''
  if (!/^\d{4}-\d{2}-\d{2}$/.test(date)) return null
  return {
    date,
    explain: countFrom(row.explain),
    enhance: countFrom(row.enhance),
    action: countFrom(row.action),
    plan: countFrom(row.plan),
    prompt: countFrom(row.prompt),
    completed: countFrom(row.completed),
    failed: countFrom(row.failed),
  }
}

/** Returns null when the series could not be read, and an empty list when there was no use. */
export async function fetchUsageSeries(days = USAGE_DAYS): Promise<UsageDay[] | null> {
  try {
    const reply = await window.jarn.getUsageSeries(days)
    if (!reply.ok) {
      console.warn('[jarn-usage] series unavailable: authenticated read failed')
      return null
    }
    const rows: unknown[] = Array.isArray(reply.days) ? reply.days : []
    console.log(`[jarn-usage] series ok: ${rows.length} day rows (authenticated IPC)`)
    return rows.flatMap((row) => normalizeDay(row) ?? [])
  } catch (error) {
    console.warn('[jarn-usage] series fetch threw:', messageOf(error))
    return null
  }
}

/** The UTC dates of the last `count` days, oldest first. */
export function dayKeys(count: number, end: number): string[] {
  return Array.from({ length: count }, (_, index) =>
    new Date(end - (count - 1 - index) * DAY_MS).toISOString().slice(0, 10),
  )
}

/** Such as "Jan 5". */
export const shortDate = (date: string): string =>
  new Date(date).toLocaleDateString('en-US', { month: 'short', day: 'numeric', timeZone: 'UTC' })

export const bucketTotal = (bucket: Record<UsageType, number>): number =>
  USAGE_TYPES.reduce((sum, type) => sum + bucket[type], 0)

/** The counts of the last `n` days, oldest first. */
export function bucketDaily(days: readonly UsageDay[], n: number): DayBucket[] {
  const byDate = new Map(days.map((day) => [day.date, day]))
  return dayKeys(n, Date.now()).map((date) => {
    const { explain = 0, enhance = 0, action = 0, plan = 0, prompt = 0 } = byDate.get(date) ?? {}
    return { label: shortDate(date), explain, enhance, action, plan, prompt }
  })
}
