import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { runTool } from '../../../platform/run-tool.ts'
import { runHelperProcess } from './run-once.ts'
import type { AxRunOptions } from './run-result.ts'
import { createAxServe } from './windows-server.ts'

const helper = join(import.meta.dirname, 'fake-helper.testing.ts')
const children: ChildProcess[] = []
const folder = mkdtempSync(join(tmpdir(), 'jarn-server-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
let warn: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(async () => {
  const running = children.splice(0).filter(({ exitCode, signalCode }) => exitCode === null && !signalCode)
  // Otherwise the next test would receive their exit events.
  await Promise.all(running.map((child) => child.kill('SIGKILL') && once(child, 'exit')))
  vi.restoreAllMocks()
})
const logged = (): string[] =>
  warn.mock.calls.map(([line]: unknown[]) => String(line).replace('[jarn-desktop] ax-serve: ', ''))

function setUp({ faults = [] as string[], quits = false } = {}) {
  const starts: string[] = []
  const server = createAxServe({
    spawn(path, args) {
      const word = args[0]!
      starts.push(word)
      const fault = faults.find((each) => each.startsWith(word)) ?? ''
      if (fault.endsWith('throw')) throw new Error('EPERM')
      const env = { ...process.env, FAKE_HELPER_FAULT: fault, TMPDIR: folder }
      const child = spawn(process.execPath, [path, ...args], { env, stdio: ['pipe', 'pipe', 'inherit'] })
      children.push(child)
      return child
    },
    async runOnce(path, args, options) {
      starts.push(args[0]!)
      return runHelperProcess({ run: runTool }, process.execPath, [path, ...args], options)
    },
    shuttingDown: () => quits,
    readyTimeoutMs: 100_000,
    // On a slow machine, too, the starts and the missed reads follow each other closely.
    now: () => 0,
  })
  /** Returns the command as the helper echoes it, or the error. */
  const run = (line: string, options?: AxRunOptions) =>
    server.run(helper, line.split(' '), { timeout: 120_000, ...options }).then(
      ({ stdout }) => JSON.parse(stdout).line.join(' '),
      ({ message }) => message,
    )
  async function heard() {
    const { stdout } = await server.run(helper, ['frontapp'])
    const requests: { method: string; lane: number }[] = JSON.parse(stdout).heard
    return requests.slice(0, -1).map(({ lane, method }) => `${lane} ${method}`)
  }
  return { server, run, heard, starts }
}

test('runs input and heavy reads in order, and quick reads at once', async () => {
  const { server, run, heard, starts } = setUp()
  const order: string[] = []
  const lines = ['keys slow', 'dump slow', 'keys b', 'dump b', 'focused c']
  await Promise.all(lines.map(async (line) => order.push(await run(line))))
  expect(order[0]).toBe('focused c')
  expect(order.indexOf('keys b')).toBeGreaterThan(order.indexOf('keys slow'))
  expect(await heard()).toEqual(['1 keys', '3 dump', '0 focused', expect.anything(), expect.anything()])
  expect(starts).toEqual(['daemon'])
  expect(server.stats()).toEqual({ queued: 0, busy: false, mode: 'daemon', restarts: 0 })
})

test('limits the output’s length, and rejects a failed command', async () => {
  const { server, run, starts } = setUp()
  await expect(server.run(helper, ['dump', 'long'], { maxBuffer: 100 })).rejects.toMatchObject({
    message: 'stdout maxBuffer length exceeded',
    code: 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER',
    stdout: expect.stringMatching(/^.{100}$/),
  })
  await expect(server.run(helper, ['dump', 'fail'])).rejects.toMatchObject({
    message: `Command failed: ${helper} dump`,
    code: 3,
    stdout: '{"ok":true,"line":["dump","fail"]}',
  })
  for (const how of ['refuse', 'grumble']) expect(await run(`keys ${how}`)).toBe('Command failed: keys')
  expect(starts).toEqual(['daemon'])
})

test.each([
  [[], 'jarn-ax-win daemon stopped during dump', 'daemon stopped (pipe reply too long)'],
  [['daemon crash'], 'jarn-ax-win reply too long', 'helper stopped (reply too long)'],
])('replaces a helper whose answer never ends: %j', async (faults, answer, line) => {
  const { run } = setUp({ faults })
  expect(await Promise.all([run('dump endless'), run('dump b')])).toEqual([answer, 'dump b'])
  expect(logged()).toContain(line)
})

test('replaces a daemon after its third missed quick read', async () => {
  const { run, starts } = setUp()
  await run('focused')
  for (const time of [1, 2]) {
    expect(await run('hittest hang', { timeout: 30 })).toBe('jarn-ax-win hittest timed out after 30ms')
    expect(logged()).toHaveLength(time)
  }
  expect(logged()[1]).toBe('lane-0 hittest timed out (2/3 in 30s); keeping daemon')
  const others = [run('dump hang'), run('keys hang')]
  await run('hittest hang', { timeout: 30 })
  expect(await Promise.all(others)).toEqual([
    'jarn-ax-win daemon stopped during dump',
    'jarn-ax-win daemon stopped during keys',
  ])
  expect(await run('focused')).toBe('focused')
  expect(starts).toEqual(['daemon', 'daemon'])
})

test('replaces the daemon when input hangs, and runs queued jobs on the new one', async () => {
  const { server, run, starts } = setUp()
  await run('focused')
  const waiting = [run('keys hang', { timeout: 50 }), run('keys a'), run('keys b')]
  expect(await Promise.all(waiting)).toEqual(['jarn-ax-win keys timed out after 50ms', 'keys a', 'keys b'])
  expect(starts).toEqual(['daemon', 'daemon'])
  expect(server.stats().restarts).toBe(1)
  expect(await run('keys die')).toBe('jarn-ax-win daemon exited during keys')
  expect(await run('keys c')).toBe('keys c')
})

test('reads the reply that came while the computer slept', async () => {
  const { run, starts } = setUp()
  await run('focused')
  const running = run('keys slow', { timeout: 400 })
  await nextTurn()
  // This process alone stands still.
  for (const end = performance.now() + 1000; performance.now() < end; );
  expect(await running).toBe('keys slow')
  expect(starts).toEqual(['daemon'])
})

test('drops only queued input on a stop', async () => {
  const { server, run, heard } = setUp()
  await run('focused')
  const running = run('keys slow')
  const waiting = [run('typeraw a'), run('mouse_up left'), run('dump')]
  expect(server.cancelQueuedInput('run ended')).toBe(1)
  expect(await Promise.all([running, ...waiting])).toEqual([
    'keys slow',
    'run ended',
    'mouse_up left',
    'dump',
  ])
  expect(logged()).toEqual(['dropped 1 queued input (run ended)'])

  const stop = new AbortController()
  const { signal } = stop
  const asked = ['keys slow', 'dump slow', 'keys b'].map((line) => run(line, { signal }))
  stop.abort()
  expect(await Promise.all(asked)).toEqual(['keys slow', 'dump slow', 'cancelled'])
  expect(await run('keys c', { signal })).toBe('cancelled')
  // Only the heavy read is cancelled once it runs.
  expect((await heard()).slice(-3)).toEqual(['1 keys', '3 dump', '0 cancel'])
})

test('falls back from the daemon to a serve process, and then to one process for each command', async () => {
  const serve = setUp({ faults: ['daemon crash'] })
  expect(await Promise.all(['keys a', 'dump b', 'keys c'].map((line) => serve.run(line)))).toEqual([
    'keys a',
    'dump b',
    'keys c',
  ])
  expect(serve.starts).toEqual(['daemon', 'daemon', 'daemon', 'serve'])
  expect(logged()).toEqual([
    'daemon gone (exit code=1 signal=null) before ready',
    'daemon gone (exit code=1 signal=null) before ready',
    'debouncing daemon restart (1000ms)',
    'daemon gone (exit code=1 signal=null) before ready',
    'daemon unsupported or failed to start; falling back to serve',
  ])
  const interrupted = [serve.run('keys hang', { timeout: 50 }), serve.run('keys die'), serve.run('keys d')]
  expect(await Promise.all(interrupted)).toEqual([
    'jarn-ax-win keys timed out after 50ms',
    'jarn-ax-win serve exited during keys',
    'keys d',
  ])
  expect(serve.server.stats()).toMatchObject({ mode: 'serve', queued: 0, busy: false })

  const once = setUp({ faults: ['daemon crash', 'serve crash'] })
  expect(await Promise.all([once.run('keys a'), once.run('dump b')])).toEqual(['keys a', 'dump b'])
  expect(once.starts.slice(-5)).toEqual(['serve', 'serve', 'serve', 'keys', 'dump'])
  expect(logged().at(-1)).toBe(
    'serve is not available (3 starts failed); helper calls run one process each, one at a time',
  )
  await expect(once.server.run(helper, ['dump', 'hang'], { timeout: 400 })).rejects.toMatchObject({
    killed: true,
  })
})

test('fails a job at once when the daemon can’t be spawned, until a serve process takes over', async () => {
  const { run, starts } = setUp({ faults: ['daemon throw'] })
  const unavailable = 'jarn-ax-win keys not run: daemon unavailable'
  expect([await run('keys a'), await run('keys b'), await run('keys c')]).toEqual([
    unavailable,
    unavailable,
    'keys c',
  ])
  expect(starts).toEqual(['daemon', 'daemon', 'daemon', 'serve'])
  expect(logged()).toEqual(Array(3).fill('daemon spawn threw (EPERM)'))
})

test.each([
  ['a daemon at once', [], 'jarn-ax-win daemon stopped during keys', 'daemon'],
  ['a serve process when its turn comes', ['daemon crash'], 'keys slow', 'helper'],
])('another helper takes over from %s', async (_case, faults, answer, stopped) => {
  const { server, run } = setUp({ faults })
  await run('keys a')
  const running = run('keys slow')
  const other = server.run(`${import.meta.dirname}/./fake-helper.testing.ts`, ['keys', 'b'])
  expect(await running).toBe(answer)
  expect(JSON.parse((await other).stdout).line).toEqual(['keys', 'b'])
  expect(logged().at(-1)).toBe(`${stopped} stopped (helper path changed)`)
})

test('starts nothing once Jarn quits, and does not wait for a helper that never becomes ready', async () => {
  const quitting = setUp({ quits: true })
  expect(await quitting.run('focused')).toBe('jarn-ax-win focused not run: app is quitting')
  expect(quitting.starts).toEqual([])

  const { server } = setUp()
  const late = server.run(helper, ['keys', 'a'], { timeout: 1 })
  await expect(late).rejects.toMatchObject({ message: 'not sent within 1ms', killed: false })
})
