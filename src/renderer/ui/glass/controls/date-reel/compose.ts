import {
  clampDay,
  type DateFields,
  type DateFormat,
  fieldsOf,
  isoDate,
  toValue,
} from '../../../kit/dates/fields.ts'

export type ReelMode = 'date' | 'datetime' | 'time'

/** The current moment, with the minutes on the nearest step. */
export function nowValue(mode: ReelMode, step = 1): string {
  const now = new Date()
  // A date alone doesn't roll on to the next day shortly before midnight.
  if (mode !== 'date') now.setMinutes(Math.round(now.getMinutes() / step) * step)
  const date = isoDate(now.getFullYear(), now.getMonth() + 1, now.getDate())!
  const time = [now.getHours(), now.getMinutes()].map((each) => String(each).padStart(2, '0')).join(':')
  if (mode === 'date') return date
  return mode === 'time' ? time : `${date}T${time}`
}

/** The value of the fields after a change. A missing field counts as now, and the day stays within its month. */
export function compose(fields: DateFields, format: DateFormat, change: Partial<DateFields>): string | null {
  const now = fieldsOf(nowValue(format.kind === 'time' ? 'time' : 'datetime'), format)
  const filled = { ...now, minute: 0, second: 0 }
  for (const [type, value] of Object.entries({ ...fields, ...change }))
    if (value !== null) filled[type as keyof DateFields] = value
  return toValue(clampDay(filled), format)
}
