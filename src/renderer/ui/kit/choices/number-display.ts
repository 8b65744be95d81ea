import { remembered, validLocale } from '../dates/locale.ts'
import { decimalsOf } from './value-steps.ts'

export type NumberFormat = Intl.NumberFormatOptions | ((value: number) => string)

interface FormatterKey {
  locale: string | undefined
  format: Intl.NumberFormatOptions
}

const formatterOf = remembered(
  ({ locale, format }: FormatterKey) => new Intl.NumberFormat(validLocale(locale), format),
)

/** Formats numbers with as many decimals as a step needs, unless the format says how many. */
export function displayOptions(format: Intl.NumberFormatOptions = {}, step = 1): Intl.NumberFormatOptions {
  if (format.maximumFractionDigits !== undefined || format.maximumSignificantDigits !== undefined)
    return format
  // A hundredth is a whole percent.
  const ofStep = decimalsOf(step) - (format.style === 'percent' ? 2 : 0)
  const usual = formatterOf({ locale: undefined, format }).resolvedOptions().maximumFractionDigits ?? 0
  return { ...format, maximumFractionDigits: Math.max(format.minimumFractionDigits ?? 0, ofStep, usual) }
}

/** Shows a number in the user's language, or in that of `locale`. What isn't a number shows as nothing. */
export function formatNumber(value: number | null, locale?: string, format: NumberFormat = {}): string {
  if (value === null || !Number.isFinite(value)) return ''
  if (typeof format === 'function') return format(value)
  const formatter = formatterOf({ locale, format })
  const parts = formatter.formatToParts(value)
  const text = parts.map((part) => part.value).join('')
  if (value >= 0 || parts.some(({ type }) => type === 'integer')) return text
  // Some languages have a word for two of a unit, and leave out the sign with the number.
  const three = formatter.formatToParts(-3)
  const sign = three.slice(0, three.findIndex(({ type }) => type === 'minusSign') + 1)
  return sign.map((part) => part.value).join('') + text
}
