import { dateFormatter, labelOf, remembered, validLocale, withoutMarks } from './locale.ts'

export type DateField = 'year' | 'month' | 'day'

export const NUMERIC = { year: 'numeric', month: 'numeric', day: 'numeric' } as const

export const isDateField = (type: string): type is DateField => ['year', 'month', 'day'].includes(type)

/** How a locale writes dates in numbers. */
interface DatePattern {
  /** The order of the fields. */
  fields: DateField[]
  /** What stands between the first two fields. */
  separator: string
  /** Such as "MM/DD/YYYY", with the letters of the locale's own language. */
  placeholder: string
  /** The last day of this year. */
  example: string
}

const LETTERS = { year: 'Y', month: 'M', day: 'D' }

/** The first letter of a field's name, or the English one where letters have no case. */
function letterOf(type: DateField, locale: string | undefined): string {
  const [first = ''] = labelOf({ type, locale })
  const tag = validLocale(locale)
  const letter = first.toLocaleUpperCase(tag)
  return letter === first.toLocaleLowerCase(tag) ? LETTERS[type] : letter
}

export const datePattern = remembered((locale: string | undefined): DatePattern => {
  const lastDay = Date.UTC(new Date().getFullYear(), 11, 31)
  const parts = dateFormatter({ locale, options: NUMERIC })
    .formatToParts(lastDay)
    .map(({ type, value }) => ({ type, text: withoutMarks(value) }))
  const first = parts.findIndex(({ type }) => isDateField(type))
  return {
    fields: parts.map(({ type }) => type).filter(isDateField),
    separator: parts[first + 1]?.text ?? '',
    placeholder: parts
      .map(({ type, text }) =>
        isDateField(type) ? letterOf(type, locale).repeat(type === 'year' ? 4 : 2) : text,
      )
      .join(''),
    example: parts.map(({ text }) => text).join(''),
  }
})
