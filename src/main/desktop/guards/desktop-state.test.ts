/*
 * Checks how the helper's JSON becomes a desktop state, and that refusals, unusable output and
 * silence all end as null with a warning. A fake helper supplies the output, and the system is
 * fixed to win32 so that the helper is asked at all.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { RunHelper } from '../helper/run-result.ts'
import { createDesktopStateReader, DESKTOP_STATE_TIMEOUT_MS, parseDesktopState } from './desktop-state.ts'

/**
 * The odd types are deliberate: a numeric string is accepted as a pid, but the string "true"
 * doesn't count as hung, and an empty reason is dropped.
 */
const reply = {
  ok: true,
  locked: false,
  foreground: { hwnd: 7, pid: '42', elevated: true, hung: 'true', blocksInput: true, reason: '' },
}
const reader = (runHelper: RunHelper, isLocked = true) =>
  createDesktopStateReader({ os: { name: 'win32' }, runHelper, isLocked: () => isLocked })

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('distinguishes known values from those that the helper can’t determine', () => {
  // toEqual ignores undefined properties, so unknown values such as secure needn't be listed.
  expect(parseDesktopState(JSON.stringify({ ...reply, target: 'none' }))).toEqual({
    applicable: true,
    locked: false,
    inputDesktop: null,
    self: { pid: 0, integrity: 'unknown' },
    foreground: { hwnd: 7, pid: 42, elevated: true, integrity: 'unknown', hung: false, blocksInput: true },
  })
})

test.each([
  ['a lock that is no yes or no', JSON.stringify({ ...reply, locked: 'yes' })],
  ['no front window', JSON.stringify({ ...reply, foreground: undefined })],
  ['a refusal', JSON.stringify({ ...reply, ok: false })],
  ['the words of an older helper', 'usage: jarn-ax-win'],
  ['nothing', ''],
])('returns no state for %s', async (_, stdout) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await reader(async () => ({ stdout, stderr: '' }))()).toBeNull()
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('no usable answer'))
})

// A locked reply while the session itself is open means the secure desktop; with the session
// locked, secure stays unknown.
test('tells the question of an administrator’s rights from a locked screen', async () => {
  const stdout = JSON.stringify({ ...reply, locked: true })
  const read = (isLocked: boolean) => reader(async () => ({ stdout, stderr: '' }), isLocked)()
  expect(await read(false)).toMatchObject({ locked: true, secure: true })
  expect((await read(true)) as object).not.toMatchObject({ secure: true })
})

// The handle wins over the pid and loses its fraction: 9.7 becomes 9.
test('asks about one window, by its handle when that is known', async () => {
  const runHelper = vi.fn<RunHelper>(async () => ({ stdout: JSON.stringify(reply), stderr: '' }))
  await reader(runHelper)({ target: { hwnd: 9.7, pid: 3 } })
  await reader(runHelper)({ target: { pid: 3 } })
  expect(runHelper.mock.calls.map(([args]) => args)).toEqual([
    ['desktopstate', '--hwnd=9'],
    ['desktopstate', '--pid=3'],
  ])
})

test('doesn’t wait for a helper that never answers', async () => {
  // Fake timers must be in place before the reader starts its own timer, which fires at 1500 + 250
  // ms.
  vi.useFakeTimers()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const state = reader(() => new Promise(() => {}))()
  await vi.advanceTimersByTimeAsync(DESKTOP_STATE_TIMEOUT_MS + 250)
  expect(await state).toBeNull()
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('timed out'))
})
