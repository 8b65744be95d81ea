/*
 * Checks how the roadmap source treats answers that arrive late or out of order. A fake bridge
 * leaves reads and choices pending, so a test starts its calls, settles them in the order it wants
 * and compares what the source returns. The tests with a sample show that the bridge's reads and
 * choices are left alone.
 */
import { expect, it } from 'vitest'
import { PHASE_GRAPH } from '../../../../shared/roadmap/phase-graph.ts'
import type { RoadmapResult } from '../../../../shared/roadmap/roadmap.ts'
import { tourDemoRoadmap } from '../tour-samples/roadmap.ts'
import { createRoadmapSource } from './source.ts'

/**
 * A fixed time keeps the sample the same on every run.
 */
const SAMPLE = tourDemoRoadmap(Date.UTC(2026, 11, 28))
const [PROJECT] = Object.values(SAMPLE.store!.projects)

const storeOf = (active: string, ...keys: string[]): RoadmapResult => ({
  ok: true,
  store: {
    version: 1,
    active_repo: active,
    projects: Object.fromEntries(
      keys.map((key) => [key, { ...PROJECT!, repo: { ...PROJECT!.repo, full_name: key } }]),
    ),
  },
})

/** Each request waits for the answer that the test gives. */
function openSource(sample?: RoadmapResult) {
  const reads: PromiseWithResolvers<RoadmapResult>[] = []
  const choices: PromiseWithResolvers<RoadmapResult>[] = []
  let changeAccount = (_signedIn: boolean, _userId: string | null) => {}
  // Each call adds one pending answer, so choices[0] belongs to the first call and the length of a
  // list counts the requests.
  const waiting = (list: PromiseWithResolvers<RoadmapResult>[]) => () => {
    const reply = Promise.withResolvers<RoadmapResult>()
    list.push(reply)
    return reply.promise
  }
  const source = createRoadmapSource(
    {
      PHASE_GRAPH,
      roadmapGet: waiting(reads),
      roadmapSetActive: waiting(choices),
      // An overview also waits for the folders, so this has to settle without help from the test.
      roadmapLocalFolders: async () => [{ name: 'notes', path: '/work/notes' }],
      roadmapSaveStackPlan: async () => ({ ok: false }),
      roadmapRemoveProject: async () => ({ ok: false }),
      getGitSince: () => Promise.reject(new Error('no git')),
      onAuthChanged(callback) {
        changeAccount = callback
        return () => {}
      },
    },
    sample,
  )
  // Subscribing hands the source's own callback to onAuthChanged. Without it, changeAccount would
  // stay the empty function above.
  source.subscribe(() => {})
  return { source, reads, choices, changeAccount: () => changeAccount(true, 'ada') }
}

it('drops a read that a choice of the active project has overtaken', async () => {
  const { source, reads, choices } = openSource()
  // Both calls run up to their request at once, so reads[0] and choices[0] exist before any answer
  // comes.
  const read = source.overview()
  const choice = source.setActive('b')
  choices[0]!.resolve(storeOf('b', 'a', 'b'))
  expect(await choice).toBe(true)
  // This late answer still names "a", but the choice has replaced latestRead, so the read returns
  // the kept store with "b".
  reads[0]!.resolve(storeOf('a', 'a', 'b'))
  expect((await read).activeKey).toBe('b')
  // The kept store is still fresh, so this overview sends no second request.
  expect((await source.overview()).activeKey).toBe('b')
  expect(reads).toHaveLength(1)
})

it('saves only the latest of two choices', async () => {
  const { source, choices } = openSource()
  const results = [source.setActive('a'), source.setActive('b')]
  // This answer is a success too, yet the second call has already replaced latestChange, so the
  // first resolves to false.
  choices[0]!.resolve(storeOf('a', 'a', 'b'))
  choices[1]!.resolve(storeOf('b', 'a', 'b'))
  expect(await Promise.all(results)).toEqual([false, true])
})

it('returns nothing that was read for the account before', async () => {
  const { source, reads, changeAccount } = openSource()
  const read = source.overview()
  // The change comes before the answer, so the read finds another account object and yields
  // nothing to show.
  changeAccount()
  reads[0]!.resolve(storeOf('a', 'a'))
  expect(await read).toMatchObject({ state: 'loading', projects: [] })
})

it('shows only the sample when there is one', async () => {
  const { source, reads, choices } = openSource(SAMPLE)
  expect((await source.overview()).projects.map(({ name }) => name)).toEqual(['Streaks'])
  expect(await source.setActive('local:Streaks')).toBe(true)
  expect([...reads, ...choices]).toEqual([])
})

it('removes a sample project from the sample only', async () => {
  // Removal builds a new sample inside the source, so the shared SAMPLE keeps its project.
  const { source } = openSource(SAMPLE)
  expect(await source.remove('local:Streaks', null)).toBe(true)
  expect((await source.overview()).state).toBe('empty')
})
