let epochMs = Date.now() - performance.now()

/**
 * Milliseconds since the epoch with fractions, accurate to 1 ms. It follows the wall clock across clock
 * changes and sleep.
 */
export function preciseNowMs(): number {
  const wall = Date.now()
  const now = epochMs + performance.now()
  if (now >= wall && now < wall + 1) return now
  const nearest = now < wall ? wall : wall + 0.999
  epochMs += nearest - now
  return nearest
}
