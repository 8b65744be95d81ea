/*
 * Checks arithmeticAsk from the raw ask to the shown expression, the value and the spoken
 * sentence. The first table holds asks that are answered here, and the second those that must
 * return null.
 */
import { expect, test } from 'vitest'
import { arithmeticAsk } from './ask.ts'

// Among the rules pinned here, powers group from the right: 2^3^2 is 2^9, or 512. "20% off 80" is
// rewritten to 80 - 20% of 80.
test.each([
  ["Hey Jarn, what's twelve times fourteen?", '12 × 14 = 168', 'One hundred sixty eight.'],
  ['15 percent of 80', '15% of 80 = 12', 'Twelve.'],
  ["what's 20% off 80", '80 - 20% of 80 = 64', 'Sixty four.'],
  ['whats an 18 percent tip on 50', '18% of 50 = 9', 'Nine.'],
  ['18% tip on $50', '18% of 50 = 9', 'Nine.'],
  ['half of 90', '90 ÷ 2 = 45', 'Forty five.'],
  ['two times pi', '2π ≈ 6.283185', 'About six point two eight.'],
  ['one hundred and five plus twenty-one', '105 + 21 = 126', 'One hundred twenty six.'],
  ['five and three', '5 + 3 = 8', 'Eight.'],
  ['a million over 8,000', '1000000 ÷ 8000 = 125', 'One hundred twenty five.'],
  ['1 - 2x(3 + .5) =', '1 - 2 × (3 + 0.5) = -6', 'Negative six.'],
  ['2^3^2', '2^3^2 = 512', 'Five hundred twelve.'],
  ['-2^2', '(-2)^2 = 4', 'Four.'],
  ['negative 3 squared', '-3² = -9', 'Negative nine.'],
  ['the square root of 2.25', '√2.25 = 1.5', 'One point five.'],
  ['0.1 + 0.2 - 0.3', '0.1 + 0.2 - 0.3 = 0', 'Zero.'],
  ['1/8000', '1 ÷ 8000 = 0.000125', '0.000125.'],
  ['100000 * 100000', '100000 × 100000 = 10000000000', '10000000000.'],
])('answers %j with %j', (ask, expr, spoken) => {
  // The expected value is the last word of the expression, so a rounded result is returned as
  // shown: 6.283185 for 2π.
  expect(arithmeticAsk(ask)).toEqual({ expr, spoken, value: Number(expr.split(' ').at(-1)) })
})

// 10^15 fails because the magnitude must stay below 1e15.
test.each([
  '5',
  '10% of 1.000',
  '2.500 * 3',
  '2 divided into 10',
  'pi',
  'plus 5',
  '10 divided by 0',
  'square root of negative 4',
  '10^15',
  '(1 + 2',
  '5 less than 8',
  '3 + 5!',
  '1,5 + 2',
  '555-1234',
  '5/6/24',
  '12-25-2026',
  'nineteen eighty four plus one',
  '2 plus 2 apples',
  'half 7',
  '$5 + £3',
  '€1.500 + €200',
  `1${'+1'.repeat(31)}`,
])('leaves %j to the planner', (ask) => {
  expect(arithmeticAsk(ask)).toBeNull()
})
