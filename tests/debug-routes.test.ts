/*
 * Runs the application with its debug server on and checks it by HTTP routes, by scripts in its
 * pages and by what its bridge sends. `call` takes the server's address and token file from the
 * application's log, so it works once `beforeAll` has seen the listening line. For the checks on
 * handlers, `bridgeRequests` builds the real bridge on an endpoint that merely records, and the
 * tests compare the records with the running application. The tests share one application and one
 * scripted model, whose replies are queued before the request that uses them.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { bareSituation } from '../src/main/agent/situation/bare-situation.ts'
import { inspectImageDimensions } from '../src/main/desktop/perception/images/inspect.ts'
import { DEBUG_TOKEN_HEADER } from '../src/main/reporting/debug-server/request.ts'
import type { PageEndpoint } from '../src/platform/page-endpoint.ts'
import { createBridgeObjects } from '../src/preload/bridge.ts'
import { createIpcClient } from '../src/preload/client.ts'
import type { DomainEnvelope } from '../src/shared/ipc/ipc.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests({ environment: { JARN_DEBUG: '1' } })
beforeAll(async () => {
  await jarn.signIn()
  await soon.passes(() => expect(jarn.log()).toContain('[jarn-debug] listening on'))
})

/** Calls a route of the debug server as a local tool does, with the token from its file. */
async function call(path: string, body?: object) {
  // Without the log line, `tokenFile` is '' and reading it throws, so a call made too early fails
  // here and sends nothing.
  const [, address, tokenFile = ''] = /listening on (\S+); the token is in (\S+)/.exec(jarn.log()) ?? []
  const token = readFileSync(tokenFile, 'utf8').trim()
  // The presence of a body picks the method: `call('/processes')` is a GET, while
  // `call('/native-modules', {})` is a POST with an empty object.
  const reply = await fetch(`${address}${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json', [DEBUG_TOKEN_HEADER]: token },
    body: body && JSON.stringify(body),
  })
  return reply.json()
}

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
  // `record` reads this at the moment of sending, so a request is put down to the right member
  // only if that member sends before it returns.
  let member = ''
  function record(kind: Request['kind'], channel: string, first: unknown) {
    const op = channel.startsWith('jarn:domain:') ? (first as DomainEnvelope).op : undefined
    requests.push({ member, kind, channel, op })
    // The promise never settles, so bridge code that waits for a reply goes no further.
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
  // Walks nested objects down to their functions, joining the names on the way: `realtimeToken`
  // inside `jarn` becomes `jarn.realtimeToken`. The empty objects let a member read fields of its
  // arguments without throwing.
  function callAll(value: unknown, path: string[]): void {
    member = path.join('.')
    if (typeof value === 'function') value({}, {}, {})
    else if (typeof value === 'object' && value !== null)
      for (const [name, inner] of Object.entries(value)) callAll(inner, [...path, name])
  }
  callAll(createBridgeObjects(createIpcClient(page), page, false), [])
  return requests
}

it('answers an ask, and proposes a click on a picture of the answer without clicking', async () => {
  // An answer with code stays up until it is closed. The code is on a line of its own in the page's text.
  jarn.model.queue(answerWith('The capital of Peru is `Lima`.'))
  const shown = async () => (await jarn.island()).replaceAll('\n', '')
  const text = 'What is the capital of Peru?'
  expect(await call('/ask', { text })).toEqual({ ok: true, text })
  await soon(shown).toContain('The capital of Peru is Lima.')

  const folder = join(jarn.folder, 'capture')
  const path = join(folder, 'island.png')
  expect(await call('/island-shot', { path })).toMatchObject({ ok: true, path })
  // The size comes from the picture itself, so the click is in its pixels: at a width of 800 the
  // model clicks at 730, 70, and the route must return that point unchanged.
  const { width, height } = inspectImageDimensions(readFileSync(path))!
  const close = { label: 'Close', role: 'AXButton', source: 'ax', frame: { x: 0, y: 0, w: 10, h: 10 } }
  const capture = { app: { name: 'Jarn' }, image: 'island.png', width, height, controls: [close] }
  writeFileSync(join(folder, 'capture.json'), JSON.stringify(capture))

  const input = { coordinate: [width - 70, 70] }
  jarn.model.queue({ kind: 'hands', calls: [{ name: 'left_click', toolset: 'computer', input }] })
  expect(await call('/click-dry', { ask: 'Close the answer', captureDir: folder })).toMatchObject({
    ok: true,
    acted: false,
    toolUses: [{ action: 'left_click', capturePoint: { x: width - 70, y: 70 } }],
  })
  // The recorded request shows that the control from `capture.json` reached the model as text. The
  // answer still on the island then shows that nothing was clicked.
  const [turn] = jarn.model.requests('hands')
  expect([turn?.ask, turn?.text]).toEqual(['Close the answer', expect.stringContaining('[2] button "Close"')])
  expect(await shown()).toContain('The capital of Peru is Lima.')
})

it('makes the planner calls of an ask without running their plans', async () => {
  const ask = { said: '', via: 'typed' } as const
  const situation = bareSituation('', ask, ['open', 'answer'], new Date().toISOString())
  const opensNotes = { ok: true, plan: { steps: [{ tool: 'open', target: 'Notes' }] } }
  expect(await call('/lane-dry', { ask: 'open Notes', situation })).toMatchObject({
    ok: true,
    reply: {
      question: false,
      card: { ok: true, yes: false },
      sonnet: opensNotes,
      haiku: { ...opensNotes, refusal: null },
      first: { ...opensNotes, ok_move: true },
    },
  })
  // An opened Notes would have such a window, so null shows that the plan was not carried out.
  const notes = `document.querySelector('.window[data-app=Notes]')`
  expect(await jarn.person.call('run', { script: notes })).toBeNull()
})

it('lists the main process with its CPU and memory use', async () => {
  const { processes } = await call('/processes')
  // `toMatchObject` also compares the length of an array, so a second process in the list would
  // fail this.
  expect(processes).toMatchObject([{ type: 'Browser', cpuPercent: expect.any(Number) }])
  expect(jarn.running()).toContain(processes[0].pid)
  expect(processes[0].memoryMB).toBeGreaterThan(20)
})

it('has a handler of the right kind for every op of the bridge', async () => {
  const registered: Record<Request['kind'], string[]> = await call('/ipc-ops')

  const ops = bridgeRequests().filter(({ op }) => op !== undefined)
  // Without this check, a walk that found no ops would let the next line pass on an empty list.
  expect(ops).not.toEqual([])
  expect(ops.filter(({ kind, channel, op }) => !registered[kind].includes(`${channel} ${op}`))).toEqual([])
})

it('has a handler for every plain channel of the bridge', async () => {
  // Messages are left out because they get no reply in which a refusal could show.
  const members = bridgeRequests().flatMap(({ member, kind, op }) =>
    kind === 'calls' && !op ? [member] : [],
  )
  expect(members).not.toEqual([])
  // Both outcomes become a string, '' on success and the error's text on rejection, so a handler
  // that rejects doesn't end the loop.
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

it('starts the native programs of the running application', async () => {
  expect(await call('/native-modules', {})).toMatchObject({
    pty: 'ok: exit=0 out=pty-ok',
    sharp: expect.stringMatching(/^ok/),
    rg: expect.stringMatching(/^ok: PATH ripgrep/),
  })
})
