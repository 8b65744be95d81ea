/*
 * Runs searchIndex on small in-memory indexes that are filled entry by entry through addToIndex.
 * The table of queries and the last test share one index of three asks, while the tests on pasted
 * text and whole outputs fill their own. Expected ids stand in rank order, so the table also fixes
 * how equal scores are ordered.
 */
import { expect, test } from 'vitest'
import { type AskIndex, addToIndex } from './ask-index.ts'
import { artifactEntry, askEntry, stepEntry } from './entries.testing.ts'
import { type SearchRequest, searchIndex } from './search.ts'

const index: AskIndex = new Map()
for (const entry of [
  askEntry('rome', 'flights to Rome', 10),
  stepEntry('rome', 'look', { out: 'Rome from 80 euros' }, { target: ' t1 ' }),
  stepEntry('rome', 'look', {}, { target: 't1' }),
  artifactEntry('rome', 'The cheapest one to Rome leaves on Friday'),
  askEntry('oslo', 'flights to Oslo', 20),
  askEntry('bern', 'flights to Bern, moving to a new city', 30),
  stepEntry('bern', 'history_search', { out: 'Rome' }),
])
  addToIndex(index, entry)

const search = (query: string, given: Partial<SearchRequest> = {}) =>
  searchIndex(index, { query, limit: 5, ...given })

// 'flight' scores the same in all three asks, so the newest comes first. 'a-rome-1' is found
// outside its window because an id skips the time filter. The last case stays empty although a
// history_search step of 'bern' put out 'Rome', since such steps are not searched.
test.each<[string, Partial<SearchRequest>, string[]]>([
  ['flight', {}, ['bern', 'oslo', 'rome']],
  ['on Fridays', {}, ['rome']],
  ['cities', {}, ['bern']],
  ['news', {}, []],
  ['movies', {}, []],
  ['flight Oslo', { limit: 2 }, ['oslo', 'bern']],
  ['flight', { window: { until: 20 }, excludeAskId: 'rome' }, ['oslo']],
  ['what did I ask', { window: { since: 20 } }, ['bern', 'oslo']],
  ['what did I ask', {}, []],
  ['a-rome-1', { window: { since: 20 } }, ['rome']],
  ['rome', { excludeAskId: 'rome' }, []],
])('the query %j with %j finds %j', (query, given, asks) => {
  expect(search(query, given).map(({ ask_id }) => ask_id)).toEqual(asks)
})

test('an ask with a pasted text is whole only when its id is the query', () => {
  const said = `Translate: ${'tide '.repeat(5000)}`
  const pasted: AskIndex = new Map()
  addToIndex(pasted, askEntry('pasted', said))
  const lengthFor = (query: string) => searchIndex(pasted, { query, limit: 5 })[0]!.said.length
  expect(lengthFor('tide')).toBeLessThanOrEqual(1000)
  expect(lengthFor('pasted')).toBe(said.length)
})

test("an ask's id returns the whole outputs of the steps that its plans kept, in their order", () => {
  const names = Array.from({ length: 150 }, (_, n) => `IMG_${n}.jpg`).join('\n')
  const tidied: AskIndex = new Map()
  for (const entry of [
    askEntry('tidied', 'Tidy up my photos'),
    stepEntry('tidied', 'files', { out: names }),
    stepEntry('tidied', 'look', { out: 'ahead of its plan' }, { via: 'stream_dropped' }),
    stepEntry('tidied', 'history_search', { out: 'an earlier ask' }),
    stepEntry('tidied', 'open'),
    stepEntry('tidied', 'files', { out: 'moved IMG_0.jpg' }),
    artifactEntry('tidied', 'All tidy'),
  ])
    addToIndex(tidied, entry)
  const readsFor = (query: string) => searchIndex(tidied, { query, limit: 5 })[0]!.reads
  expect(readsFor('tidied')).toEqual([names, 'moved IMG_0.jpg'])
  // The match sits near the end of the names, yet within the 2000 characters searched, so the 600
  // returned do not show it.
  expect(readsFor('IMG_149')?.[0]).toHaveLength(600)
  expect(readsFor('a-tidied-1')).toBeUndefined()
})

test('a hit carries its artifact only when that matches at least as well as the rest', () => {
  const [hit] = search('Rome?')
  // Rome is in the ask's words and in a step's output, which outweighs the artifact's one match;
  // Friday is in the artifact alone.
  expect(hit).toMatchObject({ match: 'text', did: ['look t1 verified'], reads: ['Rome from 80 euros'] })
  expect(hit?.artifact).toBeUndefined()
  expect(search('Friday')[0]?.artifact?.id).toBe('a-rome-1')
})
