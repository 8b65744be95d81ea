interface CronDay {
  values: Set<number>
  /** Written as "*", so that only the other day field counts. */
  isOpen: boolean
}

export interface Cron {
  minutes: number[]
  hours: number[]
  months: Set<number>
  monthDays: CronDay
  weekDays: CronDay
}

const PART_RE = /^(?:\*|(\d{1,3})(?:-(\d{1,3}))?)(?:\/(\d{1,3}))?$/
/** A year and a day: a date such as 29 February may not come within them. */
const DAYS_AHEAD = 366

/** Returns the values of one field in ascending order, or null when it is malformed. */
export function cronField(text: string, lowest: number, highest: number): number[] | null {
  const values = new Set<number>()
  for (const part of text.split(',')) {
    const match = PART_RE.exec(part.trim())
    if (!match) return null
    const [, from, to, by] = match
    const first = Number(from ?? lowest)
    // "5/15" goes on to the end of the range.
    const last = Number(to ?? (from === undefined || by !== undefined ? highest : from))
    const step = Number(by ?? 1)
    if (first < lowest || last > highest || first > last || step < 1) return null
    for (let value = first; value <= last; value += step) values.add(value)
  }
  return [...values].sort((one, other) => one - other)
}

/** Reads the five fields: minute, hour, day of the month, month and day of the week. Returns null for anything else. */
export function parseCron(expr: string): Cron | null {
  const fields = expr.trim().split(/\s+/)
  if (fields.length !== 5) return null
  const [minute, hour, monthDay, month, weekDay] = fields as [string, string, string, string, string]
  const minutes = cronField(minute, 0, 59)
  const hours = cronField(hour, 0, 23)
  const monthDays = cronField(monthDay, 1, 31)
  const months = cronField(month, 1, 12)
  const weekDays = cronField(weekDay, 0, 7)
  if (!minutes || !hours || !monthDays || !months || !weekDays) return null
  return {
    minutes,
    hours,
    months: new Set(months),
    monthDays: { values: new Set(monthDays), isOpen: monthDay === '*' },
    // 7 is Sunday too.
    weekDays: { values: new Set(weekDays.map((day) => day % 7)), isOpen: weekDay === '*' },
  }
}

function fallsOn(day: Date, { months, monthDays, weekDays }: Cron): boolean {
  if (!months.has(day.getMonth() + 1)) return false
  const inMonth = monthDays.values.has(day.getDate())
  const inWeek = weekDays.values.has(day.getDay())
  return monthDays.isOpen || weekDays.isOpen ? inMonth && inWeek : inMonth || inWeek
}

/** Returns the first matching local minute after the given time, or null when none comes within a year. */
export function nextCronRun(cron: Cron, after: number): number | null {
  const start = new Date(after)
  for (let ahead = 0; ahead <= DAYS_AHEAD; ahead++) {
    const day = new Date(start.getFullYear(), start.getMonth(), start.getDate() + ahead)
    if (!fallsOn(day, cron)) continue
    for (const hour of cron.hours)
      for (const minute of cron.minutes) {
        const run = new Date(day.getFullYear(), day.getMonth(), day.getDate(), hour, minute)
        // The clocks may skip this time.
        const isReal = run.getHours() === hour && run.getMinutes() === minute
        if (isReal && run.getTime() > after) return run.getTime()
      }
  }
  return null
}
