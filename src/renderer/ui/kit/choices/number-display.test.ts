/*
 * Checks `displayOptions` and `formatNumber` together, with the language fixed in each row so that
 * the expected separators and signs don't depend on the machine.
 */
import { expect, it } from 'vitest'
import { displayOptions, formatNumber } from './number-display.ts'

it.each([
  { format: { style: 'percent' }, step: 0.001, value: 0.125, locale: 'en', shown: '12.5%' },
  { format: { style: 'percent' }, step: 0.01, value: 0.12, locale: 'en', shown: '12%' },
  { format: undefined, step: 0.00001, value: 0.12345, locale: 'de', shown: '0,12345' },
  { format: { maximumFractionDigits: 0 }, step: 0.1, value: 1.2, locale: 'en', shown: '1' },
  // The language has a word for two hours, which has no sign.
  {
    format: { style: 'unit', unit: 'hour', unitDisplay: 'long' },
    step: 1,
    value: -2,
    locale: 'ar',
    shown: '\u200e-ساعتان',
  },
  { format: undefined, step: 1, value: Number.NaN, locale: 'en', shown: '' },
] as const)('shows $value in $locale as "$shown" with steps of $step', ({ format, step, value, ...rest }) => {
  expect(formatNumber(value, rest.locale, displayOptions(format, step))).toBe(rest.shown)
})
