import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { Lane } from '../../../shared/desktop/helper/daemon.ts'
import { type CallOptions, createAxDaemonMacClient } from './mac-daemon-client.ts'

vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  return { ...fs, rmSync: vi.fn(fs.rmSync) }
})

const helper = join(import.meta.dirname, 'fake-helper.testing.ts')
const endings: (() => void)[] = []
let warn: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  for (const end of endings.splice(0)) end()
  vi.restoreAllMocks()
})

function setUp(timeouts = {}) {
  const fault = { now: '' }
  const children: ChildProcess[] = []
  const spawnDaemon = vi.fn((path: string, args: string[]) => {
    const env = { ...process.env, FAKE_HELPER_FAULT: fault.now }
    const child = spawn(process.execPath, [path, ...args], { env, stdio: ['pipe', 'pipe', 'inherit'] })
    children.push(child)
    return child
  })
  const client = createAxDaemonMacClient({
    spawnDaemon,
    shuttingDown: () => false,
    readyTimeoutMs: 20_000,
    ...timeouts,
  })
  endings.push(client.stop)
  const ask = (lane: Lane, args: string[], options?: CallOptions) =>
    client.call(helper, lane, 'focused', { args }, { timeoutMs: 20_000, ...options })
  /** Returns the requests that the daemon received, excluding this query. */
  async function heard() {
    const reply = await ask(0, ['frontapp'])
    const requests = (reply.ok ? reply.result.heard : []) as { method: string; params: object }[]
    return requests.slice(0, -1)
  }
  return { client, ask, heard, spawnDaemon, children, fault }
}

test('serves all callers from one daemon, answering each request when it is done', async () => {
  const { ask, spawnDaemon } = setUp()
  const order: string[] = []
  const replies = await Promise.all(
    ['slow', 'now', 'refuse'].map((word) => ask(2, [word]).finally(() => order.push(word))),
  )
  expect(spawnDaemon).toHaveBeenCalledOnce()
  expect(order.at(-1)).toBe('slow')
  expect(replies).toEqual([
    { ok: true, lane: 2, ms: expect.any(Number), result: { ok: true, line: ['slow'] } },
    { ok: true, lane: 2, ms: expect.any(Number), result: { ok: true, line: ['now'] } },
    {
      ok: false,
      lane: 2,
      ms: expect.any(Number),
      error: { code: -32000, reason: 'unavailable', message: 'Daemon error' },
    },
  ])
  expect(replies[0]!.ms).toBeGreaterThan(100)
})

test('cancels input and heavy reads in the daemon when the caller gives up', async () => {
  const { ask, heard } = setUp()
  await ask(0, ['warm'])
  const stop = new AbortController()
  const asked = ([0, 1, 2, 3] as const).map((lane) => ask(lane, ['hang'], { timeoutMs: 60 }))
  const stopped = ask(1, ['hang'], { signal: stop.signal })
  for (const reply of await Promise.all(asked)) {
    const error = { reason: 'timeout', message: 'focused timed out after 60ms' }
    expect(reply).toMatchObject({ ok: false, ms: 60, error })
  }
  stop.abort()
  expect(await stopped).toMatchObject({ ok: false, error: { reason: 'aborted', message: 'aborted' } })
  const requests = await heard()
  // The first was the warm-up; the others came in the order of their lanes.
  const cancels = requests.filter(({ method }) => method === 'cancel').map(({ params }) => params)
  expect(cancels).toEqual([{ targetId: 3 }, { targetId: 5 }, { targetId: 6 }])
})

test('sends nothing for a caller that is not allowed or has aborted', async () => {
  const { ask, heard, spawnDaemon } = setUp()
  const aborted = { reason: 'aborted', message: 'aborted' }
  const refused = { reason: 'permission_denied', message: 'input-unavailable' }
  expect(await ask(1, ['a'], { signal: AbortSignal.abort() })).toMatchObject({ error: aborted })
  expect(await ask(1, ['b'], { allowed: () => false })).toMatchObject({ error: refused })
  expect(spawnDaemon).not.toHaveBeenCalled()

  // While the daemon starts, all of this may change.
  const stop = new AbortController()
  const answers = [true, false]
  const early = ask(1, ['c'], { signal: stop.signal })
  const changed = ask(1, ['d'], { allowed: () => answers.shift()! })
  stop.abort()
  expect(await early).toMatchObject({ error: aborted })
  expect(await changed).toMatchObject({ error: refused })
  expect(await heard()).toEqual([])
})

test('fails pending requests when the daemon dies, and starts a new one for the next', async () => {
  const { ask, spawnDaemon, children } = setUp()
  await ask(0, ['warm'])
  const [hanging, , dying] = await Promise.all([ask(0, ['hang']), ask(3, ['hang']), ask(1, ['die'])])
  for (const reply of [hanging, dying]) expect(reply).toMatchObject({ error: { reason: 'child_exit' } })
  expect(await ask(0, ['again'])).toMatchObject({ ok: true })
  children[1]!.kill('SIGKILL')
  await once(children[1]!, 'exit')
  expect(await ask(0, ['again'])).toMatchObject({ ok: true })
  expect(spawnDaemon).toHaveBeenCalledTimes(3)
})

test('answers all waiting callers on stop, and removes the socket where it can', async () => {
  const { ask, client, spawnDaemon } = setUp()
  const folder = () => dirname(spawnDaemon.mock.lastCall![1][1]!.replace('--socket=', ''))
  await ask(0, ['warm'])
  expect(statSync(folder()).mode & 0o777).toBe(0o700)
  client.stop()
  expect(existsSync(folder())).toBe(false)

  const waiting = ask(1, ['hang'])
  await ask(0, ['warm'])
  vi.mocked(rmSync).mockImplementationOnce(() => {
    throw new Error('EBUSY')
  })
  client.stop()
  expect(await waiting).toMatchObject({ error: { reason: 'aborted', message: 'Daemon stopped' } })
  rmSync(folder(), { recursive: true })
})

test('drops queued input in a running daemon, and starts none for that', async () => {
  const { ask, client, heard, spawnDaemon } = setUp()
  expect(await client.cancelQueuedLane1()).toBe(0)
  expect(spawnDaemon).not.toHaveBeenCalled()
  await ask(0, ['warm'])
  await client.cancelQueuedLane1()
  expect((await heard()).at(-1)).toMatchObject({ lane: 0, method: 'cancel_queued', params: {} })
})

test('replaces a silent daemon, but not a slow one', async () => {
  const { ask, spawnDaemon, children } = setUp({ silenceTimeoutMs: 300 })
  await ask(0, ['warm'])
  // A long drag times out: the daemon must stay alive to release the button.
  for (const _drag of [1, 2]) {
    expect(await ask(1, ['hang'], { timeoutMs: 400 })).toMatchObject({ error: { reason: 'timeout' } })
    expect(await ask(0, ['fine'])).toMatchObject({ ok: true })
  }
  expect(spawnDaemon).toHaveBeenCalledOnce()

  children[0]!.kill('SIGSTOP')
  for (const timeoutMs of [10, 400])
    expect(await ask(0, ['x'], { timeoutMs })).toMatchObject({ error: { reason: 'timeout' } })
  expect(await ask(0, ['again'])).toMatchObject({ ok: true })
  expect(spawnDaemon).toHaveBeenCalledTimes(2)
  await soon.passes(() => expect(children[0]!.signalCode).toBe('SIGKILL'))
})

test('reads the reply that came while the computer slept', async () => {
  const { ask } = setUp()
  await ask(0, ['warm'])
  const asked = ask(1, ['slow'], { timeoutMs: 400 })
  await nextTurn()
  // This process alone stands still.
  for (const end = performance.now() + 1000; performance.now() < end; );
  expect(await asked).toMatchObject({ ok: true })
})

test('answers in time when the daemon never becomes ready', async () => {
  const { ask, fault } = setUp({ readyTimeoutMs: 500 })
  fault.now = 'daemon mute'
  const [short, long] = await Promise.all([ask(0, ['x'], { timeoutMs: 50 }), ask(0, ['x'])])
  expect(short).toMatchObject({ error: { reason: 'timeout' } })
  expect(long).toMatchObject({ error: { reason: 'unavailable', message: 'Daemon unavailable' } })
  expect(warn.mock.calls).toEqual([['[jarn-desktop] ax-daemon-mac startup timed out after 500ms']])
})

test('abandons a daemon that never starts, until it is unparked', async () => {
  const { ask, client, fault, spawnDaemon } = setUp()
  fault.now = 'daemon crash'
  for (let time = 0; time < 6; time++) await ask(0, ['x'])
  expect(warn.mock.lastCall).toEqual(['[jarn-desktop] ax-daemon-mac parked: 5 starts failed'])
  expect(spawnDaemon).toHaveBeenCalledTimes(5)
  fault.now = ''
  expect(await ask(0, ['x'])).toMatchObject({ error: { reason: 'unavailable' } })
  client.unpark()
  expect(await ask(0, ['x'])).toMatchObject({ ok: true })
})
