/*
 * Runs callThroughLedger against a fake connector and ledger, then checks inputShape and
 * NoCalendar on their own. callsOf records the calls that reach the connector and drops the first,
 * so a case states just the reads that follow it. The faked reply holds a link and an id, and the
 * id is what an exact read should receive.
 */
import { expect, it } from 'vitest'
import type { ConnectorTool } from './connector-tool.ts'
import { inputShape } from './input-shape.ts'
import { NO_CALENDAR_MS, NoCalendar } from './no-calendar.ts'
import { callThroughLedger } from './through-ledger.ts'

/**
 * Each argument gets an empty schema, since the choice of a read-back looks at argument names and
 * not at their types.
 */
const tool = (
  name: string,
  required: string[] = [],
  optional: string[] = [],
  service = 'tracker',
): ConnectorTool => ({
  name,
  service,
  readOnlyHint: !name.includes('create'),
  inputSchema: {
    required,
    properties: Object.fromEntries([...required, ...optional].map((key) => [key, {}])),
  },
})
const create = tool('tracker_create_issue')
const list = tool('list_issues', [], ['query', 'teamId', 'limit'])
const get = tool('getIssue', ['issueId'])

/** The ledger verifies a write as soon as a read succeeds. */
async function callsOf(called: ConnectorTool, tools: ConnectorTool[], failing = '') {
  const calls: unknown[] = []
  const receipt = { readback: 'pending' }
  const { readback } = await callThroughLedger({
    tool: called,
    input: { title: 'Leak', teamId: 3 },
    async call(name, input) {
      calls.push([name, input])
      if (name === failing) throw new Error('down')
      return { text: 'https://tracker.org/7 ENG-7' }
    },
    ledger: {
      // The write and its read share this one receipt. A successful read therefore changes the
      // object that the write's settle returned earlier. Object.assign ignores the false that
      // other calls pass.
      settle: (_tool, readOnly, ok) => Object.assign(receipt, readOnly && ok && { readback: 'verified' }),
      guard: () => null,
    },
    extractIds: (text) => text.split(' '),
    tools,
    owners: new Map(),
    signal: new AbortController().signal,
  })
  return { reads: calls.slice(1), readback }
}

// In the first set getIssue scores 1 + 20 = 21 and list_issues 1 + 10 = 11. In the second, nothing
// can fill "secret", so the list wins. The last set has no shared noun, a foreign service and a
// write, so nothing is read.
it.each([
  [[list, get], [['getIssue', { issueId: 'ENG-7' }]]],
  [[tool('get_issue', ['secret']), list], [['list_issues', { query: 'Leak', teamId: 3 }]]],
  [[tool('fetch', ['id'])], [['fetch', { id: 'ENG-7' }]]],
  [[tool('read_issue', ['issue'])], [['read_issue', { issue: 'ENG-7' }]]],
  [[tool('get_user', ['id']), tool('get_issue', ['id'], [], 'other'), create], []],
])('reads a write back with the best of tool set %#', async (tools, reads) => {
  expect(await callsOf(create, tools)).toEqual({
    reads,
    readback: reads.length > 0 ? 'confirmed' : undefined,
  })
})

it('lets a write stand unconfirmed when its read-back fails, and reads nothing back after a read', async () => {
  expect((await callsOf(create, [get], 'getIssue')).readback).toBeUndefined()
  expect(await callsOf(list, [get])).toEqual({ reads: [], readback: undefined })
  // When the write itself fails, the error reaches the caller and no read-back follows.
  await expect(callsOf(create, [get], create.name)).rejects.toThrow('down')
})

it('writes an input schema as one line, required arguments first', () => {
  const properties = {
    grid: { type: 'array', items: { type: 'array' } },
    state: { enum: ['open', 'done'] },
    id: { type: ['string', 'null'] },
  }
  expect(inputShape({ properties, required: ['id'] })).toBe(
    '{id*: string|null, grid: array[], state: "open"|"done"}',
  )
  // The first field brings the shape to 14 characters. The second has 20 more and cannot fit in
  // the limit of 20, so the ellipsis takes its place.
  expect(inputShape({ properties }, 20)).toBe('{grid: array[], …}')
  expect(inputShape({})).toBe('')
})

it('hides only the calendar tools of the service without a calendar, and only for a while', () => {
  let now = 0
  const noCalendar = new NoCalendar(() => now)
  const events = tool('calendar_events')
  noCalendar.note('tracker', events.name, 'The account has no calendar.')
  expect([events, list, { ...events, service: 'other' }].map((each) => noCalendar.hides(each))).toEqual([
    true,
    false,
    false,
  ])
  // The limit itself still hides, so the clock moves one millisecond past it.
  now = NO_CALENDAR_MS + 1
  expect(noCalendar.hides(events)).toBe(false)
})
