/**
 * Holds the functions and constants that formulas look up by lower-case name, with bounds that
 * keep a huge argument from recursing or looping for long. 171! already exceeds the largest
 * double.
 */
const LARGEST_FINITE_FACTORIAL = 170
/**
 * Beyond this many steps even the smallest case, choose(2202, 1101), overflows to infinity.
 */
const MAX_CHOOSE_STEPS = 1100

const isCount = (n: number) => Number.isInteger(n) && n >= 0

function factorial(n: number): number {
  if (!isCount(n)) return Number.NaN
  if (n > LARGEST_FINITE_FACTORIAL) return Number.POSITIVE_INFINITY
  return n < 2 ? 1 : n * factorial(n - 1)
}

function choose(n: number, k: number): number {
  if (!isCount(n) || !isCount(k)) return Number.NaN
  if (k > n) return 0
  const steps = Math.min(k, n - k)
  if (steps > MAX_CHOOSE_STEPS) return Number.POSITIVE_INFINITY
  let ways = 1
  // Multiplying before dividing keeps small results whole: choose(5, 2) goes 1·4/1 = 4, then 4·5/2
  // = 10.
  for (let step = 1; step <= steps; step++) ways = (ways * (n - steps + step)) / step
  return Math.round(ways)
}

const FROM_MATH = 'abs sqrt cbrt exp pow log2 log10 sin cos tan asin acos atan floor ceil min max hypot'

/** The functions of the formula language, by lower-case name. */
export const FUNCS = new Map<string, (...args: number[]) => number>([
  ...FROM_MATH.split(' ').map((name) => [name, Math[name as 'max']] as const),
  ['ln', Math.log],
  ['log', (x, base = 10) => (base === 10 ? Math.log10(x) : Math.log2(x) / Math.log2(base))],
  ['round', (x, digits = 0) => Math.round(x * 10 ** digits) / 10 ** digits],
  ['fact', factorial],
  ['choose', choose],
])

export const CONSTS = new Map([
  ['pi', Math.PI],
  ['e', Math.E],
])
