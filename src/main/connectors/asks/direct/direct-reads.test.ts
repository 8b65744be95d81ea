/*
 * Checks how a plainly worded ask becomes one or a few read-only tool calls and a spoken answer,
 * or no answer and a reason. Most of the end-to-end cases go through `run`, which hands scripted
 * replies to the list, search or overview read and records each call and each reason. The other
 * cases call the planners, the schema helpers and the item reader directly, with no service behind
 * them. The expected sentences and reasons are compared word for word, so a change of wording in
 * the reads shows up here.
 */
import { expect, it, vi } from 'vitest'
import { CONNECTOR_WALK_OFFER } from '../../../../shared/connectors/asks.ts'
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { answerFromItems } from './answer-from-items.ts'
import { readCoversAsk } from './covers-ask.ts'
import { directListRead } from './list-read.ts'
import { overviewLink } from './overview-plan.ts'
import { directOverviewRead } from './overview-read.ts'
import { pageItems } from './reply-items.ts'
import { takesString } from './schema-args.ts'
import { planDirectSearch } from './search-plan.ts'
import { directSearchRead } from './search-read.ts'

/**
 * The page sizes are larger than the maximum that the test schemas allow, so a test can see the
 * limit being lowered: the list wants 100 and gets 50, and the search wants 20 and gets 10.
 */
const ENTRY: ConnectorCatalogEntry = {
  id: 'tracker',
  name: 'Tracker',
  icon: 'mcp',
  group: 'planning',
  endpoint: '',
  authModes: ['dcr'],
  listRead: { tool: 'tracker_list', nouns: ['issue'], mine: { assignee: 'me' }, pageSize: 100 },
  searchRead: {
    tool: 'tracker_search',
    query: 'query',
    nouns: ['page', 'doc'],
    noun: 'page',
    pageSize: 20,
    pageSizeArg: 'page_size',
  },
  overviewRead: {
    steps: [
      { tool: 'tracker_projects', noun: 'project' },
      { tool: 'tracker_tables', noun: 'table' },
    ],
    link: 'https://tracker.org/p/{project}',
  },
}

/** Runs a direct read on a service whose tools answer with `replies` in turn. */
async function run(
  kind: 'list' | 'search' | 'overview',
  ask: string,
  replies: unknown[],
  properties: JsonObject = {
    limit: { type: 'integer', maximum: 50 },
    assignee: {},
    query: {},
    project_id: {},
  },
  { entry = ENTRY, required = [] as string[], readOnly = true } = {},
) {
  // A read that declines returns undefined, so the reason is the one trace that tells one refusal
  // from another.
  const reasons: string[] = []
  const calls: [string, JsonObject][] = []
  const names = ['list', 'search', 'projects', 'tables'].map((name) => `tracker_${name}`)
  const tools = names.map((name) => ({
    name,
    input_schema: { type: 'object' as const, properties, required },
  }))
  const options = {
    entry,
    ask,
    service: 'Tracker',
    goal: ask,
    // Every tool gets the same schema, so a case that changes `properties` or `required` changes
    // it for all four tools at once.
    definitions: async () => ({ tools, hot: [] }),
    loaded: vi.fn(),
    // One flag answers for every tool, which lets a case show that a tool not known as read-only
    // is refused.
    isReadOnly: () => readOnly,
    why: (reason: string) => void reasons.push(reason),
  }
  const read = async (name: string, args: JsonObject) => {
    calls.push([name, args])
    // The call is recorded first, so the first call takes `replies[0]` and the second
    // `replies[1]`. Cases that must decline before any call can pass an empty array.
    return JSON.stringify(replies[calls.length - 1])
  }
  // The list read works on parsed items, so its reader goes through `pageItems` here. The overview
  // read parses the text itself and takes the plain reader.
  const answer =
    kind === 'list'
      ? await directListRead({ ...options, read: async (...call) => pageItems(await read(...call)) })
      : await { search: directSearchRead, overview: directOverviewRead }[kind]({ ...options, read })
  return { answer, calls, reasons }
}

/**
 * The date has room for one digit, so `at` must stay between 1 and 9. A higher number is a newer
 * issue.
 */
const issue = (at: number, status: unknown = 'open') => ({
  id: `i${at}`,
  identifier: `ENG-${at}`,
  title: `Issue ${at}`,
  status,
  createdAt: `2026-01-0${at}`,
})

it('counts what is open, the newest first', async () => {
  // Issue 2 is closed by the type of its status object and issue 4 by its plain name. That leaves
  // 1 and 3, given here with the older one first, so the order of the answer must come from the
  // dates.
  const issues = [issue(1), issue(3), issue(2, { name: 'Shipped', type: 'completed' }), issue(4, 'Done')]
  const { answer, calls } = await run('list', 'how many open issues are there', [{ issues, has_more: false }])
  // The status is not sent as an argument: openness is judged from the items that come back.
  expect(calls).toEqual([['tracker_list', { limit: 50 }]])
  expect(answer).toMatchObject({
    text: `You have 2 open issues in Tracker, the most recent being ENG-3, Issue 3. ${CONNECTOR_WALK_OFFER}`,
    total: 2,
    complete: true,
    card: { items: [{ title: 'Issue 3' }, { title: 'Issue 1' }], more: 0 },
  })
})

// The limit sent is 50, so 49 items are a whole list and 50 may be cut short, unless the reply
// itself says that it ended. A full page holds the same issue 50 times and still counts as 50,
// since repeated items are not merged.
it.each<[string, object, string]>([
  ['the reply says that more exist', { issues: [issue(1)], has_more: true }, 'at least 1 '],
  ['the page is as long as it may be', { issues: Array(50).fill(issue(1)) }, 'at least 50 '],
  ['the page is not full', { issues: Array(49).fill(issue(1)) }, '49 '],
  ['the reply says that it is the end', { issues: Array(50).fill(issue(1)), has_more: false }, '50 '],
])('counts truthfully when %s', async (_when, reply, count) => {
  const { answer } = await run('list', 'count the issues', [reply])
  expect(answer?.text).toContain(`You have ${count}`)
})

it('narrows the list to the user where the tool can', async () => {
  // Gives the arguments of the first call, or the first reason when no call was made, so one
  // expectation can cover both outcomes.
  const ask = async (text: string, properties?: JsonObject) => {
    const { calls, reasons } = await run('list', text, [{ issues: [] }], properties)
    return calls[0]?.[1] ?? reasons[0]
  }
  const withoutAssignee = { limit: {} }
  expect(await ask('my issues')).toEqual({ limit: 50, assignee: 'me' })
  expect(await ask('how many issues do I have')).toEqual({ limit: 50, assignee: 'me' })
  expect(await ask('how many issues do I have', withoutAssignee)).toEqual({ limit: 100 })
  expect(await ask('my issues', withoutAssignee)).toBe(
    'arguments do not fit the schema (mine): assignee=null',
  )
})

// Each refusal comes from a different stage: items without a status, a reply without a list, a
// required argument that nothing fills, and a tool that is not read-only. The last two need no
// replies because nothing is called.
it('declines when it would have to guess', async () => {
  const reasonOf = async (...call: Parameters<typeof run>) => (await run(...call)).reasons
  expect(await reasonOf('list', 'open issues', [{ issues: [{ id: 'a', title: 'A' }] }])).toEqual([
    'the items do not say which are open',
  ])
  expect(await reasonOf('list', 'issues', ['Nothing'])).toEqual(['no items in the reply'])
  expect(await reasonOf('list', 'issues', [], {}, { required: ['team'] })).toEqual([
    'arguments do not fit the schema',
  ])
  expect(await reasonOf('list', 'issues', [], {}, { readOnly: false })).toEqual([
    'tracker_list not read-only',
  ])
})

/**
 * The address is made from the length of the title, and an empty one stands for a page that can't
 * be opened.
 */
const page = (title: string, url = `https://tracker.org/${title.length}`) => ({
  id: title,
  title,
  url,
  path: 'Sales',
})
// The fourth column stays unused. One match with a link is answered even when other results are
// unrelated, and "launch plan" finds "Launch plans". Two matching titles, or a match without a
// link, end in a reason instead.
it.each<[string, unknown[], string, string?]>([
  [
    'Where is my page about pricing?',
    [page('Pricing 2026'), page('Roadmap')],
    'I found your Pricing 2026 page in Tracker, under Sales. Want me to open it?',
  ],
  [
    'find the doc called launch plan in Tracker',
    [page('Launch plans')],
    'I found your Launch plans page in Tracker, under Sales. Want me to open it?',
  ],
  [
    'find my page about pricing',
    [page('Pricing'), page('Old pricing'), page('x')],
    '2 titles hold "pricing" (3 results)',
  ],
  ['find my page about pricing', [page('Pricing', '')], 'the match has no link'],
])('answers "%s" from one search', async (ask, results, outcome) => {
  const { answer, reasons, calls } = await run('search', ask, [{ results }], {
    query: { type: 'string' },
    page_size: { type: 'integer', maximum: 10 },
  })
  // The text and the reason share one column of the table, because a declined search has no answer
  // to read from.
  expect(answer?.text ?? reasons[0]).toBe(outcome)
  expect(calls[0]?.[1]).toMatchObject({ page_size: 10 })
})

// An undefined query means that the ask is left alone. "Find the packing list" is searched once
// the service is named, but not without it. The subject comes out in lower case, with a straight
// apostrophe and without the service's name or "please".
it.each([
  ["where's the doc on hiring in my Tracker please", 'hiring'],
  ['do we have a page about the Q3 budget?', 'q3 budget'],
  ['pull up my notes about Ann’s on-call plan', "ann's on-call plan"],
  ['find the packing list in Tracker', 'packing list'],
  ['where is the contract in my Tracker', 'contract'],
  ['find the packing list', undefined],
  ['find a page about one two three four five', undefined],
  ['write a page about pricing', undefined],
  ['who wrote the page about pricing', undefined],
  ['what pages are there', undefined],
  ["what's on my Tracker roadmap", undefined],
])('searches for the subject of "%s"', (ask, query) => {
  expect(planDirectSearch({ nouns: ['page', 'doc', 'note'] }, ENTRY, ask)?.query).toBe(query)
})

// Both words are keywords of the same service, so naming the service is not enough: "Mail" must
// not start a search that covers "Drive".
it('searches a part of a service only when the ask names that part', () => {
  const recipe = { nouns: ['file'], place: 'drive' }
  const office = { id: 'office', name: 'Office', keywords: ['drive', 'mail'] }
  expect(planDirectSearch(recipe, office, 'search Mail for the invoice')).toBeUndefined()
  expect(planDirectSearch(recipe, office, 'search Drive for the invoice')?.query).toBe('invoice')
})

it('gives an overview of what the first project holds', async () => {
  const projects = { projects: [{ id: 'p1', name: 'Shop' }] }
  const tables = { tables: [{ name: 'orders' }, { name: 'customers' }] }
  const { answer, calls } = await run('overview', "What's in my Tracker?", [projects, tables])
  // The first step has nothing chosen yet and so sends no project. The second must carry the id
  // taken from the first reply.
  expect(calls.map(([name, args]) => [name, args.project_id])).toEqual([
    ['tracker_projects', undefined],
    ['tracker_tables', 'p1'],
  ])
  expect(answer?.text).toBe('Shop in Tracker has 2 tables: orders and customers.')
  // "Many" is not among the plain overview words, so this ask is refused before any call.
  expect((await run('overview', 'how many tables are in Tracker', [])).reasons).toEqual([
    'not a plain overview ask',
  ])
})

it('fills only plain ids into the link of an overview', () => {
  const link = (id: string) => overviewLink('https://tracker.org/p/{project}', { project: id })
  // The dots and the slash could lead the link elsewhere, and an empty id would leave a gap, so
  // both give no link at all.
  expect([link('p-1'), link('../x'), link('')]).toEqual(['https://tracker.org/p/p-1', '', ''])
  // This template has no slot to fill, so the refusal comes from the check of the finished
  // address.
  expect(overviewLink('http://tracker.org', {})).toBe('')
})

// A null argument narrows nothing and is tolerated. A missing `assignee` makes the read too wide
// for "my issues", while a label makes it too narrow for "all issues".
it.each<[string, string, JsonObject, boolean]>([
  ['my issues', 'tracker_list', { assignee: 'me', limit: 50, state: null }, true],
  ['my issues', 'tracker_list', { limit: 50 }, false],
  ['all issues', 'tracker_list', { label: 'bug' }, false],
  ['all issues', 'tracker_search', {}, false],
  ['issues about login', 'tracker_list', {}, false],
])('for "%s" the read %s %j is exact: %s', (ask, name, input, covers) => {
  expect(readCoversAsk(ENTRY, ask, { name, input })).toBe(covers)
})

it('knows exact reads of a service without a recipe by their names', () => {
  // Takes the list recipe out of a copy, so that the shared entry stays whole for the other tests.
  const { listRead: _, ...entry } = ENTRY
  const covers = (name: string, input: JsonObject) => readCoversAsk(entry, 'my invoices', { name, input })
  expect(covers('tracker_list_invoices', { owner: 'me' })).toBe(true)
  expect(covers('tracker_create_invoice', { owner: 'me' })).toBe(false)
  expect(covers('tracker_list_invoices', { owner: 'ann' })).toBe(false)
})

// A property without a type takes any text, and one fitting branch of `anyOf` is enough. An `enum`
// or `const` must hold the very value, here "me".
it.each<[unknown, boolean]>([
  [{}, true],
  [{ type: ['string', 'null'] }, true],
  [{ type: 'number' }, false],
  [{ enum: ['all'] }, false],
  [{ const: 'me' }, true],
  [{ anyOf: [{ type: 'null' }, { type: 'string' }] }, true],
])('tells whether %j takes a text', (property, takes) => {
  expect(takesString(property, 'me')).toBe(takes)
})

// These hold or resemble words for closed: "Unpaid" contains "paid", and "Done soon" starts with
// "done" but is not finished yet.
it.each(['Ready to close', 'In progress', 'Unpaid', 'backlog', 'Done soon'])(
  'counts "%s" as open',
  (status) => {
    // The other two records are closed, the last one behind an emoji, so a total of 1 means that
    // the first counted as open.
    const records = [issue(1, status), issue(2, 'Cancelled'), issue(3, '✅ Done')]
    const listed = { service: 'Tracker', ask: 'open issues', records, complete: true, open: true }
    expect(answerFromItems(listed)?.total).toBe(1)
  },
)

// Two items of 40 are a part, although no field speaks of a next page. With a total of 2 the same
// page is the whole list.
it('takes a page for the whole list only when the total says so', () => {
  const search = { total_count: 40, incomplete_results: false, items: [{ id: 1 }, { id: 2 }] }
  expect(pageItems(JSON.stringify(search))?.more).toBe(true)
  expect(pageItems(JSON.stringify({ ...search, total_count: 2 }))?.more).toBe(false)
})
