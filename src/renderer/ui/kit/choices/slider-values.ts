import { clamp } from '../../../../shared/util/clamp.ts'
import { boundsBetween, gridMaximum, snapToGrid, type ValueRange } from './value-steps.ts'

/** The values that a thumb may take between its neighbours. */
export const boundsOf = (values: readonly number[], index: number, range: ValueRange) =>
  boundsBetween(values[index - 1], values[index + 1], range)

/** Moves one thumb as far as its neighbours allow. Returns the same list when nothing moves. */
export function moveThumb(values: readonly number[], index: number, to: number, range: ValueRange) {
  const { lower, upper } = boundsOf(values, index, range)
  const next = clamp(snapToGrid(to, range), lower, upper)
  return next === values[index] ? values : values.with(index, next)
}

/** Puts given values in order and onto the grid, each at its distance from the one before. */
export function normalizeValues(values: readonly number[], range: ValueRange): number[] {
  const gap = (range.minStepsBetweenThumbs ?? 0) * range.step
  const sorted = values.map((value) => snapToGrid(value, range)).toSorted((a, b) => a - b)
  const highest = gridMaximum(range)
  let least = range.min
  return sorted.map((value, i) => {
    const room = (sorted.length - 1 - i) * gap
    const placed = Math.max(Math.min(value, highest - room), least)
    least = placed + gap
    return placed
  })
}

/**
 * The thumb that a press on the track moves. Of several thumbs in one place it is the one that can go there; a press
 * exactly on them decides nothing.
 */
export function thumbForPress(values: readonly number[], pressed: number): number | undefined {
  const distances = values.map((value) => Math.abs(value - pressed))
  const nearest = distances.indexOf(Math.min(...distances))
  const place = values[nearest]!
  if (values.lastIndexOf(place) === nearest) return nearest
  if (pressed === place) return
  return pressed > place ? values.lastIndexOf(place) : nearest
}
