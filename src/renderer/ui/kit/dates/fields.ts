/** Which fields an input has and how it shows them. */
export interface DateFormat {
  kind: 'date' | 'time'
  granularity: 'day' | 'hour' | 'minute' | 'second'
  hourCycle: 12 | 24
  locale: string | undefined
}

export type FieldType = 'year' | 'month' | 'day' | 'hour' | 'minute' | 'second' | 'dayPeriod'

/** `dayPeriod` is 0 before noon and 1 after it. Only a 12-hour cycle uses it, with hours from 1 to 12. */
export type DateFields = Record<FieldType, number | null>

export const EMPTY_FIELDS: DateFields = {
  year: null,
  month: null,
  day: null,
  hour: null,
  minute: null,
  second: null,
  dayPeriod: null,
}

export function typesOf({ kind, granularity, hourCycle }: DateFormat): FieldType[] {
  const unit = kind === 'time' && granularity === 'day' ? 'minute' : granularity
  const types: FieldType[] = kind === 'date' ? ['year', 'month', 'day'] : []
  if (unit === 'day') return types
  types.push('hour')
  if (unit !== 'hour') types.push('minute')
  if (unit === 'second') types.push('second')
  if (hourCycle === 12) types.push('dayPeriod')
  return types
}

const daysInMonth = (year: number, month: number) => {
  const date = new Date(Date.UTC(2000, month, 0))
  // A year below 100 would mean one of the 20th century.
  date.setUTCFullYear(year, month, 0)
  return date.getUTCDate()
}

export function boundsOf(type: FieldType, { year, month }: DateFields, hourCycle: 12 | 24): [number, number] {
  switch (type) {
    case 'year':
      return [1, 9999]
    case 'month':
      return [1, 12]
    case 'day':
      return [1, month === null ? 31 : daysInMonth(year ?? 2000, month)]
    case 'hour':
      return hourCycle === 12 ? [1, 12] : [0, 23]
    case 'dayPeriod':
      return [0, 1]
    default:
      return [0, 59]
  }
}

/** Lowers the day to the last one of its month. */
export function clampDay(fields: DateFields): DateFields {
  if (fields.day === null) return fields
  const last = boundsOf('day', fields, 24)[1]
  return fields.day > last ? { ...fields, day: last } : fields
}

const padded = (value: number, length = 2) => String(value).padStart(length, '0')

/** Returns nothing when there is no such day. */
export function isoDate(year: number, month: number, day: number): string | undefined {
  const isReal = year >= 1 && year <= 9999 && month >= 1 && month <= 12
  if (!isReal || day < 1 || day > daysInMonth(year, month)) return
  return `${padded(year, 4)}-${padded(month)}-${padded(day)}`
}

interface ValueParts {
  date?: string
  time?: { hour: number; minute: number; second: number }
}

const VALUE = /^(?:(\d{4})-(\d\d)-(\d\d))?(?:(^|T)(\d\d):(\d\d)(?::(\d\d))?)?$/

/** Reads an ISO date, time, or date and time. Returns nothing for any other text. */
export function partsOf(value: string | null): ValueParts | undefined {
  const match = value && VALUE.exec(value)
  if (!match) return
  const [year, month, day, , hour, minute, second = '0'] = match.slice(1)
  const date = year ? isoDate(Number(year), Number(month), Number(day)) : undefined
  if (year && !date) return
  if (hour && (Number(hour) > 23 || Number(minute) > 59 || Number(second) > 59)) return
  const time = hour && { hour: Number(hour), minute: Number(minute), second: Number(second) }
  return { ...(date && { date }), ...(time && { time }) }
}

export function fieldsOf(value: string | null, format: DateFormat): DateFields {
  const { date, time } = partsOf(value) ?? {}
  const types = typesOf(format)
  if ((format.kind === 'date' && !date) || (format.kind === 'time' && !time)) return EMPTY_FIELDS
  const [year, month, day] = (date ?? '').split('-').map(Number)
  // A date without a time is midnight.
  const { hour, minute, second } = time ?? { hour: 0, minute: 0, second: 0 }
  const all: Record<FieldType, number | undefined> = {
    year,
    month,
    day,
    hour: format.hourCycle === 12 ? hour % 12 || 12 : hour,
    minute,
    second,
    dayPeriod: hour >= 12 ? 1 : 0,
  }
  return { ...EMPTY_FIELDS, ...Object.fromEntries(types.map((type) => [type, all[type]])) }
}

/** The ISO text of the fields, or null while one is missing. */
export function toValue(fields: DateFields, format: DateFormat): string | null {
  const types = typesOf(format)
  if (types.some((type) => fields[type] === null)) return null
  const date = format.kind === 'date' ? isoDate(fields.year!, fields.month!, fields.day!) : undefined
  if (format.kind === 'date' && !date) return null
  if (!types.includes('hour')) return date!
  const hour = format.hourCycle === 12 ? (fields.hour! % 12) + 12 * fields.dayPeriod! : fields.hour!
  const time = [hour, fields.minute ?? 0, ...(types.includes('second') ? [fields.second!] : [])]
  return [date, time.map((each) => padded(each)).join(':')].filter(Boolean).join('T')
}

/** Negative when the value is before the bound. A bound without a time stands for its whole day. */
export function compareTo(value: string, bound: string): number {
  const [a, b] = [partsOf(value), partsOf(bound)]
  if (!a || !b) return 0
  const usesTime = a.time && b.time
  const key = ({ date = '', time }: ValueParts) =>
    date + (usesTime ? [time!.hour, time!.minute, time!.second].map((each) => padded(each)).join(':') : '')
  return key(a) < key(b) ? -1 : Number(key(a) > key(b))
}
