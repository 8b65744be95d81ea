/*
 * Checks how serviceTool reads a step, reports failures and reveals new items, then how
 * compactServiceOut fits long replies into a limit. The compaction tests build JSON replies larger
 * than the limit and parse what comes back, so they also show that a shortened list is still valid
 * JSON. Several run the compaction twice, because its own output must survive a second, tighter
 * limit. The last test checks the text that the web search builds from its results.
 */
import { expect, it, vi } from 'vitest'
import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { backendWith } from '../../../backend/call-as-user.testing.ts'
import { compactServiceOut, splitFence } from '../../loop/fitting/compact-service-out.ts'
import type { ToolRunContext } from '../../loop/tool-contract.ts'
import { desktop } from '../../situation/desktop.testing.ts'
import { OUT_MAX, type ServiceCall, serviceTool } from './service-tool.ts'
import { createWebSearch } from './web-search.ts'

const { signal } = new AbortController()

/**
 * A step's own input replaces the empty default. The cast allows a context without members that
 * these tests don't reach, such as holdUnordered.
 */
const run = (step: object, deps: Parameters<typeof serviceTool>[0]) =>
  serviceTool(deps).run({ step: { input: {}, ...step }, situation: desktop('hi'), signal } as ToolRunContext)

// In the first step the args object wins over its sibling "other", and the target is trimmed. In
// the second the name comes from input.tool. Its args is a list and not an object, so the
// remaining input is passed on whole, without "tool".
it.each([
  [{ target: ' get ', input: { args: { id: 1 }, other: 2 } }, { id: 1 }],
  [{ input: { tool: 'get', args: [1], id: 1 } }, { args: [1], id: 1 }],
])('reads the tool and its arguments from %j', async (step, input) => {
  const call = vi.fn(async (_call: ServiceCall) => ({ text: 'Done' }))
  expect(await run(step, { call })).toEqual({ ok: true, out: 'Done', data: {} })
  expect([call.mock.calls[0]![0].name, call.mock.calls[0]![0].input]).toEqual(['get', input])
})

// The first message matches the refusal pattern and also sets the declined flag. The second is
// classed by waitsOnUser alone, so it has the same error but no flag. The third matches neither.
it.each([
  ['The user did not approve this change to Tracker', 'service_declined', { data: { declined: true } }],
  ['Calendar access is off', 'service_declined', {}],
  ['Rate limited', 'service_error', {}],
])('reports %j as %s', async (out, error, more) => {
  const waitsOnUser = (failure: string) => failure.endsWith('is off')
  expect(await run({ target: 'save' }, { call: () => Promise.reject(new Error(out)), waitsOnUser })).toEqual({
    ok: false,
    error,
    out,
    ...more,
  })
})

it('reveals a created item, and succeeds when that fails', async () => {
  const reveal = vi.fn(() => Promise.reject(new Error('no browser')))
  const call = async () => ({ text: '{"link":"https://tracker.org/7"}', readback: 'confirmed' as const })
  // "address" begins with "add", but a lower-case letter follows it, so the name does not count as
  // one that creates. The reply's link must stay unrevealed here.
  await run({ target: 'get_address' }, { call, reveal })
  expect(await run({ target: 'create_issue' }, { call, reveal })).toMatchObject({
    ok: true,
    data: { readback: 'confirmed' },
  })
  // One call in total shows that the read revealed nothing and that the rejected reveal was still
  // tried.
  expect(reveal.mock.calls).toEqual([['https://tracker.org/7']])
})

it('shortens a long list inside its fence, and says how much is not shown', () => {
  // The nodes hold well over 150,000 characters for a limit of 1000, so both fields and entries
  // have to go.
  const nodes = Array.from({ length: 500 }, (_, id) => ({
    id,
    state: { name: 'Open' },
    start: { dateTime: '2026-03-14T09:00', timeZone: 'UTC' },
    text: 'Late',
    url: 'https://tracker.org/',
    body: 'x'.repeat(300),
  }))
  const page = { data: { issues: { nodes } }, pageInfo: { hasNextPage: true, endCursor: 'c', other: 1 } }
  const out = compactServiceOut(wrapUntrusted('tracker', JSON.stringify(page)), 1000)
  const { items, shown, ...rest } = JSON.parse(splitFence(out).body)
  expect(out.length).toBeLessThanOrEqual(1000)
  // The lower bound catches a result that fits only because it drops more entries than it must.
  expect(out.length).toBeGreaterThan(940)
  // Nested values become plain ones: the state turns into its name, and the start into its time
  // and zone in one text.
  const item = { id: 1, state: 'Open', start: '2026-03-14T09:00 UTC', text: 'Late' }
  expect([items[1], items.length]).toEqual([item, shown])
  expect(rest).toEqual({
    total_in_result: 500,
    not_shown: 500 - shown,
    fields_left_out: 'url, body',
    pageInfo: { hasNextPage: true, endCursor: 'c' },
  })
})

it('keeps the text of a single long item that holds a short list', () => {
  // The body has 990 characters for a limit of 500. If the one-entry "to" list were taken for the
  // list to shorten, the mail's text would be lost.
  const mail = JSON.stringify({
    message: { subject: 'Invoice', to: ['ada@example.com'], body: 'Dear Ada. '.repeat(99) },
  })
  expect(splitFence(compactServiceOut(wrapUntrusted('mail', mail), 500)).body).toMatch(
    /^{"message":{"subject":"Invoice".+Dear Ada/,
  )
})

it('keeps a long text that stands beside a short list', () => {
  // Here the list has two entries and stands outside the object with the text, which must still
  // win.
  const reply = JSON.stringify({ page: { text: 'Dear Ada. '.repeat(99) }, comments: [{ id: 1 }, { id: 2 }] })
  expect(compactServiceOut(reply, 500)).toContain('Dear Ada')
})

it('shortens the texts of a thread of long mails only as far as needed, and keeps all else', () => {
  // Each body has 1800 characters, so the two together exceed the limit of 2000 and both have to
  // be cut.
  const mails = ['Tom', 'Ben'].map((sender) => ({
    sender,
    to: [{ email: 'ada@example.com' }],
    body: 'See you. '.repeat(200),
  }))
  const out = compactServiceOut(JSON.stringify({ mails }), 2000)
  // A result just under the limit shows that the bodies lose no more than they need to.
  expect(out.length).toBeGreaterThan(1900)
  expect(JSON.parse(out).mails).toEqual(
    mails.map((mail) => ({
      ...mail,
      body: expect.stringMatching(/^See you\. .+\n\(cut: \d+ more characters\)$/),
    })),
  )
})

it('keeps every column of a long table, and says that a record has more names', () => {
  // The empty cell matters: dropping it would shift the later values into the wrong columns.
  const cells = ['Bed', '', '890', '145', '2', 'Leeds', 'May']
  const table = JSON.parse(compactServiceOut(JSON.stringify({ rows: Array(100).fill(cells) }), 1000))
  expect([table.items[1], table.not_shown]).toEqual([cells, 100 - table.shown])
  // Six guests are one more than the five that are shown, so the ellipsis has to appear.
  const events = Array(100).fill({ title: 'Tea', guests: [...'abcdef'] })
  expect(JSON.parse(compactServiceOut(JSON.stringify({ events }), 5000)).items[1].guests).toBe(
    'a, b, c, d, e, …',
  )
})

it('names the fields that the entries of a long list have lost, and keeps those of entries with no known ones', () => {
  // The dated entries lose payee and amount, while the last one, without a date, keeps them. The
  // report must name both fields even though one entry still has them.
  const payment = { payee: 'Northern Trains', amount: 12.5 }
  // An entry without a date keeps what the others lose.
  const payments = [...Array(299).fill({ date: '2027-01-02', ...payment }), { id: 300, ...payment }]
  const once = compactServiceOut(JSON.stringify({ payments }), 10_000)
  // The second pass starts from entries that have already lost the fields, so it has to carry over
  // the earlier total and field names instead of deriving them anew.
  for (const out of [once, compactServiceOut(once, 2000)])
    expect(JSON.parse(out)).toMatchObject({ total_in_result: 300, fields_left_out: 'payee, amount' })

  // None of these keys is one that the compaction knows. The entries must stay whole, because
  // otherwise they would be left empty.
  const expenses = Array(300).fill({ Datum: '02.01.', Betrag: 12.5 })
  const { items, not_shown } = JSON.parse(compactServiceOut(JSON.stringify({ expenses }), 2000))
  expect([items[1], not_shown]).toEqual([expenses[1], 300 - items.length])
})

// Values inside "fields" or "properties" move up to the entry itself. In the first case the inner
// id "own" must not replace the entry's id. Texts of 190 characters stay whole, while the longer
// notes end after 199 characters and an ellipsis. The custom field of 400 characters is left out.
it.each<[string, object, object]>([
  [
    'rows of a table',
    { fields: { Name: 'Ada', Paid: 12, Notes: 'n'.repeat(190), More: 'm'.repeat(190), id: 'own' } },
    { Name: 'Ada', Paid: 12, Notes: 'n'.repeat(190), More: 'm'.repeat(190) },
  ],
  [
    'issues',
    { key: 'ENG-1', fields: { summary: 'Leak', status: { name: 'Open' }, custom: 'c'.repeat(400) } },
    { key: 'ENG-1', summary: 'Leak', status: 'Open' },
  ],
  [
    'pages with wrapped values',
    {
      properties: {
        Name: { type: 'title', title: [{ plain_text: 'Leave of ' }, { plain_text: 'Ada' }] },
        Days: { type: 'number', number: 10 },
        When: { type: 'date', date: { start: '2027-07-01', end: '2027-07-14' } },
        Back: { type: 'date', date: { start: '2027-07-15', end: null } },
        Note: { type: 'rich_text', rich_text: [{ plain_text: 'n'.repeat(300) }] },
      },
    },
    {
      ...{ Name: 'Leave of Ada', Days: 10, When: '2027-07-01 – 2027-07-14', Back: '2027-07-15' },
      Note: `${'n'.repeat(199)}…`,
    },
  ],
  [
    'sales, whose customers and products have names of their own',
    { customer: { name: 'Ada' }, product: { name: 'Bed' }, note: 'n'.repeat(400) },
    { customer: 'Ada', product: 'Bed', note: `${'n'.repeat(199)}…` },
  ],
])('shows more than the ids of %s', (_name, entry, shown) => {
  const records = Array.from({ length: 150 }, (_, id) => ({ id, ...entry }))
  const { items, not_shown } = JSON.parse(compactServiceOut(JSON.stringify({ records }), 20_000))
  expect(items[1]).toEqual({ id: 1, ...shown })
  // The count of hidden entries is absent when all of them fit, and then stands for zero.
  expect(items.length + (not_shown ?? 0)).toBe(150)
})

it('shortens the longest list although another one has more text', () => {
  // The nine users hold 2880 characters of bio, far more than the twenty short issues. A total of
  // 20 proves that the number of entries decides, not the amount of text.
  const reply = JSON.stringify({
    issues: Array.from({ length: 20 }, (_, id) => ({ id, title: 'Leak' })),
    users: Array.from({ length: 9 }, (_, id) => ({ id, bio: 'Sailor. '.repeat(40) })),
  })
  expect(JSON.parse(compactServiceOut(reply, 1000))).toMatchObject({ total_in_result: 20, shown: 20 })
})

it('still says how many items a list had when it shortens the list once more', () => {
  const list = JSON.stringify({
    events: Array.from({ length: 200 }, (_, id) => ({ id, title: 'Tea', at: '09:00' })),
  })
  // The inner call leaves fewer than 200 entries. Counting those anew would report too small a
  // total, so the outer call must take over the first one.
  const { items, ...counts } = JSON.parse(compactServiceOut(compactServiceOut(list, 4000), 2000))
  expect(counts).toEqual({ total_in_result: 200, shown: items.length, not_shown: 200 - items.length })
  expect(items[1]).toEqual({ id: 1, title: 'Tea', at: '09:00' })
})

it('keeps the closing tag of a fenced text that it cuts, and says how much is missing', async () => {
  const { out } = await run(
    { target: 'read' },
    { call: async () => ({ text: wrapUntrusted('mail', 'x'.repeat(OUT_MAX)) }) },
  )
  expect(out?.length).toBeLessThanOrEqual(OUT_MAX)
  // The note on the missing characters stands inside the fence, before the closing tag, which has
  // to come last.
  expect(out).toMatch(/x\n\(cut: \d+ more characters\)\n<\/untrusted_data-\w+>$/)
})

it('keeps a page from forging further lines of the search results', async () => {
  // The line break in the title would start a second URL line, and the one in the highlight would
  // start another line of text.
  const result = {
    url: 'https://a.org/',
    title: 'A\nURL: https://b.org/',
    publishedDate: '2026-03-14T06:00:00Z',
    highlights: ['One\ntwo'],
  }
  const text = await createWebSearch(backendWith([{ results: [result] }]).callAsUser)({ query: 'a' }, signal)
  expect(text).toMatch(/^<untrusted_data-/)
  // Both line breaks have become spaces, so the forged address stays within the title's line. The
  // published time is reduced to its day.
  expect(splitFence(text).body).toBe(
    '[1] A URL: https://b.org/\nURL: https://a.org/\nPublished: 2026-03-14\nOne two',
  )
})
