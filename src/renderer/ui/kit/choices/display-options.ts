import { decimalsOf } from './slider-values.ts'

/** Formats numbers with as many decimals as a step needs, unless the format says how many. */
export function displayOptions(format: Intl.NumberFormatOptions = {}, step = 1): Intl.NumberFormatOptions {
  if (format.maximumFractionDigits !== undefined || format.maximumSignificantDigits !== undefined)
    return format
  // A hundredth is a whole percent.
  const ofStep = decimalsOf(step) - (format.style === 'percent' ? 2 : 0)
  const usual = new Intl.NumberFormat(undefined, format).resolvedOptions().maximumFractionDigits ?? 0
  return { ...format, maximumFractionDigits: Math.max(format.minimumFractionDigits ?? 0, ofStep, usual) }
}
