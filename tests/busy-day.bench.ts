/*
 * Measures how much work in the background slows an ask, and whether that work leaves anything
 * behind. The asks are first timed alone and then beside the work, with warm-up asks before each
 * timing. Two pairs of censuses give the growth figures: early and late within the second round of
 * work, and at rest before and after it. The order of these steps is what makes the numbers
 * comparable.
 */
import type { Figure } from '../scripts/figure.ts'
import { startEverything } from '../src/main/connectors/peers/everything.testing.ts'
import { createWorkers, startBackgroundWork } from './background-work.testing.ts'
import { inBenchWorld } from './bench-world.testing.ts'
import { CENSUS_PROBE, createCensus, growthFigures } from './census.testing.ts'
import { createDayAsks, typical } from './day-asks.testing.ts'
import { ANSWER_PROBE } from './mac-answers.testing.ts'

const SERVICES = 10
/** The asks that warm up, and those that are compared. */
const WARM_UP = 8
const ASKS = 24

export default async function measureBusyDay(): Promise<Figure[]> {
  const servers = await Promise.all(Array.from({ length: SERVICES }, () => startEverything()))
  const endpoints = servers.map(({ endpoint }) => endpoint)
  const workers = createWorkers()
  try {
    return await inBenchWorld(
      async (world) => {
        const { census, censusAtRest } = createCensus(world)
        const { ask, failed, say, times } = createDayAsks(world)
        await ask(WARM_UP)
        // This time alone is the yardstick for the busy one, so it is taken before any background
        // work has started.
        const aloneMs = typical(await ask(ASKS))
        // The first work opens connections and watches folders, which stay for the next.
        const first = await startBackgroundWork(world, workers, endpoints, say, 'first')
        await first.end()
        const before = await censusAtRest('Before the work in the background')

        const work = await startBackgroundWork(world, workers, endpoints, say, 'second')
        // These times are dropped. They also keep the first asks beside the new work out of the
        // early census's growth.
        await ask(WARM_UP)
        const early = await workers.whileWaiting(() => census('Early in the work'))
        const busyMs = typical(await ask(ASKS))
        const late = await workers.whileWaiting(() => census('Late in the work'))
        // Counted before the work is told to end, since afterwards an early stop could not be told
        // from an ordinary one.
        const stopped = await work.stopped()
        await work.end()
        const after = await censusAtRest('After the work')

        // The limit for the busy ask follows from this run: 500 ms alone would allow 600 ms.
        return [
          {
            name: 'An ask beside tasks, a crew, connected services and coding agents, less the practice Mac’s answers',
            value: busyMs,
            unit: 'ms',
            limit: Math.round(1.2 * aloneMs),
            against: { name: 'alone', value: aloneMs },
          },
          {
            name: `Asks of ${times.length} that did not end as done`,
            value: failed(),
            unit: 'asks',
            limit: 0,
          },
          { name: 'Tasks and agents that stopped too early', value: stopped, unit: 'of them', limit: 0 },
          ...growthFigures(early, late, 'while everything works'),
          ...growthFigures(before, after, 'after everything has ended'),
        ]
      },
      CENSUS_PROBE + ANSWER_PROBE,
      { replyTo: workers.replyTo },
    )
  } finally {
    // The servers close only after the world has settled, and also when a measurement throws.
    await Promise.all(servers.map((server) => server.close()))
  }
}
