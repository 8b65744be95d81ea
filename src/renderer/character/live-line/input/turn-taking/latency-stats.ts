/** Interpolates between neighbours. NaN for an empty list. */
function percentile(sorted: readonly number[], p: number): number {
  const position = ((sorted.length - 1) * p) / 100
  const [below = Number.NaN, above = Number.NaN] = [sorted[Math.floor(position)], sorted[Math.ceil(position)]]
  return below + (above - below) * (position - Math.floor(position))
}

/** Statistics of the finite values. Without any, `n` is 0 and the rest is NaN. */
export function computeLatencyStats(values: readonly (number | null)[]) {
  const sorted = values.filter((value): value is number => Number.isFinite(value)).sort((a, b) => a - b)
  return {
    n: sorted.length,
    mean: sorted.reduce((sum, value) => sum + value, 0) / sorted.length,
    p50: percentile(sorted, 50),
    p95: percentile(sorted, 95),
    min: percentile(sorted, 0),
    max: percentile(sorted, 100),
  }
}
