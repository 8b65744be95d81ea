import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createHelperChildren } from './helper-children.ts'

let log: ReturnType<typeof vi.spyOn>
let warn: ReturnType<typeof vi.spyOn>
const started: ChildProcess[] = []
beforeEach(() => {
  log = vi.spyOn(console, 'log').mockImplementation(() => {})
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  for (const child of started.splice(0)) child.kill('SIGKILL')
  vi.restoreAllMocks()
})

/** Starts a process that reports when it is ready for signals. */
async function start(script = ''): Promise<ChildProcess> {
  const child = spawn(process.execPath, ['-e', `${script}; setInterval(() => {}, 1e6); console.log('ready')`])
  started.push(child)
  await once(child.stdout, 'data')
  return child
}
const ended = async (child: ChildProcess) => (await once(child, 'exit'))[1]

test('kills all children at quit, including those that ignore SIGTERM', async () => {
  const { trackHelperChild, killAllHelperChildren, helperShutdownBegun } = createHelperChildren()
  const gone = trackHelperChild(await start(), 'knock')
  gone.kill()
  await ended(gone)
  const missing = trackHelperChild(spawn('/no/such/helper'), 'eyes')
  await once(missing, 'error')
  const obedient = trackHelperChild(await start(), 'watch')
  const stubborn = trackHelperChild(await start('process.on("SIGTERM", () => {})'), 'ptt-monitor')
  expect(helperShutdownBegun()).toBe(false)

  const signals = Promise.all([ended(obedient), ended(stubborn)])
  expect(killAllHelperChildren('before-quit', { graceMs: 100 })).toBe(2)
  expect(log.mock.calls).toEqual([
    ['[jarn-desktop] helper-children: SIGTERM to 2 (watch, ptt-monitor) on before-quit'],
  ])
  expect(await signals).toEqual(['SIGTERM', 'SIGKILL'])
})

test('kills a helper that starts after the shutdown has begun', async () => {
  const { trackHelperChild, killAllHelperChildren, helperShutdownBegun } = createHelperChildren()
  expect(killAllHelperChildren('before-quit')).toBe(0)
  expect(killAllHelperChildren('process-exit', { hard: true })).toBe(0)
  expect([helperShutdownBegun(), log.mock.calls]).toEqual([true, []])
  const late = trackHelperChild(await start(), 'eyes')
  expect(await ended(late)).toBe('SIGKILL')
  expect(warn.mock.calls).toEqual([
    ['[jarn-desktop] helper-children: eyes spawned after shutdown began (before-quit), killing it'],
  ])
  expect(killAllHelperChildren('will-quit')).toBe(0)
})
