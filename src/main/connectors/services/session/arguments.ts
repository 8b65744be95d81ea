import { clamp } from '../../../../shared/util/clamp.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { ToolFailure } from './failures.ts'

/** The nearest whole number from 1 to `most`; `fallback` for anything but a finite number. */
export const countOr = (value: unknown, fallback: number, most: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? clamp(Math.round(value), 1, most) : fallback

/** Refuses a text that is too long. Cutting it would write something else than the user approved. */
export function writtenText(value: unknown, what: string, maxChars: number): string {
  const text = textOr(value, '')
  if (text.length <= maxChars) return text
  throw new ToolFailure(
    `The ${what} has ${text.length} characters, and at most ${maxChars} fit. Nothing was sent; it has to be shortened first.`,
  )
}
