import { countFrom, dayKeys, shortDate } from './usage-series.ts'

export interface ActivityPoint {
  date: string
  value: number
}

export interface ActivityCell extends ActivityPoint {
  /** From 0 for none to 4 for the most. */
  level: number
  label: string
}

const WEEK = 7
const LEVELS = 4

const activityLevel = (value: number, highest: number): number =>
  value === 0 ? 0 : Math.ceil((value / highest) * LEVELS)

/** Lays the last `days` days out in columns of seven, Monday first. Null fills the first and the last column. */
export function activityWeeks(points: readonly ActivityPoint[], days: number, end = Date.now()) {
  const byDate = new Map(points.map(({ date, value }) => [date, countFrom(value)]))
  const dates = dayKeys(days, end)
  const highest = Math.max(0, ...dates.map((date) => byDate.get(date) ?? 0))
  const cells = dates.map((date): ActivityCell => {
    const value = byDate.get(date) ?? 0
    return { date, value, level: activityLevel(value, highest), label: shortDate(date) }
  })
  const firstWeekday = dates[0] ? (new Date(dates[0]).getUTCDay() + 6) % WEEK : 0
  const slots = [...Array<null>(firstWeekday).fill(null), ...cells]
  const weeks = Array.from({ length: Math.ceil(slots.length / WEEK) }, (_, week) =>
    Array.from({ length: WEEK }, (_slot, day) => slots[week * WEEK + day] ?? null),
  )
  return { weeks, highest }
}
