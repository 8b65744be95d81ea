/*
 * Computes a series of daily counts that ends on the UTC day of the given time, without chance, so
 * the same time gives the same rows.
 */
import type { UsageDay } from '../../../../shared/backend/protocol/usage.ts'
import { DAY } from './places.ts'

const DAYS = 60

/** The sample use of the last days, the oldest first. Weekends are quiet. */
export const tourDemoUsage = (now: number): UsageDay[] =>
  Array.from({ length: DAYS }, (_, at) => {
    const age = DAYS - 1 - at
    const day = new Date(now - age * DAY)
    const isWeekend = [0, 6].includes(day.getUTCDay())
    const growth = Math.min(1, (DAYS - age) / 30)
    // At full growth a weekday gets 6 to 10 and a weekend day 2.
    const total = Math.round((isWeekend ? 2 : 6 + ((age * 7) % 5)) * growth)
    const action = Math.ceil(total * 0.5)
    const explain = Math.floor(total * 0.3)
    return {
      date: day.toISOString().slice(0, 10),
      explain,
      enhance: 0,
      action,
      plan: total - action - explain,
      prompt: 0,
      completed: total,
      failed: 0,
    }
  })
