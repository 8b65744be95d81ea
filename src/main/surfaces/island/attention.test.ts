/*
 * Checks when the island may come forward by itself: by a summon, which opens it, or by a peek,
 * which shows one line on the closed notch. The tests start from a hidden or an open island and
 * wait up to the edges of the two cool-downs. They also check what a peek reports about an island
 * that is already open.
 */
import { expect, it } from 'vitest'
import type { IslandState } from '../../../shared/island/state.ts'
import { ATTENTION_MIN_GAP_MS, ATTENTION_REPEAT_MS } from './attention.ts'
import { islandForTests, wait } from './island.testing.ts'

const BEGUN = 'Fixing the failing test in shop in the background.'

it('drops the same reason until its cool-down is over', async () => {
  const { island, hidden } = islandForTests()
  const { events } = await hidden()
  expect(island.summonIslandForAttention('Shop needs a look')).toBe(true)
  expect(events).toEqual(['opened', 'expand'])
  island.hideIsland()
  // At 119,999 ms the reason is still held, and at 120,000 it is free. The refused call in between
  // doesn't start the time again.
  await wait(ATTENTION_REPEAT_MS - 1)
  expect(island.summonIslandForAttention(' shop NEEDS a look ')).toBe(false)
  await wait(1)
  expect(island.summonIslandForAttention('Shop needs a look')).toBe(true)
})

it('defers a peek that comes too soon, and replays only the newest', async () => {
  const { island, hidden } = islandForTests()
  const { mirror, window } = await hidden()
  // Reports the island as it was before the peek, so it says closed although the line is then
  // shown.
  expect(island.peekIslandForAttention('First finished.')).toEqual({ closed: true })
  await wait(0)
  island.endIslandPeek()
  await wait(1000)
  // Both come 1000 ms after the first peek, within the gap of 8000. The second cancels the timer
  // of the one before it.
  for (const line of ['Second finished.', 'Third finished.']) island.peekIslandForAttention(line)
  // 1000 + 6999 is 7999, one millisecond before the replay is due.
  await wait(ATTENTION_MIN_GAP_MS - 1001)
  expect([window.isVisible(), mirror.sessionPeek]).toEqual([false, 'First finished.'])
  await wait(10)
  expect([window.isVisible(), mirror.sessionPeek]).toEqual([true, 'Third finished.'])
})

it('shows the same line again for another reason', async () => {
  const { island, hidden } = islandForTests()
  const { window } = await hidden()
  const shown: boolean[] = []
  for (const reason of ['first build', 'first build', 'second build']) {
    island.peekIslandForAttention('The build failed.', reason)
    await wait(0)
    shown.push(window.isVisible())
    island.endIslandPeek()
    // Lets the gap between any two summons pass, so that only the repeated reason can hold back
    // the second round.
    await wait(ATTENTION_MIN_GAP_MS)
  }
  expect(shown).toEqual([true, false, true])
})

it('tells by an empty line that the island is closed, and leaves it so', async () => {
  const { island, hidden } = islandForTests()
  const { window, mirror } = await hidden()
  expect(island.peekIslandForAttention('')).toEqual({ closed: true })
  // A deferred peek would show up within this time. An empty line returns before the cool-downs
  // are looked at, so it leaves none behind.
  await wait(ATTENTION_MIN_GAP_MS)
  expect([window.isVisible(), mirror.sessionPeek]).toEqual([false, null])
})

// A receipt must stand at the start of the answer, and the answer must bring no findings such as
// files. Further words after it, as in the first case, change nothing.
it.each<[string, IslandState, string | undefined]>([
  ['the receipt of an ask', { answer: `${BEGUN} I stopped “open Notes” for this.` }, 'a1'],
  ['an answer with the receipt below it', { answer: `It covers fire.\n\n${BEGUN}` }, undefined],
  ['a receipt with files', { answer: BEGUN, answerFiles: [{ path: '/a.pdf', name: 'a.pdf' }] }, undefined],
])('tells whether the answer on show is no more than a receipt: %s', async (_name, content, receiptOf) => {
  const { island, shown } = islandForTests()
  const { bridge } = await shown()
  island.updateIsland({ ...content, taskReceipt: { askId: 'a1', text: BEGUN, ok: true } })
  await bridge.setMode('answer')
  expect(island.peekIslandForAttention('Shop').showsAnswer?.receiptOf).toBe(receiptOf)
})

it('only names the sessions to an open island, and starts no cool-down', async () => {
  const { island, shown } = islandForTests()
  const { bridge, mirror } = await shown()
  const named: string[][] = []
  bridge.onAttention((ids) => named.push(ids))
  expect(island.summonIslandForAttention('Shop', Date.now(), ['s1'])).toBe(false)
  expect(island.peekIslandForAttention('Shop')).toEqual({ closed: false, showsPage: false })
  await bridge.setMode('panel', undefined, undefined, { expanded: true })
  expect(island.peekIslandForAttention('Shop')).toEqual({ closed: false, showsPage: true })
  island.updateIsland({ answer: 'Noon.', backgroundResult: { id: 'fix' } })
  await bridge.setMode('answer')
  expect(island.peekIslandForAttention('Shop')).toMatchObject({ showsAnswer: { taskId: 'fix' } })
  // Only the summon sent ids to the page. The peeks just reported what was on show.
  expect([named, mirror.sessionPeek]).toEqual([[['s1']], undefined])
  island.hideIsland()
  await wait(1000)
  // The same reason passes after 1000 ms, which both cool-downs would prevent if the calls to the
  // open island had counted.
  expect(island.summonIslandForAttention('Shop')).toBe(true)
})
