import { beforeEach, expect, it, vi } from 'vitest'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { HOLD_SNOOZE_MS, type ParkedConnectorAsk, ParkedConnectorAsks } from './parked-asks.ts'
import { type ResumeDeps, resumeAfterConnect } from './resume-after-connect.ts'
import { createServiceRequests } from './service-requests.ts'

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))

const ENDPOINT = 'https://mcp.tracker.com/mcp'
const ISSUER = 'https://auth.tracker.com'
const SIGN_IN = { issuer: ISSUER, resource: ENDPOINT }

type Parking = Parameters<ParkedConnectorAsks['park']>[0]
/**
 * A read that was parked because its connection c1 was signed out. Tests change only the fields
 * they are about.
 */
const parking = (changes: Partial<Parking> = {}): Parking => ({
  ask: 'How many open issues do I have?',
  service: 'tracker',
  name: 'Tracker',
  verb: 'read',
  reason: 'signed_out',
  account: 'ann',
  identity: { id: 'c1', endpoint: ENDPOINT, ...SIGN_IN },
  ...changes,
})

it('keeps one ask, hands it out once, and lets it expire', () => {
  let now = 1000
  // The clock is read through the closure, so assigning to now moves time for the asks.
  const asks = new ParkedConnectorAsks({ ttlMs: 100, now: () => now })
  asks.park(parking({ service: 'mail' }))
  const notice = asks.park(parking({ reason: 'changed_tools', holdCount: 2 }))
  // The id holds the start time in base 36, where 1000 is "rs", and 2 for the second ask parked.
  // Expiry is 1000 + 100 = 1100.
  expect(notice).toEqual({
    id: expect.stringMatching(/^park-rs-2$/),
    service: 'tracker',
    name: 'Tracker',
    expiresAt: 1100,
    hold: { kind: 'changed_tools', count: 2 },
  })
  // The second ask replaced the one for mail. Asking for the wrong service must not use up the ask
  // that is held, as the next line shows.
  expect(asks.take('mail')).toBeUndefined()
  expect(asks.take('tracker')?.id).toBe(notice.id)
  expect(asks.take('tracker')).toBeUndefined()
  asks.park(parking())
  // The ask is already gone at the very moment of expiresAt, not one tick later.
  now = 1100
  expect(asks.current()).toBeUndefined()
})

it('remembers for a while that the user said "Not now" to a hold, but not to a sign-in', () => {
  let now = 0
  const asks = new ParkedConnectorAsks({ now: () => now })
  asks.drop(asks.park(parking()).id, 'cancel')
  asks.drop(asks.park(parking({ reason: 'writes_off' })).id, 'cancel')
  // An id that isn't parked drops nothing and reports false.
  expect(asks.drop('other', 'cancel')).toBe(false)
  // A snooze belongs to one reason: declining the hold on writes doesn't silence a later hold on
  // changed tools.
  expect([asks.snoozed('tracker', 'writes_off'), asks.snoozed('tracker', 'changed_tools')]).toEqual([
    true,
    false,
  ])
  // The snooze began at 0, so this is its first moment after the end.
  now = HOLD_SNOOZE_MS
  expect(asks.snoozed('tracker', 'writes_off')).toBe(false)
})

const connected = (changes: Partial<ConnectorConnection> = {}): ConnectorConnection => ({
  id: 'c1',
  service: 'tracker',
  endpoint: ENDPOINT,
  readOnly: true,
  authMode: 'dcr',
  scopes: [],
  connectedAt: 1,
  ...SIGN_IN,
  ...changes,
})
/**
 * A connection made with a key has no issuer or resource. The explicit undefined is needed, since
 * it overwrites the SIGN_IN fields spread before it in connected().
 */
const keyed = { issuer: undefined, resource: undefined }

// Each row holds a name, changes to the parked ask, changes to the new connection, and a part of
// the refusal. Undefined in the last place means that the ask goes on.
it.each<[string, Partial<ParkedConnectorAsk>, Partial<ConnectorConnection>, string | undefined]>([
  ['the same service', {}, {}, undefined],
  [
    'a service that was never connected',
    { reason: 'not_connected', identity: { id: '', endpoint: ENDPOINT } },
    {},
    undefined,
  ],
  ['a new key for the same service', { identity: { id: 'c1', endpoint: ENDPOINT } }, keyed, undefined],
  [
    'a key for another server',
    { identity: { id: 'c1', endpoint: ENDPOINT } },
    { ...keyed, endpoint: 'https://eu.tracker.com' },
    'different Tracker',
  ],
  [
    'a service without an MCP server',
    { identity: { id: 'c1', endpoint: ENDPOINT, issuer: SIGN_IN.issuer } },
    { resource: undefined },
    undefined,
  ],
  ['another server', {}, { issuer: 'https://auth.other.com' }, 'different Tracker'],
  ['a lifted hold on another connection', { reason: 'writes_off' }, { id: 'c2' }, 'different Tracker'],
  ['a connection that is signed out again', {}, { needsReauth: true }, 'still is not signed in'],
  ['another Jarn account', { account: 'bob' }, {}, 'You switched Jarn accounts'],
  ['a write while changes are off', { verb: 'write' }, {}, 'Changes to Tracker are off'],
  ['a tool that is missing', { tool: 'tracker_save' }, {}, 'without access to what that request needs'],
])('decides whether an ask goes on after connecting %s', async (_name, parked, connection, line) => {
  const asks = new ParkedConnectorAsks()
  asks.park(parking(parked))
  // The only tool on offer, so the row that asks for tracker_save finds it missing.
  const tools = [{ name: 'tracker_list', input_schema: { type: 'object' as const } }]
  const deps = {
    host: {
      connections: () => [connected(connection)],
      // Writes are off in every row. Reads pass all the same, and only the row with a write is
      // refused for it.
      writesOn: () => false,
      forTask: () => ({ definitions: async () => ({ tools, hot: [] }) }),
    },
    account: async () => 'ann',
  } as unknown as ResumeDeps
  const event = await resumeAfterConnect(asks, 'tracker', deps)
  expect(event).toMatchObject(line ? { ok: false, line: expect.stringContaining(line) } : { ok: true })
  // The first call takes the ask out even when it refuses, so a second connect can't run it again.
  expect(await resumeAfterConnect(asks, 'tracker', deps)).toBeUndefined()
})

it('keeps a wish for a service until the backend has taken it', async () => {
  let stored: unknown
  const values = {
    // Hands out a copy, so a change to what was read counts only once set is called.
    get: () => structuredClone(stored),
    set: (_key: string, value: unknown) => {
      stored = value
      return { ok: true }
    },
  } as unknown as KeyValueStore
  const sent: unknown[] = []
  // One status for each send, in order. After 404 and 500 the wish stays queued, 200 delivers it,
  // and 422 ends it as if sent, because repeating it would not help.
  const replies = [404, 500, 200, 200, 422]
  const requests = createServiceRequests({
    values,
    backend: {
      supabaseUrl: 'http://localhost:54321',
      supabaseAnonKey: 'public',
      getAccessToken: async () => 'token',
      async fetchImpl(_address, init) {
        sent.push(JSON.parse(String(init?.body)))
        return new Response(null, { status: replies.shift()! })
      },
    },
  })
  // Nothing is left of this name once spaces and the ellipsis are gone.
  expect(await requests.request({ name: ' … ' })).toMatchObject({ ok: false })
  expect(await requests.request({ name: 'Café Planner', group: 'planning', service: '../x' })).toEqual({
    ok: true,
    sent: false,
    queued: 1,
  })
  // Case and accents don't make a new wish, so the queue stays at 1. The later wording replaces
  // the earlier one, whose group is absent from what is sent below.
  expect(await requests.request({ name: 'cafe planner', note: 'For the\nshop' })).toMatchObject({ queued: 1 })
  await requests.flush()
  expect(sent.at(-1)).toEqual({ name: 'cafe planner', note: 'For the shop', source: 'input' })
  expect(await requests.request({ name: 'Other', source: 'soon' })).toEqual({ ok: true, sent: true })
  expect(await requests.request({ name: 'Refused' })).toEqual({ ok: true, sent: true })
})
