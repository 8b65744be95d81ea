/** Validates the model's input to the toolset. Each check throws the text that the model is given. */
import { ToolError } from '@anthropic-ai/sdk/helpers/beta/toolsets/index'
import { plainCombo } from '../../../../shared/desktop/keys.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { isNumberList, isPoint, type Point } from './members.ts'

export const MEMBER_LIMITS = {
  scrollAmount: 50,
  typeChars: 10_000,
  keyChars: 60,
  keyRepeat: 100,
  holdKeySeconds: 30,
  waitSeconds: 60,
}

/**
 * No names are captured here, because the pattern is only used to test whole strings.
 */
const MODIFIER = '(?:shift|ctrl|control|alt|option|cmd|command|super|meta|fn)'
/**
 * Anchored at both ends, so "ctrl + shift" passes and "ctrl+c" does not: one ordinary key makes
 * the whole text invalid.
 */
const MODIFIER_RE = new RegExp(`^${MODIFIER}(?:\\s*\\+\\s*${MODIFIER})*$`, 'i')
const MODEL_IMAGE_EDGE_MAX = 2576

export interface ImageSize {
  width: number
  height: number
}

/**
 * The return type `never` lets the checks below narrow their values after a call, without a
 * `return` or an `else`.
 */
export function refuse(reason: string): never {
  throw new ToolError(`Not executed: ${reason}`)
}

/**
 * A missing edge counts as 0, so an image whose size is unknown passes.
 */
export const fitsModelImage = ({ width = 0, height = 0 }: Partial<ImageSize>): boolean =>
  Math.max(width, height) <= MODEL_IMAGE_EDGE_MAX

/**
 * The far edges are outside: with a width of 100, x = 99.5 is inside and x = 100 is not.
 */
export const isInside = ([x, y]: Point, { width, height }: ImageSize): boolean =>
  x >= 0 && y >= 0 && x < width && y < height

/**
 * The shape is checked before the size, so a malformed point is reported as such even when there
 * is no screenshot yet.
 */
export function checkPoint(value: unknown, size: ImageSize | null, field = 'coordinate'): Point {
  if (!isPoint(value)) refuse(`${field} must be [x, y] in screenshot pixels.`)
  if (!size) refuse('take a screenshot first.')
  if (isInside(value, size)) return value
  refuse(`[${value.map(Math.round).join(', ')}] is outside the ${size.width}x${size.height} screenshot.`)
}

export function checkRegion(value: unknown, size: ImageSize | null): [number, number, number, number] {
  if (!isNumberList(value, 4)) refuse('region must be [x0, y0, x1, y1] in screenshot pixels.')
  if (!size) refuse('take a screenshot first.')
  // The defaults only satisfy the types; `isNumberList` has already proved that there are four
  // finite numbers.
  const [x0 = 0, y0 = 0, x1 = 0, y1 = 0] = value
  // Unlike a point, a region may touch the far edges: in a 100x50 screenshot [0, 0, 100, 50]
  // passes. The strict order of the corners refuses an empty region.
  if (x0 >= 0 && x0 < x1 && x1 <= size.width && y0 >= 0 && y0 < y1 && y1 <= size.height)
    return [x0, y0, x1, y1]
  refuse(
    `the region must lie inside the ${size.width}x${size.height} screenshot, top-left before bottom-right.`,
  )
}

/** Returns the executor's `text` field, which is absent without modifiers. */
export function checkModifiers(text: unknown): { text?: string } {
  if (text === undefined || text === null || text === '') return {}
  const modifiers = trimmedText(text)
  if (!MODIFIER_RE.test(modifiers)) refuse('text must be modifier keys such as shift or ctrl+shift.')
  return { text: modifiers }
}

export function checkKey(text: unknown, refusal: string): string {
  const key = plainCombo(trimmedText(text))
  // An empty key and one that is too long get the same refusal, worded by the caller.
  return key && key.length <= MEMBER_LIMITS.keyChars ? key : refuse(refusal)
}

export function checkCount(value: unknown, field: string, max: number): number {
  const isValid = typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= max
  return isValid ? value : refuse(`${field} must be a whole number from 1 to ${max}.`)
}

export function checkDuration(value: unknown, max: number): number {
  // Fractions such as 0.5 pass. NaN fails both comparisons, and Infinity exceeds the maximum.
  const isValid = typeof value === 'number' && value > 0 && value <= max
  return isValid ? value : refuse(`duration must be more than 0 and at most ${max} seconds.`)
}
