import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { macForTests } from '../../../../practice/mac/mac.testing.ts'
import type { SystemName } from '../../../platform/operating-system.ts'
import { runTool } from '../../../platform/run-tool.ts'
import { createServedHelper } from './served-helper.ts'

const mac = macForTests()
const children: ChildProcess[] = []
/** The machine may be too busy for the application's own time limits. */
const PATIENCE = 4

function setUp(name: SystemName, { serves = true } = {}) {
  const environment = { ...mac.environment, JARN_SYSTEM: name, TMPDIR: mac.folder }
  const run = vi.fn((tool: string, args: readonly string[], options = {}) =>
    runTool(tool, args, { ...options, environment }),
  )
  const helper = createServedHelper({
    os: {
      name,
      run,
      spawn: (tool, args, options = {}) =>
        spawn(tool, args, { ...options, env: { ...process.env, ...environment } }),
    },
    axBinaryPath: () => mac.helperPath,
    trackHelperChild(child) {
      children.push(child)
      mac.atEnd(() => child.kill('SIGKILL'))
      return child
    },
    helperShutdownBegun: () => false,
    policy: {
      axControlAllowed: () => true,
      accessibilityTrusted: () => true,
      inputSignal: () => undefined,
    },
    serves,
    patience: PATIENCE,
  })
  mac.atEnd(helper.getMacDaemonStack().client.stop)
  const ask = async (...args: string[]) => JSON.parse((await helper.runHelper(args)).stdout)
  return { ...helper, ask, run }
}

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await mac.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  await mac.person.call('openApp', { name: 'Notes' })
})

describe.each<[SystemName, object]>([
  ['darwin', { ok: true, name: 'Notes', bundle: 'practice.notes' }],
  ['win32', { ok: true, name: 'Notes', exe: 'Notes.exe' }],
])('on %s', (system, notes) => {
  test('answers through a persistent helper, however often it is killed', async () => {
    const { ask, run, startAxServe } = setUp(system)
    startAxServe()
    expect(await ask('frontapp')).toMatchObject(notes)
    children.at(-1)!.kill('SIGKILL')
    await once(children.at(-1)!, 'exit')
    expect(await ask('frontapp')).toMatchObject(notes)
    expect(run).not.toHaveBeenCalled()
  })

  test('times out a hanging command while the others continue', async () => {
    const { ask, runHelper } = setUp(system)
    await ask('frontapp')
    await mac.person.call('breakHelper', { command: 'dump', how: 'hang' })
    // Handled from the start, because it may reject before the other command is answered.
    const dump = expect(runHelper(['dump'], { timeout: 300 })).rejects.toMatchObject({ reason: 'timeout' })
    expect(await ask('frontapp')).toMatchObject(notes)
    await dump
    await mac.person.call('breakHelper', { command: 'dump', how: null })
    expect(await ask('dump')).toEqual(expect.arrayContaining([expect.objectContaining({ label: 'Note' })]))
  })

  test('answers every caller, including queued ones, when the whole helper hangs', async () => {
    const { ask, runHelper } = setUp(system)
    await ask('frontapp')
    children.at(-1)!.kill('SIGSTOP')
    const lines = ['frontapp', 'mouse_move 1 1', 'sysmodal', 'dump', 'listwindows']
    const started = performance.now()
    const outcomes = await Promise.allSettled(
      lines.map((line) => runHelper(line.split(' '), { timeout: 300 })),
    )
    expect(outcomes.map(({ status }) => status)).toEqual(lines.map(() => 'rejected'))
    // Shorter than every wait except the caller's own timeout.
    expect(performance.now() - started).toBeLessThan(PATIENCE * 4500)
  })

  test('runs each command in its own process without a persistent helper', async () => {
    const { ask, run, axServed } = setUp(system, { serves: false })
    expect(axServed(mac.helperPath, ['frontapp'])).toBeNull()
    expect(await ask('frontapp')).toMatchObject(notes)
    expect(run).toHaveBeenCalledOnce()
  })

  test('drops queued input on a stop', async () => {
    const { ask, runHelper, cancelQueuedInput } = setUp(system)
    await ask('frontapp')
    await mac.person.call('breakHelper', { command: 'mouse_move', how: 'hang' })
    runHelper(['mouse_move', '1', '1'], { timeout: 60_000 }).catch(() => {})
    const waiting = runHelper(['keys', 'a'], { timeout: 60_000 })
    await ask('frontapp')
    cancelQueuedInput('stop')
    await expect(waiting).rejects.toMatchObject({ code: 'ABORT_ERR' })
    await mac.person.call('breakHelper', { command: 'mouse_move', how: null })
  })
})

test('without a daemon, fails a served command on macOS and falls back to the serve process on Windows', async () => {
  await mac.person.call('breakHelper', { command: 'daemon', how: 'die' })
  const { ask, run } = setUp('darwin')
  await expect(ask('frontapp')).rejects.toThrow('Daemon unavailable')
  expect(run).not.toHaveBeenCalled()
  const { stdout } = await setUp('win32').runHelper(['frontapp'], { timeout: 120_000 })
  expect(JSON.parse(stdout)).toMatchObject({ exe: 'Notes.exe' })
  await mac.person.call('breakHelper', { command: 'daemon', how: null })
})

test('never serves commands that take JSON input', async () => {
  const { runHelper, run, axServed } = setUp('darwin')
  expect(axServed(mac.helperPath, ['menu'])).toBeNull()
  const { stdout } = await runHelper(['pbstate', '--field'], { input: '{"text":"x"}' })
  expect(JSON.parse(stdout)).toMatchObject({ ok: true, field: expect.any(String) })
  expect(run).toHaveBeenCalledOnce()
})

test('controls the Mac through typed operations', async () => {
  const { backend } = setUp('darwin').getMacDaemonStack()
  const found = await backend.ax.axFind({ text: 'Note', role: 'textarea' })
  const [field] = (found.ok ? found.result.elements : []) as { x: number; y: number; w: number; h: number }[]
  const centre = { x: field!.x + field!.w / 2, y: field!.y + field!.h / 2 }
  expect(await backend.input.click(centre)).toMatchObject({ ok: true })
  expect(await backend.input.typeText('--delay-ms=5 is text too')).toMatchObject({ ok: true })
  expect(await backend.ax.focusedElement()).toMatchObject({
    result: { label: 'Note', value: expect.stringContaining('--delay-ms=5 is text too') },
  })
  // The error's fields distinguish the helper's refusal from a lost daemon.
  expect(await backend.ax.terminalText(1)).toMatchObject({ error: { data: { error: 'no-window' } } })
})
