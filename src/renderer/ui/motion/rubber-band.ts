const RESISTANCE = 0.55

/** How far a pull beyond an end is shown. It never reaches `limit`; a higher `resistance` lets it come closer sooner. */
export const rubberBand = (pull: number, limit: number, resistance = RESISTANCE) =>
  (pull * limit) / (limit / resistance + Math.abs(pull))

/** The pull that is shown as `shown`. It stays finite for what no pull can show. */
export function rubberBandInverse(shown: number, limit: number, resistance = RESISTANCE): number {
  const share = Math.min(Math.abs(shown) / limit, 0.999999)
  return (Math.sign(shown) * share * limit) / (1 - share) / resistance
}

/** How many pixels more are shown for each pixel that a pull grows. */
export const rubberBandSlope = (pull: number, limit: number, resistance = RESISTANCE) =>
  resistance / ((Math.abs(pull) * resistance) / limit + 1) ** 2
