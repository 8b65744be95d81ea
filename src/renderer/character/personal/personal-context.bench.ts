/*
 * Measures how long it takes to gather the personal context of one ask from a memory of 2,000
 * items, and reports the median in milliseconds.
 */
import type { Figure } from '../../../../scripts/figure.ts'
import { sanitize } from '../../../shared/memory/sanitize.ts'
import { StyleInForce } from '../../shared/answer-style/style-in-force.ts'
import { createPageMemory } from '../../shared/memory/page-memory.ts'
import { MEMORY_KEY } from '../../shared/memory/store/backing.ts'
import { createPersonalContext } from './personal-context.ts'

export default async function measurePersonalContext(): Promise<Figure[]> {
  // Even numbers become preferences and odd ones outcomes, 1,000 of each, so recall has to choose
  // between standing facts and records of asks.
  const items = Array.from({ length: 2000 }, (_, n) =>
    sanitize({
      id: `m${n}`,
      kind: n % 2 ? 'outcome' : 'preference',
      text:
        n % 2 ? `Asked "deploy build ${n}", the checks passed` : `I prefer staging server ${n} for the shop`,
    }),
  )
  const stored = JSON.stringify(items)
  const memory = createPageMemory({
    storage: { getItem: (key) => (key === MEMORY_KEY ? stored : null), setItem() {}, removeItem() {} },
    sources: {
      userModelLines: () => [],
      roadmapProjects: () => [],
      matchRoadmapProject: () => null,
      resolveProjectName: () => null,
    },
  })
  const { personalContextForAsk } = createPersonalContext({
    memory,
    style: new StyleInForce(memory, () => true),
    // No skills or developer tools are passed in, so the figure covers the work on memory and
    // style.
    currentProject: () => ({}),
    isPersonalMemoryAsk: () => false,
  })
  const times: number[] = []
  for (let round = 0; round < 9; round++) {
    const start = performance.now()
    // No turn was begun, so each round loads afresh and doesn't reuse an earlier promise.
    const { memoryIds } = await personalContextForAsk('deploy the shop to the staging server')
    times.push(performance.now() - start)
    // An empty recall would be fast and make the figure meaningless.
    if (memoryIds.length === 0) throw new Error('Nothing was recalled')
  }
  // Index 4 is the middle of nine sorted times, so one slow round doesn't move it.
  const median = times.sort((a, b) => a - b)[4]!
  return [{ name: 'personal context of an ask from 2,000 items', value: median, unit: 'ms', limit: 20 }]
}
