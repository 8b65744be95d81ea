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
  return typeof format === 'function' ? format(value) : formatterOf({ locale, format }).format(value)
}
