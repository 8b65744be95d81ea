/*
 * Checks the decimals that `displayOptions` picks by formatting real numbers with its result.
 */
import { expect, it } from 'vitest'
import { displayOptions } from './display-options.ts'

// A step of 0.001 has three decimals, less two for a percent, so 0.125 keeps one and shows as
// 12.5%.
it.each([
  { format: { style: 'percent' }, step: 0.001, value: 0.125, shown: '12.5%' },
  { format: { style: 'percent' }, step: 0.01, value: 0.12, shown: '12%' },
  { format: undefined, step: 0.00001, value: 0.12345, shown: '0.12345' },
  { format: { maximumFractionDigits: 0 }, step: 0.1, value: 1.2, shown: '1' },
] as const)('shows $value as $shown with steps of $step', ({ format, step, value, shown }) => {
  expect(new Intl.NumberFormat('en', displayOptions(format, step)).format(value)).toBe(shown)
})
