import type { JobSchedule } from '../job-wording.ts'
import { nextCronRun, parseCron } from './cron.ts'

/** An agent that runs more often would hardly end one run before the next. */
export const MIN_INTERVAL_MINUTES = 5
const DAYS_AHEAD = 8

/**
 * Returns the first run after the given time, or null when there is none. An interval counts from `anchor`, so that its runs
 * keep their times of day however late one was.
 */
export function nextRunAfter(schedule: JobSchedule, after: number, anchor = after): number | null {
  switch (schedule.kind) {
    case 'once': {
      const at = Date.parse(schedule.at)
      return at > after ? at : null
    }
    case 'interval': {
      const period = Math.max(MIN_INTERVAL_MINUTES, Math.floor(schedule.everyMinutes)) * 60_000
      if (!Number.isFinite(period)) return null
      return anchor > after ? anchor : anchor + (Math.floor((after - anchor) / period) + 1) * period
    }
    case 'cron': {
      const cron = parseCron(schedule.expr)
      return cron && nextCronRun(cron, after)
    }
    case 'daily': {
      const { hour, minute, days = [] } = schedule
      const start = new Date(after)
      for (let ahead = 0; ahead <= DAYS_AHEAD; ahead++) {
        const date = start.getDate() + ahead
        const weekday = new Date(start.getFullYear(), start.getMonth(), date).getDay()
        const run = new Date(start.getFullYear(), start.getMonth(), date, hour, minute).getTime()
        if (run > after && (days.length === 0 || days.includes(weekday))) return run
      }
      return null
    }
  }
}
