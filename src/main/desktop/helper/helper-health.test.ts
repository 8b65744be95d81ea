import { accessSync, constants, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SystemName, ToolResult } from '../../../platform/operating-system.ts'
import { createHelperHealth, HELPER_QUIET_MS, type HelperFile } from './helper-health.ts'

let warn: ReturnType<typeof vi.spyOn>
let folder: string
beforeEach(() => {
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  folder = mkdtempSync(join(tmpdir(), 'jarn-helper-'))
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

const result = (code: number, stderr = ''): ToolResult => ({ code, stdout: '', stderr })

function setUp({
  system = 'darwin' as SystemName,
  mode = 0o755,
  file = undefined as HelperFile | undefined,
  included = true,
} = {}) {
  const path = join(folder, 'jarn-ax')
  writeFileSync(path, '#!/bin/sh\n', { mode })
  const clock = { now: 1_000_000 }
  const axBinaryPath = vi.fn((): string | null => path)
  const resetAxBinaryCache = vi.fn()
  const run = vi.fn(async () => result(0))
  const health = createHelperHealth({
    os: { name: system, run },
    included,
    axBinaryPath,
    resetAxBinaryCache,
    ...(file && { file }),
    now: () => clock.now,
  })
  return { ...health, path, clock, axBinaryPath, resetAxBinaryCache, run }
}

const isExecutable = (path: string) => {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
const lines = (): string[] => warn.mock.calls.map((call: unknown[]) => String(call[0]))

test('restores a lost execute bit at launch and when a start fails for it', () => {
  const { verifyHelperAtLaunch, path } = setUp({ mode: 0o644 })
  expect(verifyHelperAtLaunch()).toBe('ok')
  expect(isExecutable(path)).toBe(true)
  rmSync(path)

  const { noteHelperExecFailure, helperState, helperQuiet } = setUp({ mode: 0o644 })
  noteHelperExecFailure('ENOENT')
  expect(noteHelperExecFailure('EACCES')).toBe(true)
  expect([isExecutable(path), helperState(), helperQuiet()]).toEqual([true, 'ok', false])
  expect(lines()).toEqual([
    `[jarn-helper] helper had lost its executable bit; restored it (${path})`,
    expect.stringContaining('helper cannot run (ENOENT)'),
    `[jarn-helper] helper spawn hit EACCES; restored the executable bit (${path})`,
  ])
  // The bit is set, so something else prevents the start.
  expect(noteHelperExecFailure('EACCES')).toBe(true)
  expect([helperState(), helperQuiet()]).toEqual(['not-executable', true])
})

test('reports at launch a helper that can’t be repaired', () => {
  const file = { exists: () => true, isExecutable: () => false, makeExecutable: () => false }
  expect(setUp({ file }).verifyHelperAtLaunch()).toBe('not-executable')
  expect(lines()[0]).toMatch(/^\[jarn-helper\] helper is not executable and could not be repaired/)
  expect(setUp({ file, system: 'win32' }).verifyHelperAtLaunch()).toBe('ok')
})

test('looks twice for a missing helper, and not at all on other systems', () => {
  const { verifyHelperAtLaunch, axBinaryPath, resetAxBinaryCache } = setUp()
  axBinaryPath.mockReturnValueOnce(null)
  expect(verifyHelperAtLaunch()).toBe('ok')
  expect(resetAxBinaryCache).toHaveBeenCalledOnce()
  axBinaryPath.mockReturnValue(folder)
  expect(verifyHelperAtLaunch()).toBe('missing')
  const loop = join(folder, 'loop')
  symlinkSync(loop, loop)
  axBinaryPath.mockReturnValue(loop)
  expect(verifyHelperAtLaunch()).toBe('missing')

  const { axBinaryPath: noPath, ...without } = setUp({ included: false })
  noPath.mockReturnValue(null)
  expect(without.verifyHelperAtLaunch()).toBe('not-included')

  const other = setUp({ system: 'linux' })
  expect(other.verifyHelperAtLaunch()).toBe('unknown')
  expect(other.axBinaryPath).not.toHaveBeenCalled()
})

test('reports an invalid signature, unless the check fails or something worse is known', async () => {
  const check = async (answer: Promise<ToolResult>, meanwhile?: string) => {
    const { verifyHelperAtLaunch, noteHelperExecFailure, helperState, run } = setUp()
    run.mockReturnValueOnce(answer)
    expect(verifyHelperAtLaunch()).toBe('ok')
    if (meanwhile) noteHelperExecFailure(meanwhile)
    await new Promise(setImmediate)
    return helperState()
  }
  expect(await check(Promise.resolve(result(1)))).toBe('unsigned')
  expect(await check(Promise.resolve(result(0)))).toBe('ok')
  expect(await check(Promise.reject(new Error('no codesign')))).toBe('ok')
  expect(await check(Promise.resolve(result(1)), 'ENOENT')).toBe('missing')
})

test('backs off from a helper that can’t run, and logs each reason once for each outage', () => {
  const { noteHelperExecFailure, noteHelperOk, helperState, helperQuiet, clock } = setUp()
  expect([noteHelperExecFailure('ETIMEDOUT'), noteHelperExecFailure('toString'), helperState()]).toEqual([
    false,
    false,
    'unknown',
  ])
  expect(noteHelperExecFailure('ENOENT')).toBe(true)
  expect([helperState(), helperQuiet()]).toEqual(['missing', true])
  clock.now += HELPER_QUIET_MS
  expect(helperQuiet()).toBe(false)
  noteHelperExecFailure('ENOENT')
  noteHelperExecFailure('Unknown system error -86')
  expect([helperState(), helperQuiet()]).toEqual(['not-executable', true])
  noteHelperOk()
  expect([helperState(), helperQuiet()]).toEqual(['ok', false])
  noteHelperExecFailure('ENOENT')
  expect(lines().map((line) => /cannot run \((\w+)\)/.exec(line)?.[1])).toEqual([
    'ENOENT',
    'EBADARCH',
    'ENOENT',
  ])
})

test('the signature is read once for the whole run', async () => {
  const { helperSignatureId, run } = setUp()
  run.mockResolvedValueOnce(result(0, 'Identifier=jarn-ax\nCDHash=0a1b2c\nSignature size=9012\n'))
  run.mockResolvedValueOnce(result(0, 'CDHash=ffff\n'))
  expect([await helperSignatureId(), await helperSignatureId()]).toEqual(['0a1b2c', '0a1b2c'])

  const unreadable = setUp()
  unreadable.run.mockRejectedValueOnce(new Error('no codesign'))
  expect(await unreadable.helperSignatureId()).toBe('')
  expect(await setUp({ system: 'win32' }).helperSignatureId()).toBe('')
})
