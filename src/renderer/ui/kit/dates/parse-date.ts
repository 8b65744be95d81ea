import { type DateField, datePattern, isDateField, NUMERIC } from './date-pattern.ts'
import { isoDate, partsOf } from './fields.ts'
import { dateFormatter, remembered, validLocale, withoutMarks } from './locale.ts'

type Locale = string | undefined

/** A day whose numbers all differ. */
const SAMPLE = Date.UTC(2026, 9, 16)

function patternOf(locale: Locale, options: Intl.DateTimeFormatOptions) {
  const parts = dateFormatter({ locale, options }).formatToParts(SAMPLE)
  const first = parts.findIndex(({ type }) => isDateField(type))
  return {
    order: parts.map(({ type }) => type).filter(isDateField),
    separator: withoutMarks(parts[first + 1]?.value ?? '').trim(),
  }
}

/** How a locale writes dates in its short style and with the month's name. */
const patternsOf = remembered((locale: Locale) => ({
  short: patternOf(locale, { dateStyle: 'short' }),
  named: patternOf(locale, { ...NUMERIC, month: 'long' }),
}))

/** How far the locale's count of years is ahead of the Gregorian one. Years of an era have no fixed distance. */
const yearOffsetOf = remembered((locale: Locale): number => {
  const formatter = dateFormatter({ locale, options: NUMERIC })
  if (formatter.resolvedOptions().calendar === 'japanese') return 0
  const year = formatter.formatToParts(SAMPLE).find(({ type }) => type === 'year')?.value ?? ''
  const shown = Number.parseInt(toLatinDigits(year, locale), 10)
  return shown ? shown - 2026 : 0
})

const digitsOf = remembered((locale: Locale): Map<string, string> => {
  const all = new Intl.NumberFormat(validLocale(locale), { useGrouping: false }).format(9_876_543_210)
  return new Map([...all].map((digit, i) => [digit, String(9 - i)]))
})

export const toLatinDigits = (text: string, locale: Locale) =>
  text.replace(/\p{Nd}/gu, (digit) => digitsOf(locale).get(digit) ?? digit.normalize('NFKC'))

const lower = (text: string, locale: Locale) => text.toLocaleLowerCase(validLocale(locale)).replace(/\.$/, '')

/** Where a name stands in a text as a word of its own: "1月" isn't part of "11月". */
function wordIndex(text: string, name: string): number {
  const joins = (a: string | undefined, b: string | undefined) =>
    /^\d\d$/.test(`${a}${b}`) || /^[\p{L}\p{M}]{2}$/u.test(`${a}${b}`)
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + 1)) {
    const end = at + name.length
    if (!joins(text[at - 1], name[0]) && !joins(name.at(-1), text[end])) return at
  }
  return -1
}

/** The month's number for each of its names. Inside a date a name can have another ending than alone. */
const monthsOf = remembered((locale: Locale): Map<string, number> => {
  const names = new Map<string, number>()
  for (const width of ['long', 'short'] as const)
    for (const options of [{ month: width }, { month: width, day: 'numeric' }] as const)
      for (let month = 0; month < 12; month += 1) {
        const parts = dateFormatter({ locale, options }).formatToParts(Date.UTC(2026, month, 16))
        const name = parts.find(({ type }) => type === 'month')?.value
        if (name) names.set(lower(name, locale), month + 1)
      }
  return names
})

/** Words that belong to a date without being its month: weekdays, and words such as the Spanish "de". */
const otherWordsOf = remembered((locale: Locale): Set<string> => {
  const words = new Set<string>()
  for (const weekday of ['long', 'short'] as const)
    for (let day = 1; day <= 7; day += 1)
      words.add(lower(dateFormatter({ locale, options: { weekday } }).format(Date.UTC(2026, 0, day)), locale))
  for (const dateStyle of ['short', 'medium', 'long', 'full'] as const)
    for (const { type, value } of dateFormatter({ locale, options: { dateStyle } }).formatToParts(SAMPLE))
      if (type === 'literal')
        for (const word of value.match(/[\p{L}\p{M}]+/gu) ?? []) words.add(lower(word, locale))
  return words
})

function monthFromName(word: string, locale: Locale): number | undefined {
  const months = monthsOf(locale)
  if (months.has(word)) return months.get(word)
  // In some languages a preposition is written together with the name, as in the Hebrew "בדצמבר".
  for (let i = 1; i < word.length - 2; i += 1)
    if (months.has(word.slice(i)) && otherWordsOf(locale).has(word.slice(0, i)))
      return months.get(word.slice(i))
  if (word.length < 3) return
  const matching = new Set([...months].filter(([name]) => name.startsWith(word)).map(([, month]) => month))
  return matching.size === 1 ? [...matching][0] : undefined
}

function dateFrom(
  values: Partial<Record<DateField, string>>,
  locale: Locale,
  thisYear: number,
): string | undefined {
  let year = thisYear
  if (values.year?.length === 4) year = Number(values.year) - yearOffsetOf(locale)
  else if (values.year?.length === 2) {
    // The year with these last digits that is nearest to now.
    year = Math.floor(thisYear / 100) * 100 + Number(values.year)
    if (year > thisYear + 50) year -= 100
    if (year < thisYear - 50) year += 100
  } else if (values.year) return
  return isoDate(year, Number(values.month), Number(values.day))
}

const inOrder = (order: DateField[], numbers: string[]) =>
  Object.fromEntries(order.map((field, i) => [field, numbers[i]]))

/** Splits "12052026" or "120526" in the locale's order. */
function splitRun(run: string, order: DateField[]): string[] | undefined {
  if (run.length !== 8 && run.length !== 6) return
  let at = 0
  return order.map((field) => {
    const length = field === 'year' ? run.length - 4 : 2
    at += length
    return run.slice(at - length, at)
  })
}

interface ParseOptions {
  /** A date whose year counts for dates without one. By default today. */
  referenceDate?: string
}

/** Reads a date as people write it in the locale, in numbers or with the month's name. Returns it as ISO text. */
export function parseDate(
  written: string,
  locale?: string,
  { referenceDate = '' }: ParseOptions = {},
): string | undefined {
  let text = lower(toLatinDigits(withoutMarks(written).trim(), locale), locale)
  if (!text) return
  const { short, named } = patternsOf(locale)
  const { fields: numeric, separator } = datePattern(locale)
  const isDayFirstAfterYear = numeric[0] === 'year' && separator === '-' && numeric[1] !== 'month'
  if (!isDayFirstAfterYear && partsOf(text)?.date === text) return text
  const thisYear = Number.parseInt(referenceDate.slice(0, 4), 10) || new Date().getFullYear()

  const numbers: string[] = []
  let month: number | undefined
  // A name such as "tháng 12" isn't a single word.
  const composed = [...monthsOf(locale)].filter(
    ([name]) => /\p{L}/u.test(name) && /[^\p{L}\p{M}]/u.test(name),
  )
  for (const [name, number] of composed.toSorted(([a], [b]) => b.length - a.length)) {
    const at = wordIndex(text, name)
    if (at < 0) continue
    month = number
    text = `${text.slice(0, at)} ${text.slice(at + name.length)}`
    break
  }
  for (const token of text.match(/\d+|\p{L}[\p{L}\p{M}.]*/gu) ?? []) {
    if (/^\d/.test(token)) {
      numbers.push(token)
      continue
    }
    const word = token.replace(/\.$/, '')
    const found = month === undefined ? monthFromName(word, locale) : undefined
    if (found) month = found
    else if (!otherWordsOf(locale).has(word)) return
  }

  if (month !== undefined) {
    if (numbers.length < 1 || numbers.length > 2) return
    for (const order of [named.order, numeric]) {
      const others = order.filter((field) => field !== 'month' && (numbers.length > 1 || field === 'day'))
      const date = dateFrom({ ...inOrder(others, numbers), month: String(month) }, locale, thisYear)
      if (date) return date
    }
    return
  }
  if (numbers.length === 1) {
    const split = splitRun(numbers[0]!, numeric)
    return split && dateFrom(inOrder(numeric, split), locale, thisYear)
  }
  if (numbers.length !== 2 && numbers.length !== 3) return
  const typed = /\d(\D+)\d/.exec(text)?.[1]?.trim()
  const order = typed === short.separator && typed !== separator.trim() ? short.order : numeric
  const fields = numbers.length === 3 ? order : order.filter((field) => field !== 'year')
  return dateFrom(inOrder(fields, numbers), locale, thisYear)
}
