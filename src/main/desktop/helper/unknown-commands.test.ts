import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { afterEach, expect, test, vi } from 'vitest'
import { HelperRunError } from './run-result.ts'
import { createUnknownCommands } from './unknown-commands.ts'

afterEach(() => vi.restoreAllMocks())

test('runs the helper once for a command that it lacks, and again after any other failure', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const start = vi.fn(async ([word]: readonly string[]) => {
    const error = word === 'menu' ? 'unknown-command' : 'usage'
    throw new HelperRunError('failed', { code: 2, stdout: JSON.stringify({ ok: false, error }) })
  })
  const run = createUnknownCommands().refuse(start)
  for (const word of ['menu', 'menu', 'dump', 'dump'])
    await expect(run([word])).rejects.toMatchObject({ code: 2 })
  expect(start.mock.calls.map(([[word]]) => word)).toEqual(['menu', 'dump', 'dump'])
  expect(warn).toHaveBeenCalledOnce()
})

test('learns from the exit code of a persistent helper that it lacks the mode', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const unknown = createUnknownCommands()
  const end = (code: number) => once(unknown.follow(spawn('/bin/sh', ['-c', `exit ${code}`])), 'exit')
  await end(1)
  expect(unknown.has('-c')).toBe(false)
  await end(2)
  expect(unknown.has('-c')).toBe(true)
})
