/*
 * Checks the formula language from written text to displayed figure. The first table goes through
 * evalExpr, which turns errors into NaN and so into a dash; the refusals call parseExpr and run
 * directly, because only there does the reason survive.
 */
import { expect, test } from 'vitest'
import { formatNumber, formatResult } from './format-number.ts'
import { evalExpr, functionOf, parseExpr, run } from './formula.ts'

// Blanks decide what a comma means: "max(1,200)" has two arguments, while the blank in "max(1,200,
// 900)" makes the first comma group digits.
test.each([
  ['2^3^2', '512'],
  ['-2^2', '−4'],
  ['2^-1', '0.50'],
  ['10 − 4 - 3', '3'],
  ['3·4 ÷ 8', '1.5'],
  ['7 % -3', '1'],
  ['15% × $1,200', '180'],
  ['max(1,200)', '200'],
  ['max(1,200, 900)', '1,200'],
  ['sqrt(1,600)', '40'],
  ['200 * 5% − 3', '7'],
  ['1,000 * (1 + 5%)', '1,050'],
  ['100 * (5% + 3%)', '8'],
  ['100 + 10%', '—'],
  ['2π·3² − √(16)', '52.55'],
  ['√16 + 2√9', '10'],
  ['3(4+1)', '15'],
  ['2 PI', '6.28'],
  ['Max(1, choose(52, 5))', '2.6 million'],
  ['150.7', '151'],
  ['1234.5', '1,235'],
  ['0.0123', '0.012'],
  ['4.2e17', '4.2 × 10^17'],
  ['-1/0', '−∞'],
  ['fact(1e9)', '∞'],
  ['0/0', '—'],
  ['alert(1)', '—'],
])('shows %s as %s', (formula, shown) => {
  expect(formatNumber(evalExpr(formula))).toBe(shown)
})

test.each([
  [2394.79, 0, '2,394.79'],
  [2394.5, 0, '2,394.5'],
  [2394.5, 2, '2,394.50'],
  [42, 2, '42'],
  [0.0042, 2, '0.0042'],
  [2_598_960, 2, '2.6 million'],
])('keeps the cents of the result %s, with at least %s decimals', (value, decimals, shown) => {
  expect(formatResult(value, decimals)).toBe(shown)
})

// The title uses %#, the index of the case, which keeps the 100,000 brackets out of the test's
// name.
test.each([
  [' ', 'empty or too long'],
  ['('.repeat(100_000), 'empty or too long'],
  ['2 3', 'unexpected "3"'],
  ['2 +', 'unexpected "end"'],
  ['(1+2', 'missing )'],
  ['max(1, 2', 'missing ) after arguments'],
  ['constructor(1)', 'unknown name "constructor"'],
  ['__proto__', 'unknown name "__proto__"'],
])('refuses formula %# with its reason', (formula, message) => {
  expect(() => run(parseExpr(formula))).toThrow(message)
})

test('a variable hides the constant of its name, and a wrong one gives NaN', () => {
  // "2e" without digits after it is no exponent, so this is 2 · e · (1+1), with e = 3.
  expect([functionOf('2e(1+1)', 'e')(3), functionOf('2x', 'n')(3)]).toEqual([12, Number.NaN])
})
