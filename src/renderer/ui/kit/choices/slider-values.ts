export interface SliderRange {
  min: number
  max: number
  step: number
  /** The least distance between two thumbs. */
  gap: number
}

export const decimalsOf = (value: number) => /\.(\d+)$/.exec(String(value))?.[1]?.length ?? 0

/** The highest value that steps from `min` lead to. */
const highestOf = ({ min, max, step }: SliderRange) => min + Math.floor((max - min) / step + 1e-9) * step

/** The nearest value that steps from `min` lead to, without the noise of decimal sums. */
function onGrid(value: number, range: SliderRange): number {
  const { min, step } = range
  const snapped = min + Math.round((value - min) / step) * step
  const bounded = Math.min(Math.max(snapped, min), highestOf(range))
  return Number(bounded.toFixed(Math.max(decimalsOf(step), decimalsOf(min))))
}

/** The values that a thumb may take between its neighbours. */
export function boundsOf(values: readonly number[], index: number, range: SliderRange): [number, number] {
  const [before, after] = [values[index - 1], values[index + 1]]
  const least = before === undefined ? range.min : before + range.gap
  const greatest = after === undefined ? highestOf(range) : after - range.gap
  return [least, Math.max(least, greatest)]
}

/** Moves one thumb as far as its neighbours allow. Returns the same list when nothing moves. */
export function moveThumb(values: readonly number[], index: number, to: number, range: SliderRange) {
  const [least, greatest] = boundsOf(values, index, range)
  const next = Math.min(Math.max(onGrid(to, range), least), greatest)
  return next === values[index] ? values : values.with(index, next)
}

/** Puts given values in order and onto the grid, each at its distance from the one before. */
export function normalizeValues(values: readonly number[], range: SliderRange): number[] {
  const sorted = values.map((value) => onGrid(value, range)).toSorted((a, b) => a - b)
  const highest = highestOf(range)
  let least = range.min
  return sorted.map((value, i) => {
    const room = (sorted.length - 1 - i) * range.gap
    const placed = Math.max(Math.min(value, highest - room), least)
    least = placed + range.gap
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
