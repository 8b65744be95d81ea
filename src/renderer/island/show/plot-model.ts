import type { PropsOf } from '../../../shared/answers/show/components.ts'
import { functionOf } from '../../../shared/answers/show/formula.ts'

export const W = 520
export const H = 190
export const PAD = { left: 8, right: 8, top: 10, bottom: 22 }

const MAX_SERIES = 4
const SAMPLES = 120
const CONTINUOUS_STEPS = 100

/** The variable that the formulas use, because programs often leave its name out. */
export const variableOf = ({ variable, series, from, to }: PropsOf<'Plot'>): string =>
  variable ||
  ['n', 'x', 't'].find((name) =>
    series.some(({ expr }) =>
      [from, (from + to) / 2, to].some((x) => !Number.isNaN(functionOf(expr, name)(x))),
    ),
  ) ||
  'n'

/** Samples a plot's curves and scales them into the chart's frame. Returns null when there is nothing to draw. */
export function plotModel(props: PropsOf<'Plot'>) {
  const [from, to] = [Math.min(props.from, props.to), Math.max(props.from, props.to)]
  const span = to - from
  const wholeSteps = Number.isInteger(from) && Number.isInteger(to) && span >= 8
  const level = (value: number) => (props.log ? Math.log10(value) : value)
  const evenXs = Array.from({ length: SAMPLES + 1 }, (_, index) => from + (span * index) / SAMPLES)

  const variable = variableOf(props)
  const sampled = props.series.slice(0, MAX_SERIES).map(({ label, expr }) => {
    const valueAt = functionOf(expr, variable)
    // A factorial, for one, has values only at whole numbers.
    const wholeOnly = wholeSteps && evenXs.every((x) => Number.isInteger(x) || Number.isNaN(valueAt(x)))
    const points = (wholeOnly ? evenXs.map(Math.round) : evenXs).map((x) => ({ x, value: valueAt(x) }))
    return { label, valueAt, points }
  })
  const values = sampled
    .flatMap(({ points }) => points.map(({ value }) => value))
    .filter((value) => Number.isFinite(level(value)))
  if (!(span > 0) || values.length === 0) return null

  const baseline = props.log ? [] : [0]
  const [low, high] = [Math.min(...values, ...baseline), Math.max(...values, ...baseline)]
  const xOf = (x: number) => PAD.left + ((x - from) / span) * (W - PAD.left - PAD.right)
  const yOf = (value: number) =>
    H -
    PAD.bottom -
    ((level(value) - level(low)) / (level(high) - level(low) || 1)) * (H - PAD.top - PAD.bottom)

  const curves = sampled.map(({ points, ...curve }) => {
    const ys = points.map(({ value }) => yOf(value))
    // The line breaks where the formula has no value.
    const path = points.flatMap(({ x }, at) =>
      Number.isFinite(ys[at]) ? `${Number.isFinite(ys[at - 1]) ? 'L' : 'M'}${xOf(x)},${ys[at]}` : [],
    )
    return { ...curve, path: path.join('') }
  })
  return { from, to, low, high, step: wholeSteps ? 1 : span / CONTINUOUS_STEPS, curves, xOf, yOf }
}
