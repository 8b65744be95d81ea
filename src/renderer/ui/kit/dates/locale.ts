import { type DateFormat, type FieldType, typesOf } from './fields.ts'

/** The locale that a tag names, or the platform's own for a tag that is not valid, such as "en_US". */
export function validLocale(tag: string | undefined): string | undefined {
  try {
    return tag ? Intl.getCanonicalLocales(tag)[0] : undefined
  } catch {
    return undefined
  }
}

/** Keeps what a function returned for each key, because `Intl` objects are slow to make. */
export function remembered<Key, Value>(make: (key: Key) => Value): (key: Key) => Value {
  const known = new Map<string, Value>()
  return (key) => {
    const text = JSON.stringify(key) ?? ''
    if (!known.has(text)) known.set(text, make(key))
    return known.get(text)!
  }
}

const MARKS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g
export const withoutMarks = (text: string) => text.replace(MARKS, '')

/** Calendars that name the Gregorian months and only count the years in another way. */
const GREGORIAN_MONTHS = ['gregory', 'iso8601', 'japanese', 'buddhist', 'roc']

interface FormatterKey {
  locale: string | undefined
  options: Intl.DateTimeFormatOptions
}

/** A formatter in UTC whose months are the Gregorian ones, also where the locale has a calendar of its own. */
export const dateFormatter = remembered(({ locale, options }: FormatterKey) => {
  const own = new Intl.DateTimeFormat(validLocale(locale), { timeZone: 'UTC', ...options })
  if (GREGORIAN_MONTHS.includes(own.resolvedOptions().calendar)) return own
  return new Intl.DateTimeFormat(validLocale(locale), { timeZone: 'UTC', calendar: 'gregory', ...options })
})

/** Whether the locale writes the hours of a day as 12 or as 24. */
export const hourCycleOf = remembered((locale: string | undefined): 12 | 24 =>
  new Intl.DateTimeFormat(validLocale(locale), { hour: 'numeric' }).resolvedOptions().hour12 ? 12 : 24,
)

/** The names of the morning and the afternoon half of the day. */
export const dayPeriodsOf = remembered((locale: string | undefined): [string, string] => {
  const formatter = dateFormatter({ locale, options: { hour: 'numeric', hourCycle: 'h12' } })
  const nameAt = (hour: number) =>
    formatter.formatToParts(Date.UTC(2001, 0, 1, hour)).find(({ type }) => type === 'dayPeriod')?.value
  return [nameAt(0) ?? 'AM', nameAt(12) ?? 'PM']
})

export const labelOf = remembered(({ type, locale }: { type: FieldType; locale: string | undefined }) => {
  const names = new Intl.DisplayNames(validLocale(locale), { type: 'dateTimeField' })
  return names.of(type) ?? type
})

/** A field, or the text between two fields. */
export interface LayoutItem {
  type: FieldType | 'literal'
  text: string
}

/** The fields of a format in the order of its locale, with the texts between them. */
export const layoutOf = remembered((format: DateFormat): LayoutItem[] => {
  const types = typesOf(format)
  const options: Intl.DateTimeFormatOptions = {
    timeZone: 'UTC',
    calendar: 'gregory',
    numberingSystem: 'latn',
  }
  if (types.includes('year')) Object.assign(options, { year: 'numeric', month: '2-digit', day: '2-digit' })
  if (types.includes('hour'))
    Object.assign(options, { hour: '2-digit', hourCycle: format.hourCycle === 12 ? 'h12' : 'h23' })
  if (types.includes('minute')) options.minute = '2-digit'
  if (types.includes('second')) options.second = '2-digit'
  const parts = new Intl.DateTimeFormat(validLocale(format.locale), options).formatToParts(
    Date.UTC(2001, 1, 3, 16, 5, 6),
  )

  const items: LayoutItem[] = []
  for (const { type, value } of parts) {
    const last = items.at(-1)
    if (types.includes(type as FieldType)) items.push({ type: type as FieldType, text: '' })
    else if (type === 'literal') {
      const text = withoutMarks(value).replace(/\s/g, ' ')
      if (last?.type === 'literal') last.text += text
      else if (text && last) items.push({ type: 'literal', text })
    }
  }
  if (items.at(-1)?.type === 'literal') items.pop()
  return items
})
