import { clamp } from '../../../../shared/util/clamp.ts'

/** The values min, min + step, min + 2 * step and so on, up to `max`. Without a positive step, every value between. */
export interface ValueRange {
  min: number
  max: number
  step: number
  /** By default ten steps. */
  largeStep?: number | undefined
  /** By default one step. */
  smallStep?: number | undefined
  /** The least distance between two thumbs, in steps. */
  minStepsBetweenThumbs?: number | undefined
}

export interface ThumbBounds {
  lower: number
  upper: number
}

type Move = { bound: 'min' | 'max' } | { direction: 1 | -1; size: 'small' | 'step' | 'large' }

interface KeyRules {
  orientation?: 'horizontal' | 'vertical'
  dir?: 'ltr' | 'rtl'
  /** The arrows that count. */
  arrows?: 'all' | 'horizontal' | 'vertical'
}

type ValueKey = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'altKey' | 'isComposing'>

/** Returns the move that a key stands for in a control that shows a value, or null for another key. */
export function stepFromKey(
  { key, shiftKey, altKey, isComposing }: ValueKey,
  { orientation = 'horizontal', dir = 'ltr', arrows = 'all' }: KeyRules = {},
): Move | null {
  if (isComposing) return null
  if (key === 'Home') return { bound: 'min' }
  if (key === 'End') return { bound: 'max' }
  if (key === 'PageUp') return { direction: 1, size: 'large' }
  if (key === 'PageDown') return { direction: -1, size: 'large' }
  const size = shiftKey ? 'large' : altKey ? 'small' : 'step'
  const isVertical = key === 'ArrowUp' || key === 'ArrowDown'
  const isHorizontal = key === 'ArrowLeft' || key === 'ArrowRight'
  if (isVertical && arrows !== 'horizontal') return { direction: key === 'ArrowUp' ? 1 : -1, size }
  if (!isHorizontal || arrows === 'vertical') return null
  const isReversed = dir === 'rtl' && orientation === 'horizontal'
  return { direction: (key === 'ArrowRight') === isReversed ? -1 : 1, size }
}

/** The number of decimals with which JavaScript writes a number, also as 1e-7. */
export function decimalsOf(value: number): number {
  const [, fraction = '', exponent = '0'] = /(?:\.(\d+))?(?:e([+-]\d+))?$/.exec(String(value))!
  return Math.max(fraction.length - Number(exponent), 0)
}

const hasGrid = ({ step }: ValueRange) => step > 0

/** A count of steps, without the rounding error of a division. */
function stepsTo(value: number, { min, step }: ValueRange): number {
  const steps = (value - min) / step
  const whole = Math.round(steps)
  return Math.abs(steps - whole) < 1e-9 * Math.max(1, Math.abs(steps)) ? whole : steps
}

const valueAtStep = (steps: number, { min, step }: ValueRange) =>
  Number((min + steps * step).toFixed(Math.min(Math.max(decimalsOf(min), decimalsOf(step)), 100)))

/** The highest value on the grid. */
export const gridMaximum = (range: ValueRange) =>
  hasGrid(range) ? valueAtStep(Math.floor(stepsTo(range.max, range)), range) : range.max

const limited = (value: number, range: ValueRange) => clamp(value, range.min, gridMaximum(range))

/** The nearest value on the grid. */
export const snapToGrid = (value: number, range: ValueRange) =>
  limited(hasGrid(range) ? valueAtStep(Math.round(stepsTo(value, range)), range) : value, range)

/** Goes `steps` values along the grid. From a value between two others, the first step leads to the next one. */
export function stepValue(value: number, steps: number, range: ValueRange): number {
  if (!hasGrid(range)) return limited(value + steps, range)
  const position = stepsTo(value, range)
  const from = steps > 0 ? Math.floor(position) : Math.ceil(position)
  return limited(valueAtStep(from + steps, range), range)
}

export function stepOnGrid(value: number, move: Exclude<Move, { bound: string }>, range: ValueRange): number {
  const { direction, size } = move
  const { step, largeStep = 10 * step, smallStep } = range
  if (size === 'large') return snapToGrid(value + direction * largeStep, range)
  return stepValue(value, direction, size === 'small' && smallStep ? { ...range, step: smallStep } : range)
}

/** The bounds of a thumb whose neighbours have these values. */
export function boundsBetween(
  before: number | undefined,
  after: number | undefined,
  range: ValueRange,
): ThumbBounds {
  const { min, step, minStepsBetweenThumbs = 0 } = range
  const gap = minStepsBetweenThumbs * step
  const greatest = gridMaximum(range)
  const lower = limited(before === undefined ? min : before + gap, range)
  return { lower, upper: clamp(after === undefined ? greatest : after - gap, lower, greatest) }
}

interface KeyTargetOptions {
  shiftKey?: boolean
  rtl?: boolean
  orientation?: 'horizontal' | 'vertical'
}

/** Returns the value to which a key leads from `value`, or null for a key that isn't for values. */
export function keyTarget(
  key: string,
  { shiftKey = false, rtl = false, orientation = 'horizontal' }: KeyTargetOptions,
  value: number,
  bounds: ThumbBounds,
  range: ValueRange,
): number | null {
  const pressed = { key, shiftKey, altKey: false, isComposing: false }
  const move = stepFromKey(pressed, { orientation, dir: rtl ? 'rtl' : 'ltr' })
  if (!move) return null
  if ('bound' in move) return move.bound === 'min' ? bounds.lower : bounds.upper
  return stepOnGrid(value, move, range)
}
