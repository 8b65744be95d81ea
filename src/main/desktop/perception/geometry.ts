import type { Rectangle } from '../../../platform/screen.ts'
import type { Frame } from '../../../shared/desktop/frame.ts'
import { asObject } from '../../../shared/util/json.ts'

/** A changed area of the screen: x, y, width and height in global points. */
export type DirtyRect = readonly [number, number, number, number]

export const isDirtyRect = (value: unknown): value is DirtyRect =>
  Array.isArray(value) && value.length === 4 && value.every(Number.isFinite)

export function parseBounds(value: unknown): Rectangle | null {
  const { x, y, width, height } = (asObject(value) ?? {}) as unknown as Rectangle
  return [x, y, width, height].every(Number.isFinite) ? { x, y, width, height } : null
}

/** The right and bottom edges belong to the neighbouring display. */
export function centreOnDisplay({ x, y, w, h }: Frame, display: Rectangle): boolean {
  const [left, top] = [x + w / 2 - display.x, y + h / 2 - display.y]
  return left >= 0 && top >= 0 && left < display.width && top < display.height
}

export const rectKey = (rect: readonly number[]): string => rect.map(Math.round).join(',')
