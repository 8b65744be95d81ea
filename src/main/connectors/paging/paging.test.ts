/*
 * Checks how lists are paged, found and shortened. The `page` helper plays the tool: it fences
 * prepared replies, hands them to `pageAll` in order and records what was asked. The other tests
 * call the reading and shortening functions directly with small pages. No state passes from one
 * test to another.
 */
import { expect, it } from 'vitest'
import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { compactItem, compactListResult, MAX_FIELD_CHARS, MODEL_ITEMS } from './compact-list.ts'
import { unfenced } from './fenced-text.ts'
import { listPath, nextPage } from './next-page.ts'
import { MAX_ITEMS, pageAll } from './page-all.ts'

/**
 * The ids go on from `from`: `items(60, 2)` runs from i2 to i61 and so follows on `items(2)`.
 */
const items = (count: number, from = 0) => Array.from({ length: count }, (_, at) => ({ id: `i${from + at}` }))
const fence = (page: unknown) => wrapUntrusted('tracker:list', JSON.stringify(page))

/** Pages through replies, of which undefined fails. */
async function page(first: unknown, replies: unknown[], args = ['cursor'], signal?: AbortSignal) {
  // Serves as the record of calls and as the counter: its length after the push picks the reply.
  // When the replies run out the call throws, which `pageAll` treats as a failed page.
  const asked: JsonObject[] = []
  const result = await pageAll({
    tool: 'list',
    input: { limit: 2 },
    first: fence(first),
    wrap: wrapUntrusted,
    schema: { properties: Object.fromEntries(args.map((name) => [name, {}])) },
    ...(signal && { signal }),
    async call(input) {
      asked.push(input)
      const reply = replies[asked.length - 1]
      if (!reply) throw new Error('down')
      return fence(reply)
    },
  })
  const merged = result && JSON.parse(unfenced(result.text))
  return { asked, result, merged }
}

it('merges all pages into the first and closes every sign of a further one', async () => {
  const { asked, result, merged } = await page(
    { data: { issues: items(2), pageInfo: {} }, paging: { hasNextPage: true, endCursor: 'a', next_page: 2 } },
    [
      { data: { issues: items(60, 2) }, paging: { hasNextPage: true, endCursor: 'b' } },
      { data: { issues: [] }, paging: { hasNextPage: false, endCursor: 'c' } },
    ],
  )
  // Each call repeats the first input and adds only the cursor. The `next_page` number is passed
  // over, because a cursor in the same record is tried first.
  expect(asked).toEqual([
    { limit: 2, cursor: 'a' },
    { limit: 2, cursor: 'b' },
  ])
  // The items are 2 + 60 + 0, and the empty last page still counts as a page. Its cursor 'c' does
  // not matter, since a false flag ends the search before cursors are read.
  expect(result?.stats).toMatchObject({ pages: 3, items: 62, complete: true })
  expect(result?.text).toMatch(/^<untrusted_data-\w+ source="tracker:list">/)
  // The merged page is built on the first one, so it is the first page's signs that must be
  // closed.
  expect(merged).toMatchObject({ paging: { hasNextPage: false, endCursor: null, next_page: null } })
  expect(merged.data.issues).toHaveLength(MODEL_ITEMS)
  expect(merged.jarn_paging.note).toBe(
    `Jarn fetched all 3 pages: 62 items in all, the first ${MODEL_ITEMS} listed here. This is the whole set; do not fetch more pages.`,
  )
})

/**
 * Carries a flag and a cursor. Spread into a reply as well, it names cursor 'a' a second time,
 * which is how the repeated cursor is set up.
 */
const more = { has_more: true, next_cursor: 'a' }
// The number is the count of items kept. Items of a page are added before its cursor is checked,
// so the repeated cursor still gives 2 + 1 = 3. In the last case only 1998 of the 2000 new items
// fit, and the list is incomplete although that reply names no next page.
it.each<[string, unknown[], number]>([
  ['a page fails', [], 2],
  ['a page has no list', [{ error: 'busy' }], 2],
  ['a cursor comes again', [{ rows: items(1, 2), ...more }], 3],
  ['a page is longer than the room for it', [{ rows: items(MAX_ITEMS, 2) }], MAX_ITEMS],
])('says "at least" when %s', async (_when, replies, count) => {
  const { result, merged } = await page({ rows: items(2), ...more }, replies)
  expect(result?.stats).toMatchObject({ items: count, complete: false })
  expect(merged.jarn_paging.note).toContain(`more exist. Say "at least ${count}". Do not fetch more pages.`)
})

it('stops when the ask is stopped, and leaves alone what it cannot page', async () => {
  const first = { rows: items(2), ...more }
  // An ask stopped beforehand makes no call, yet the first page still comes back, marked as
  // incomplete.
  expect(await page(first, [first], ['cursor'], AbortSignal.abort())).toMatchObject({
    asked: [],
    result: { stats: { complete: false } },
  })
  // Three reasons for no result: the tool has no argument known to take a cursor, the page has no
  // sign of a next one, and the text is not a JSON object.
  expect((await page(first, [first], ['query'])).result).toBeUndefined()
  expect((await page({ rows: items(2) }, [])).result).toBeUndefined()
  expect((await page('no JSON object', [])).result).toBeUndefined()
})

// A false flag on the page wins over a cursor nested below it. `endCursor` alone proves nothing,
// because it may also stand on the last page. A true flag without a cursor falls back to the id of
// the last item, here i1.
it.each<[JsonObject, unknown]>([
  [{ has_more: false, next_cursor: 'a' }, undefined],
  [{ hasMore: false, meta: { nextCursor: 'a' } }, undefined],
  [{ endCursor: 'a' }, undefined],
  [{ nextPageToken: 'a' }, { kind: 'cursor', value: 'a' }],
  [{ has_more: true }, { kind: 'after_id', value: 'i1' }],
  [{ meta: { next_offset: 40 } }, { kind: 'offset', value: 40 }],
  [{ nextPage: 2 }, { kind: 'page', value: 2 }],
])('reads the next page from %j', (signs, next) => {
  expect(nextPage({ rows: items(2), ...signs }, items(2))).toEqual(next)
})

it('finds the longest list of records, at most two keys deep', () => {
  // Both lists in `data` hold three records, and the earlier one wins because only a longer list
  // replaces it.
  expect(listPath({ tags: items(2), data: { rows: items(3), users: items(3) } })).toEqual(['data', 'rows'])
  // The records lie three keys deep and are not seen, so the first array directly on the page is
  // taken, even an empty one.
  expect(listPath({ errors: [], a: { b: { c: items(2) } } })).toEqual(['errors'])
  expect(listPath(items(2))).toBeUndefined()
})

it('shortens items for the model', () => {
  const long = 'x'.repeat(MAX_FIELD_CHARS)
  expect(
    compactItem({
      title: long,
      state: { name: 'Done' },
      size: 0,
      body: 'long',
      due: null,
      note: '',
      other: {},
      summary: `${long}x`,
      labels: [{ name: 'Bug' }, 'ui', 3],
      people: [{ id: 1 }],
    }),
  ).toEqual({
    title: long,
    state: 'Done',
    size: 0,
    summary: `${long.slice(1)}…`,
    labels: ['Bug', 'ui'],
  })
})

it('does not call a single page complete when it says that more exist', () => {
  // The empty first text has no fence, so the result is bare JSON that can be parsed at once.
  const noteOf = (page: object) =>
    JSON.parse(compactListResult('', JSON.stringify(page))?.text ?? '').jarn_paging
  // One item more than the model is shown, since `jarn_paging` is added only above that limit.
  const rows = items(MODEL_ITEMS + 1)
  expect(noteOf({ rows })).toMatchObject({ complete: true })
  expect(noteOf({ rows, has_more: true })).toMatchObject({
    complete: false,
    note: expect.stringContaining(`at least ${rows.length}`),
  })
  expect(compactListResult('', '"text"')).toBeUndefined()
})
