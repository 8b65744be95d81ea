/*
 * Measures how long `memoryForAsk` takes with 2,000 items in memory. The items pass through
 * `sanitize` once, outside the timing, and the stubbed sources return nothing, so the figures
 * cover the work on the items. Each ask yields one figure in milliseconds with a limit of 20.
 */
import type { Figure } from '../../../../../scripts/figure.ts'
import { sanitize } from '../../../../shared/memory/sanitize.ts'
import { createRecall } from './memory-for-ask.ts'

/**
 * Indexed by `n % 3`. The third text has the form of a finished ask, which is why those items get
 * the kind "outcome".
 */
const TEXTS = [
  (n: number) => `I prefer the staging server ${n} for deploys of the shop on Fridays`,
  (n: number) => `My client ${n}'s address is ${n} Harbour Street, and invoices go out monthly`,
  (n: number) => `Asked "deploy build ${n} to the staging server", the deploy finished and the checks passed`,
]

export default async function measureRecall(): Promise<Figure[]> {
  const items = Array.from(
    { length: 2000 },
    (_, n) =>
      sanitize({
        id: `m${n}`,
        kind: n % 3 === 2 ? 'outcome' : 'fact',
        source: 'explicit',
        text: TEXTS[n % 3]!(n),
      })!,
  )
  const { memoryForAsk } = createRecall({
    sources: {
      userModelLines: () => [],
      roadmapProjects: () => [],
      matchRoadmapProject: () => null,
      resolveProjectName: () => null,
    },
    memoryEnabled: () => true,
    readMemory: () => items,
    noteMemoryUse() {},
    deviceId: () => 'device',
  })
  return ['deploy the shop to the staging server', 'what do you know about me'].map((ask) => {
    const times = Array.from({ length: 9 }, () => {
      const start = performance.now()
      memoryForAsk({ ask })
      return performance.now() - start
    }).sort((a, b) => a - b)
    // Index 4 of nine sorted times is the median, so one slow run does not move the figure.
    return { name: `memory text for "${ask}" from 2,000 items`, value: times[4]!, unit: 'ms', limit: 20 }
  })
}
