let epochMs = Date.now() - performance.now()

/**
 * Milliseconds since the epoch with fractions, within one of the true time. It follows the wall clock also when
 * that is set anew or ran on while the machine slept.
 */
export function preciseNowMs(): number {
  const wall = Date.now()
  const now = epochMs + performance.now()
  if (now >= wall && now < wall + 1) return now
  const nearest = now < wall ? wall : wall + 0.999
  epochMs += nearest - now
  return nearest
}
