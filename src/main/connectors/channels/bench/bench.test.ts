/*
 * Tests the bench against a made-up host with one connected service, `tracker`. The refusal rules
 * are first judged alone, in a table with one row for each outcome. The later tests run the
 * listing and the read through the same fake `deps`, where `setUp` can change the connection or
 * the discovery status to make the service unable to answer. The last test replaces the clock to
 * see a read time out.
 */
import { expect, it, vi } from 'vitest'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import type { ConnectorTool, DiscoveryStatus } from '../../contract/tool.ts'
import { type BenchDeps, benchConnectorList, benchConnectorRead, benchConnectorTools } from './bench-reads.ts'
import { type BenchRefusal, benchReadRefusal } from './read-refusal.ts'

/**
 * The 5 among the required arguments is there to be dropped: the tool list is expected to name
 * `project` alone.
 */
const tool = (mcpName: string, changes: Partial<ConnectorTool> = {}): ConnectorTool => ({
  name: `tracker_${mcpName}`,
  mcpName,
  service: 'tracker',
  connectionId: 'c1',
  description: '',
  inputSchema: { required: ['project', 5] },
  write: false,
  readOnlyHint: true,
  descriptionHash: '',
  descriptionChanged: false,
  ...changes,
})
const list = tool('list_issues')
/**
 * Whether this tool writes depends on its `method` argument, so the two rows that use it differ
 * only in that: `getIssues` passes and `deleteIssue` is a `write_call`.
 */
const anyMethod = tool('call', { readOnlyHint: false, readCall: { methodArg: 'method' } })

const circular: Record<string, unknown> = {}
// An object that holds itself makes `JSON.stringify` throw, which has to end as `bad_args` and not
// as an exception.
circular.self = circular

// The checks run in a fixed order and the first that fails decides, so each row passes those
// before the one it names.
it.each<[string, Parameters<typeof benchReadRefusal>, BenchRefusal | undefined]>([
  ['a read', [list, 'tracker', {}, true], undefined],
  ['arguments in a list', [list, 'tracker', [], true], 'bad_args'],
  ['arguments that are no JSON', [list, 'tracker', circular, true], 'bad_args'],
  ['an unknown tool', [undefined, 'tracker', {}, true], 'not_listed'],
  ["another service's tool", [list, 'notion', {}, true], 'wrong_service'],
  ['a tool that runs SQL', [tool('execute_sql'), 'tracker', {}, true], 'side_effect'],
  [
    'a tool that nobody marks as reading',
    [tool('sync', { readOnlyHint: false }), 'tracker', {}, true],
    'write_tool',
  ],
  ['a method that reads', [anyMethod, 'tracker', { method: 'getIssues' }, true], undefined],
  ['a method that writes', [anyMethod, 'tracker', { method: 'deleteIssue' }, true], 'write_call'],
  ['a tool that the model may not see', [list, 'tracker', {}, false], 'held'],
])('judges %s', (_name, args, refusal) => {
  expect(benchReadRefusal(...args)).toBe(refusal)
})

function setUp(
  changes: { connection?: Partial<ConnectorConnection>; status?: Partial<DiscoveryStatus> } = {},
) {
  const call = vi.fn(async () => ({ text: 'Two issues', isError: false, tool: list }))
  const connection = {
    id: 'c1',
    service: 'tracker',
    scopes: [],
    ...changes.connection,
  } as ConnectorConnection
  const hidden = { id: 'old', name: 'Old', hidden: true, authModes: ['dcr'] }
  const deps = {
    host: () => ({
      connections: () => [connection],
      catalogEntries: () => [{ id: 'tracker', name: 'Tracker', authModes: ['dcr'] }, hidden],
      // `create_issue` keeps `readOnlyHint: true` and is still expected to count as a write, so
      // the hint alone doesn't make a tool a read.
      allTools: async () => [list, tool('create_issue')],
      tools: async () => [list],
      // Undefined unless a test sets a status, which the listing takes as no failure.
      discoveryStatus: () => changes.status,
      call,
    }),
    isBuiltIn: () => true,
    writesEnabled: () => false,
  } as unknown as BenchDeps
  return { deps, call }
}

it('lists the services and the tools', async () => {
  const { deps } = setUp()
  expect(await benchConnectorList(deps)).toMatchObject({
    views: [{ service: 'tracker', connection: { id: 'c1', writesEnabled: false } }],
    hidden: [{ service: 'old', name: 'Old' }],
  })
  const required = ['project']
  expect(await benchConnectorTools(deps, 'tracker')).toMatchObject({
    tools: [
      { name: 'tracker_list_issues', write: false, exposed: true, readCall: false, required },
      { name: 'tracker_create_issue', write: true, exposed: false, readCall: false, required },
    ],
  })
})

it('runs a read, and neither a write nor a service that cannot answer', async () => {
  const { deps, call } = setUp()
  const read = (name: string, by = deps) => benchConnectorRead(by, { service: 'tracker', tool: name })
  expect(await read('tracker_create_issue')).toMatchObject({ ok: false, refused: 'write_tool' })
  // The refusal has to come before the host is called, not from the call.
  expect(call).not.toHaveBeenCalled()
  // "Two issues" has 10 characters.
  expect(await read('tracker_list_issues')).toMatchObject({ ok: true, chars: 10 })
  expect(await benchConnectorRead(deps, { service: 'tracker', tool: 5 })).toMatchObject({
    refused: 'bad_args',
  })

  const signedOut = setUp({ connection: { needsReauth: true } }).deps
  expect(await read('tracker_list_issues', signedOut)).toMatchObject({ error: 'auth_expired' })
  // The lists themselves still resolve here; the status alone makes the listing fail.
  const failing = setUp({ status: { state: 'error', reason: 'TypeError' } }).deps
  expect(await read('tracker_list_issues', failing)).toMatchObject({
    error: 'tools_list_error',
    errorReason: 'TypeError',
  })
})

it('ends a read that takes too long, after a second at the least', async () => {
  const { deps, call } = setUp()
  // A call that never settles and ignores its signal, so only the timer can end the read.
  call.mockReturnValue(new Promise(() => {}))
  const request = { service: 'tracker', tool: 'tracker_list_issues', timeoutMs: 10 }
  vi.useFakeTimers()
  const reply = benchConnectorRead(deps, request).finally(() => vi.useRealTimers())
  // The 10 ms asked for are raised to 1000. The asynchronous form lets the promises of the listing
  // settle first, because the timer is set only after them.
  await vi.advanceTimersByTimeAsync(1000)
  expect(await reply).toMatchObject({ error: 'timeout', timeoutMs: 1000 })
  const [[, , context]] = call.mock.calls as unknown as [[string, object, { signal: AbortSignal }]]
  // The call must also be told to stop, not merely left behind.
  expect(context.signal.aborted).toBe(true)
})
