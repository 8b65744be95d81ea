/*
 * Checks that whatever the preload bridge can send has a handler in a running Jarn. The bridge is
 * built here in the test process over an endpoint that only records, and callAll walks it to
 * collect the requests. Requests with an op are compared with the list that the debug server
 * returns, and members on plain channels are called in a real page instead. A member added to the
 * bridge is thus covered without a change to these tests.
 */
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { DEBUG_TOKEN_HEADER } from '../src/main/reporting/debug-server/request.ts'
import type { PageEndpoint } from '../src/platform/page-endpoint.ts'
import { createBridgeObjects } from '../src/preload/bridge.ts'
import { createIpcClient } from '../src/preload/client.ts'
import type { DomainEnvelope } from '../src/shared/ipc/ipc.ts'
import { jarnForTests } from './jarn.testing.ts'

const jarn = jarnForTests({ environment: { JARN_DEBUG: '1' } })

interface Request {
  /** The bridge member that made the request, as a page would name it. */
  member: string
  kind: 'calls' | 'messages'
  channel: string
  /** Absent on a plain channel. */
  op?: string
}

/** Calls every member of a bridge that is connected to nothing, and returns what they sent. */
function bridgeRequests(): Request[] {
  const requests: Request[] = []
  // Shared state: callAll sets it just before a call, and record reads it. A request is credited
  // to the right member only if it is sent before that call returns.
  let member = ''
  function record(kind: Request['kind'], channel: string, first: unknown) {
    const op = channel.startsWith('jarn:domain:') ? (first as DomainEnvelope).op : undefined
    requests.push({ member, kind, channel, op })
    // This promise never settles, so no member goes on with an invented answer.
    return new Promise<never>(() => {})
  }
  const page: PageEndpoint = {
    bootArguments: [],
    systemName: 'darwin',
    invoke: (channel, first) => record('calls', channel, first),
    send: (channel, first) => void record('messages', channel, first),
    on: () => () => {},
    expose() {},
    fixZoom() {},
  }
  function callAll(value: unknown, path: string[]): void {
    member = path.join('.')
    // The empty objects let a member read properties of its arguments without throwing.
    if (typeof value === 'function') value({}, {}, {})
    else if (typeof value === 'object' && value !== null)
      for (const [name, inner] of Object.entries(value)) callAll(inner, [...path, name])
  }
  callAll(createBridgeObjects(createIpcClient(page), page, false), [])
  return requests
}

it('has a handler of the right kind for every op of the bridge', async () => {
  const [, address, tokenFile = ''] = /listening on (\S+); the token is in (\S+)/.exec(jarn.log()) ?? []
  const headers = { [DEBUG_TOKEN_HEADER]: readFileSync(tokenFile, 'utf8').trim() }
  const registered: Record<Request['kind'], string[]> = await (
    await fetch(`${address}/ipc-ops`, { headers })
  ).json()

  const ops = bridgeRequests().filter(({ op }) => op !== undefined)
  // An empty list would let the next check pass without comparing anything.
  expect(ops).not.toEqual([])
  // The kind picks the list, so a handler for messages does not count for a call.
  expect(ops.filter(({ kind, channel, op }) => !registered[kind].includes(`${channel} ${op}`))).toEqual([])
})

it('has a handler for every plain channel of the bridge', async () => {
  // Messages are left out because they bring no reply in which a refusal could show.
  const members = bridgeRequests().flatMap(({ member, kind, op }) =>
    kind === 'calls' && !op ? [member] : [],
  )
  expect(members).not.toEqual([])
  for (const member of members) {
    // A handler may refuse the missing arguments; only the platform's own refusal counts.
    const failure = await jarn.run('index.html', `${member}().then(() => '', String)`)
    expect(failure, member).not.toMatch(/nobody answers on the channel/)
  }
})

it('refuses a page that calls an op of other pages, and says what to do', async () => {
  const failure = await jarn.run('island.html', `jarn.realtimeToken({}).then(() => '', String)`)
  expect(failure).toContain('The page "island" may not call jarn:realtime:token. If it should, add it')
})
