/*
 * Presses each row's keys on a fresh calculator and checks the final display, covering precedence,
 * deletion, percent, replaced operators, errors and going on after a result.
 */
import { expect, test } from 'vitest'
import { Calculation } from './calculation.ts'

test.each([
  ['2 + 3 × 4 =', '14'],
  ['2 × 3 + 4 =', '10'],
  ['1 2 ⌫ . 5 . 2 =', '1.52'],
  ['. 1 + . 2 =', '0.3'],
  ['5 + × 3 =', '15'],
  ['2 + 5 0 % + 1 =', '3.5'],
  ['7 ± ⌫ 4 =', '4'],
  ['8 − 9 =', '−1'],
  ['1 ÷ 0 =', 'Error'],
  ['1 ÷ 0 = C 6 =', '6'],
  ['2 + 3 = 4', '4'],
  ['2 + 3 = + 4 =', '9'],
])('%s shows %s', (keys, display) => {
  const calculation = new Calculation()
  for (const key of keys.split(' ')) calculation.press(key)
  expect(calculation.display).toBe(display)
})
