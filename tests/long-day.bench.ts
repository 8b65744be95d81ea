/*
 * Runs 200 asks in one world and reports whether the late ones take longer than the early ones,
 * how many failed, and how the census grew between the warm-up and the end.
 */
import type { Figure } from '../scripts/figure.ts'
import { inBenchWorld } from './bench-world.testing.ts'
import { CENSUS_PROBE, createCensus, growthFigures } from './census.testing.ts'
import { createDayAsks, typical } from './day-asks.testing.ts'

const ASKS = 200
/** The asks that warm up, and those that are compared. */
const SPAN = 20
/** How often the census is printed on the way. */
const CENSUS_ASKS = 50

export default function measureLongDay(): Promise<Figure[]> {
  return inBenchWorld(async (world) => {
    const { census, censusAtRest } = createCensus(world)
    const { ask, times, failed } = createDayAsks(world)
    const when = () => `After ${times.length} asks`

    await ask(SPAN)
    const early = await censusAtRest(when())
    while (times.length < ASKS) {
      // Stops at the next multiple of 50 or at the end, whichever is nearer: after the 20 warm-up
      // asks come 30, then 50 at a time.
      await ask(Math.min(CENSUS_ASKS - (times.length % CENSUS_ASKS), ASKS - times.length))
      await census(when())
    }
    const late = await censusAtRest(when())

    // Skips the warm-up asks, whose times would distort the limit: 500 ms here allows 600 ms at
    // the end.
    const firstMs = typical(times.slice(SPAN, 2 * SPAN))
    return [
      {
        name: `An ask among the last ${SPAN} of ${ASKS}`,
        value: typical(times.slice(-SPAN)),
        unit: 'ms',
        limit: Math.round(1.2 * firstMs),
        against: { name: `the first ${SPAN} after warming up`, value: firstMs },
      },
      { name: `Asks of ${ASKS} that did not end as done`, value: failed(), unit: 'asks', limit: 0 },
      ...growthFigures(early, late, `after ${ASKS} asks`),
    ]
  }, CENSUS_PROBE)
}
