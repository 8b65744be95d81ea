import { expect, it } from 'vitest'
import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { ConnectorLedger } from './connector-ledger.ts'

const TIMED_OUT = 'MCP error -32001: Request timed out'

function open(ask = 'Create an issue about the login in Tracker', enforced = true) {
  const ledger = new ConnectorLedger({
    ask,
    route: 'connector-ask',
    enforced,
    serviceOf: () => ({ service: 'tracker', name: 'Tracker' }),
  })
  ledger.loaded({ tools: [{ name: 'tracker_list', input_schema: { type: 'object' } }], hot: [] })
  const read = (input: JsonObject, reply: unknown) =>
    ledger.settle('tracker_search', true, true, 5, JSON.stringify(reply), input)
  const write = (tool: string, input: JsonObject, error = '', reply: unknown = {}) =>
    ledger.settle(`tracker_${tool}`, false, !error, 5, error || JSON.stringify(reply), input)
  return { ledger, read, write }
}

const issue = { title: 'Login fails', teamId: 'core' }
const found = { issues: [{ id: 'T-9', title: 'Login fails', team: 'core' }] }

it.each([
  TIMED_OUT,
  'fetch failed',
  'MCP error -32000: Connection closed',
  'This operation was aborted',
  'Stopped.',
  '{"created":true,"note":"The doc was made, but its text could not be added."}',
])('refuses to repeat a write that ended with "%s" until a read has looked for it', (error) => {
  const { ledger, read, write } = open()
  const receipt = write('create', issue, error)
  expect(receipt).toMatchObject({ ok: false, error: 'timeout', uncertain: true, readback: 'pending' })
  expect(ledger.guard('tracker_create', false, { title: 'Another' })).toMatch(/ended without a clear result/)
  expect(ledger.guard('tracker_search', true, {})).toBeNull()

  read({ query: 'login fails', teamId: 'core' }, found)
  expect(receipt).toMatchObject({ lookup: 'found', readback: 'read_back' })
  expect(ledger.guard('tracker_create', false, { ...issue, title: 'login fails!' })).toMatch(
    /^Not run: your lookup found an item in Tracker/,
  )
  expect(ledger.guard('tracker_create', false, { title: 'Another' })).toBeNull()
  expect(ledger.outcome(false)).toBe('read_back')
})

it('allows one retry of a write that a search did not find', () => {
  const { ledger, read, write } = open()
  expect(write('create', issue, TIMED_OUT)).toMatchObject({ uncertain: true })
  read({ query: 'Login fails' }, { issues: [] })
  expect(ledger.guard('tracker_create', false, issue)).toBeNull()
  write('create', issue, '', { id: 'T-10' })
  expect(ledger.guard('tracker_create', false, issue)).toMatch(/your retry of tracker_create already made/)
  read({ id: 'T-10' }, { id: 'T-10', title: 'Login fails' })
  expect(ledger.outcome(false)).toBe('verified')
})

it('does not take an item that was there before the write for the written one', () => {
  const { ledger, read, write } = open()
  read({ query: 'login' }, found)
  write('create', issue, TIMED_OUT)
  read({ query: 'login fails' }, found)
  expect(ledger.guard('tracker_create', false, issue)).toMatch(/without a clear result/)
  expect(ledger.outcome(false)).toBe('uncertain')
})

it('takes an update without a reply as made only when a read shows the new value', () => {
  const { ledger, read, write } = open()
  const rename = { id: 'T-1', title: 'New name' }
  const receipt = write('update', rename, TIMED_OUT)
  read({}, { issues: [{ id: 'T-1', title: 'Old name' }] })
  expect(ledger.guard('tracker_update', false, rename)).toMatch(/without a clear result/)
  read({ id: 'T-1' }, { id: 'T-1', title: 'Old name' })
  expect(receipt.lookup).toBe('absent')
  expect(ledger.guard('tracker_update', false, rename)).toBeNull()
})

it.each([
  ['Could not find issue T-1.', 'verified'],
  ['Entity not found: Issue', 'verified'],
  ['Error POSTing to endpoint (HTTP 404): Not Found', 'pending'],
])('after a removal, takes a read that fails with "%s" as %s', (error, readback) => {
  const { ledger, write } = open('Delete issue T-1 in Tracker')
  const receipt = write('delete_issue', { id: 'T-1' })
  ledger.settle('tracker_get', true, false, 5, error, { id: 'T-2' })
  expect(receipt.readback).toBe('pending')
  ledger.settle('tracker_get', true, false, 5, error, { id: 'T-1' })
  expect(receipt.readback).toBe(readback)
})

it('does not count a write that the user declined or the service refused', () => {
  const { ledger, write } = open()
  write('create', issue, 'The user did not approve this change to Tracker, so nothing was written.')
  write('create', issue, 'Nothing was written to Tracker: the confirmation card got no answer in time.')
  write('create', issue, 'connect ECONNREFUSED 127.0.0.1:443')
  write('create', issue, 'title is required')
  expect(ledger.report(false).receipts.map(({ error }) => error)).toEqual([
    'declined',
    'declined',
    'offline',
    'input',
  ])
  expect(ledger.guard('tracker_create', false, issue)).toBeNull()
  expect(ledger.finish('I could not create it.')).toBe('I could not create it.')
})

it('asks once for a read-back, and then tells the user that the change is unconfirmed', () => {
  const { ledger, write } = open()
  expect(ledger.nudge()).toMatch(/^This ask is about Tracker, and you have not used the Tracker tools yet/)
  expect(ledger.nudge()).toBeNull()
  write('create', issue, '', { id: 'T-9' })
  expect(ledger.nudge()).toMatch(/^Before you finish: You changed Tracker but have not read the result back/)
  expect(ledger.nudge()).toBeNull()
  expect(ledger.finish('Done. ')).toBe(
    "Done. I couldn't read the change back from Tracker, so I can't confirm it landed. Check Tracker before trying again.",
  )
  expect(ledger.finish('Done.')).toBe('Done.')
})

it.each([
  ['Tracker needs you to sign in again.', 'Sign in to Tracker first, I would say.', false],
  ['Tracker needs a new key. Paste one in Connections.', 'Please paste a new Tracker key.', false],
  ['Tracker needs a new key. Paste one in Connections.', 'Sign in to Tracker again.', true],
  ['Tracker needs you to sign in again.', 'I found nothing.', true],
])('after "%s" adds to "%s" what is missing: %s', (error, answer, isAdded) => {
  const { ledger } = open()
  ledger.settle('tracker_search', true, false, 5, error)
  expect(ledger.outcome(true)).toBe('needs_reconnect')
  expect(ledger.nudge()).toBeNull()
  expect(ledger.finish(answer) !== answer).toBe(isAdded)
})

const firstPage = { issues: [{ id: 'T-1' }], has_more: true }
it.each([
  ['How many open issues do I have?', { limit: 50 }, true],
  ['Which issues are open?', {}, true],
  ['Which issues are open?', { limit: 50 }, false],
  ['Show my latest issue', {}, false],
  ['Show all issues of the last week', {}, true],
])('for "%s" with %j tells of unread pages: %s', (ask, input, isTold) => {
  const { ledger, read } = open(ask)
  read(input, firstPage)
  expect(ledger.nudge()?.includes('said more pages exist') ?? false).toBe(isTold)
  expect(ledger.finish('You have at least 40.')).toBe('You have at least 40.')
  expect(ledger.finish('You have 40.').endsWith('only the first page of results from Tracker.')).toBe(isTold)
})

it('reports hashes in place of ids', () => {
  const { ledger, write } = open()
  write('update', { id: 'T-SECRET-1', title: 'Private', projectId: 'acme' }, '', { id: 'T-SECRET-1' })
  const report = ledger.report(false)
  expect(report).toMatchObject({ flags: { connectorRoute: 'on', verify: 'on' }, connectorShaped: true })
  expect(report.receipts[0]).toMatchObject({ resource: expect.any(String), workspace: expect.any(String) })
  expect(JSON.stringify(report)).not.toMatch(/SECRET|Private|acme/)
})

it('recognises the write that the user edited on the card', () => {
  const { ledger, read } = open()
  ledger.settle('tracker_create', false, false, 9, TIMED_OUT, { title: 'Edited title' }, issue)
  read({ query: 'edited title' }, { issues: [{ id: 'T-4', title: 'Edited title' }] })
  expect(ledger.guard('tracker_create', false, issue)).toMatch(/your lookup found/)
})

it('does not take an item for missing when the list was shortened', () => {
  const { ledger, read, write } = open()
  write('create', issue, TIMED_OUT)
  read({ query: 'Login fails' }, { issues: [], jarn_paging: { items: 90, complete: true } })
  expect(ledger.guard('tracker_create', false, issue)).toMatch(/without a clear result/)
  const cut = '[{"id": "T-1"\n...[9 more characters truncated]'
  ledger.settle('tracker_search', true, true, 5, wrapUntrusted('tracker', cut), { query: 'Login fails' })
  expect(ledger.guard('tracker_create', false, issue)).toMatch(/without a clear result/)
})
