/*
 * Turns a slider's options into settings with defaults, and its state into values, shares and
 * inline styles. A value is either a number or a list; listOf opens both into a list for the
 * arithmetic, and shapedLike gives the result its former shape again. Styles come from shares
 * between 0 and 1, so thumbs and indicator follow the bounds without measuring the track.
 */
import type { NumberFormat } from './number-display.ts'
import { normalizeValues } from './slider-values.ts'
import type { ValueRange } from './value-steps.ts'

/** One number, or one for each thumb. */
export type SliderValue = number | readonly number[]

export interface SliderSettings {
  value?: SliderValue | undefined
  defaultValue?: SliderValue | undefined
  min?: number | undefined
  max?: number | undefined
  step?: number | undefined
  largeStep?: number | undefined
  minStepsBetweenThumbs?: number | undefined
  orientation?: 'horizontal' | 'vertical' | undefined
  disabled?: boolean | undefined
  readOnly?: boolean | undefined
  required?: boolean | undefined
  name?: string | undefined
  form?: string | undefined
  format?: NumberFormat | undefined
  locale?: string | undefined
}

export interface SliderState extends ValueRange {
  value: SliderValue
  /** What a form reset returns to. */
  initial: SliderValue
  orientation: 'horizontal' | 'vertical'
  disabled: boolean
  readOnly: boolean
  required: boolean
  name: string | undefined
  form: string | undefined
  format: NumberFormat | undefined
  locale: string | undefined
  /**
   * Set from the fieldsets around the native inputs. It is kept apart from disabled because
   * settingsOf leaves it out, so syncing the options doesn't overwrite it.
   */
  formDisabled: boolean
  /** The thumb that a gesture moves. */
  active: number | null
  /** The thumb that moved last. It lies above the others. */
  last: number | null
}

export const settingsOf = (options: SliderSettings) => {
  const {
    min = 0,
    max = 100,
    step = 1,
    largeStep,
    minStepsBetweenThumbs,
    orientation = 'horizontal',
  } = options
  const { disabled = false, readOnly = false, required = false, name, form, format, locale } = options
  const range = { min, max, step, largeStep, minStepsBetweenThumbs }
  return { ...range, orientation, disabled, readOnly, required, name, form, format, locale }
}

/**
 * A list is handed on as the same array, not a copy, so nothing may write to the result.
 */
export const listOf = (given: SliderValue) => (typeof given === 'number' ? [given] : given)
/** Gives a list of thumb values the shape that the page's value has. */
export const shapedLike = (like: SliderValue, list: readonly number[]): SliderValue =>
  typeof like === 'number' ? list[0]! : list

/**
 * NaN and infinities become the minimum before the values are sorted, snapped and spaced. A number
 * stays a number: NaN from 0 to 100 gives 0, while [60, 50] gives [50, 60].
 */
export function normalizeValue(given: SliderValue, range: ValueRange): SliderValue {
  const numbers = listOf(given).map((each) => (Number.isFinite(each) ? each : range.min))
  return shapedLike(given, normalizeValues(numbers, range))
}

export const isDisabled = ({ disabled, formDisabled }: SliderState) => disabled || formDisabled
/**
 * Read-only counts as locked but not as disabled: the value holds, yet the slider still takes the
 * focus and its keys.
 */
export const isLocked = (state: SliderState) => isDisabled(state) || state.readOnly
export const thumbValuesOf = (state: SliderState) => listOf(state.value)

/** How far a value lies between the bounds, from 0 to 1. */
export const shareOf = (each: number, { min, max }: ValueRange) =>
  max > min ? (each - min) / (max - min) : 0
const percent = (share: number) => `${Number((share * 100).toFixed(4))}%`

/** Centres a thumb on its value with automatic margins, so that a page that reads right to left mirrors it. */
export function thumbStyle({ orientation, active, last }: SliderState, index: number, share: number): string {
  const position = percent(share)
  // The two insets cancel out, which leaves an area as long as the track with its middle on the
  // value. At 25% it runs from -25% to 75%, and the automatic margins centre the thumb there.
  const [start, end] = [`calc(${position} - 50%)`, `calc(50% - ${position})`]
  const inset =
    orientation === 'vertical'
      ? `bottom:${start};top:${end};inset-inline:0`
      : `inset-inline-start:${start};inset-inline-end:${end};inset-block:0`
  // The thumb in a gesture lies above the one that moved last, so of overlapping thumbs the latest
  // stays in reach.
  const layer = index === active ? ';z-index:2' : index === last ? ';z-index:1' : ''
  return `position:absolute;margin:auto;${inset}${layer};--slider-thumb-position:${position}`
}

export function indicatorStyle(state: SliderState): string {
  const shares = thumbValuesOf(state).map((each) => shareOf(each, state))
  // With one thumb the indicator starts at the minimum, with several it spans the first to the
  // last: 20 and 60 of 100 give a start of 20% and a size of 40%.
  const from = shares.length > 1 ? shares[0]! : 0
  const [start, size] = [percent(from), percent(shares.at(-1)! - from)]
  const box =
    state.orientation === 'vertical'
      ? `bottom:${start};height:${size};inset-inline:0`
      : `inset-inline-start:${start};width:${size};inset-block:0`
  return `position:absolute;${box};--slider-indicator-start:${start};--slider-indicator-size:${size}`
}
