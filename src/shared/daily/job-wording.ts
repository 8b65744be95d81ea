/*
 * Turns a job's trigger into a line for the user, and judges from a job's ask whether it is
 * consequential. describeTrigger branches on the kind of trigger and then of schedule, and leaves
 * dates to describeWhen and weekdays to describeDays. Nothing is stored: the results depend on the
 * arguments, the local time zone and, where `now` is left out, the current time.
 */
import { calendarDays } from '../util/calendar-days.ts'

export type JobSchedule =
  | { kind: 'once'; at: string }
  | { kind: 'interval'; everyMinutes: number }
  | { kind: 'cron'; expr: string }
  /** `days` counts from 0 for Sunday. */
  | { kind: 'daily'; hour: number; minute: number; days?: number[] }

export type JobTrigger = { kind: 'clock'; schedule: JobSchedule } | FolderTrigger

export interface FolderTrigger {
  kind: 'folder'
  /** As the user named it, such as "Downloads". */
  folder: string
  /** The folder on the disk. The job store finds it when it creates the job. */
  path?: string
  /** The kind of file in the user's words, such as "PDF". */
  label?: string
  /** In lower case, without the dot. Any file counts when there are none. */
  extensions?: string[]
}

export const DAY_NAMES = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

/**
 * Hours 0 and 12 both leave a remainder of 0, which becomes 12: 0:05 reads "12:05 AM" and 12:00
 * reads "12:00 PM".
 */
export const clockTime = (hour: number, minute: number) =>
  `${hour % 12 || 12}:${String(minute).padStart(2, '0')} ${hour < 12 ? 'AM' : 'PM'}`

/**
 * British English puts no comma before "and": "Monday, Wednesday and Friday".
 */
const dayList = (days: number[]) =>
  new Intl.ListFormat('en-GB').format(days.map((day) => DAY_NAMES[day] ?? ''))

export function describeWhen(at: number, now = Date.now()): string {
  const moment = new Date(at)
  const days = calendarDays(now, at)
  const weekday = DAY_NAMES[moment.getDay()]!
  const date = () => moment.toLocaleDateString('en-US', { weekday: 'long', month: 'long', day: 'numeric' })
  // Yesterday is -1, which finds nothing in the array and falls to the bare weekday. From seven
  // days away the weekday alone would be ambiguous, so the date is added: "Monday, March 9".
  const day = ['today', 'tomorrow'][days] ?? (Math.abs(days) < 7 ? weekday : date())
  return `${day} at ${clockTime(moment.getHours(), moment.getMinutes())}`
}

function describeDays(written: number[] = []): string {
  // The set drops duplicates and the copy leaves the schedule's own array unsorted. [5, 1, 3, 2,
  // 4, 1] becomes 1 to 5, which the joined strings below rely on.
  const days = [...new Set(written)].sort((one, other) => one - other)
  // No days at all means every day, just as all seven do.
  if (days.length === 0 || days.length === 7) return 'day'
  if (days.join() === '1,2,3,4,5') return 'weekday'
  return days.join() === '0,6' ? 'weekend day' : dayList(days)
}

export function describeTrigger(trigger: JobTrigger, now = Date.now()): string {
  if (trigger.kind === 'folder') {
    const label = trigger.label || 'file'
    return `when ${/^[aeiou]/i.test(label) ? 'an' : 'a'} ${label} lands in ${trigger.folder}`
  }
  const { schedule } = trigger
  switch (schedule.kind) {
    case 'once': {
      // A date and time without an offset is read as local time. Text that can't be parsed, such
      // as "soon", gives NaN and is worded as plain "once".
      const at = Date.parse(schedule.at)
      return Number.isNaN(at) ? 'once' : `once ${describeWhen(at, now)}`
    }
    case 'interval': {
      // 120 minutes make 2 hours, but 90 make 1.5 and stay in minutes.
      const hours = schedule.everyMinutes / 60
      if (!Number.isInteger(hours)) return `every ${schedule.everyMinutes} minutes`
      return hours === 1 ? 'every hour' : `every ${hours} hours`
    }
    case 'cron':
      return `on the schedule ${schedule.expr}`
    case 'daily':
      return `every ${describeDays(schedule.days)} at ${clockTime(schedule.hour, schedule.minute)}`
  }
}

const TRUST_RUNGS = [
  'Rung 1: Suggests',
  'Rung 2: Asks first',
  'Rung 3: Runs & reports',
  'Rung 4: Runs quietly',
]

/**
 * Rungs count from 1, so 0 or 5 gives undefined.
 */
export const trustRungLabel = (rung: number): string | undefined => TRUST_RUNGS[rung - 1]

const ONLY_READS = /^(?:check|summarize|list|show|find|read|count|review|tell|watch|monitor)\b/i
const SPENDS_OR_DESTROYS =
  /\b(?:pay|purchase|buy|charge|checkout|transfer|wire|refund|subscribe|delete|remove|erase|purge|destroy|wipe|rm\s+-rf)\b/i

/**
 * An opening reading verb outweighs a later word such as "pay".
 */
export const isConsequentialJob = ({ ask }: { ask: string }) =>
  !ONLY_READS.test(ask.trim()) && SPENDS_OR_DESTROYS.test(ask)
