import { expect, test } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { Frame, WindowTarget } from '../../../shared/ipc/windows.ts'
import { windowsForTests } from './windows.testing.ts'

const to: Frame = { x: 10, y: 20, w: 300, h: 200 }
const at: Frame = { x: 1, y: 2, w: 3, h: 4 }

test('refuses a move for the first applicable reason', async () => {
  const { moveWindow, raiseWindow, settings, asked } = windowsForTests('darwin', [])
  Object.assign(settings, { setup: true, axControl: false, helper: null })
  const nowhere = { ...to, w: 0 }
  const error = async (target: WindowTarget, frame = nowhere) => {
    const moved = await moveWindow(target, frame)
    return moved.ok || moved.error
  }
  expect(await error({ pid: Number.NaN })).toBe('usage')
  expect(await error({ pid: process.pid })).toBe('self')
  expect(await error({ pid: 7 })).toBe('setup-active')
  // The tour does not prevent raising windows.
  expect(await raiseWindow({ pid: 7 })).toEqual({ ok: false, error: 'privacy-gate' })
  settings.setup = false
  expect(await error({ pid: 7 })).toBe('invalid-rect')
  expect(await error({ pid: 7 }, to)).toBe('privacy-gate')
  settings.axControl = true
  expect(await error({ pid: 7 }, to)).toBe('helper-missing')
  expect(asked).toEqual([])
})

test.each([
  [
    'darwin',
    { pid: 7, id: 42, ...at },
    'movewindow 7 10 20 300 200 1 2 3 4 --id=42',
    '--pid=7 --id=42 --x=1 --y=2 --w=3 --h=4',
  ],
  ['darwin', { pid: 7, id: 42, x: 1 }, 'movewindow 7 10 20 300 200 --id=42', '--pid=7 --id=42'],
  ['win32', { pid: 7, id: 42, ...at }, 'movewindow 42 7 10 20 300 200 1 2 3 4', undefined],
] as const)('on %s the helper finds the window by %j', async (system, target, move, raise) => {
  const applied = { ...to, h: 'x' }
  const answers = { movewindow: () => ({ ok: true, applied, exact: 1 }) }
  const { moveWindow, raiseWindow, asked } = windowsForTests(system, [], answers)
  expect(await moveWindow(target, to)).toEqual({
    ok: true,
    exact: false,
    resized: true,
    applied: { ...to, h: 0 },
  })
  const raised = await raiseWindow(target)
  expect(raised).toEqual(raise ? { ok: true } : { ok: false, error: 'unsupported-platform' })
  expect(asked).toEqual([move, ...(raise ? [`raisewindow ${raise}`] : [])])
})

test('passes on the helper’s refusal code', async () => {
  const refuse = () => ({ ok: false, error: 'fullscreen' })
  const answers = { movewindow: refuse, raisewindow: () => ({ ok: false }) }
  const { moveWindow, raiseWindow } = windowsForTests('darwin', [], answers)
  expect(await moveWindow({ pid: 7 }, to)).toEqual({ ok: false, error: 'fullscreen' })
  expect(await raiseWindow({ pid: 7 })).toEqual({ ok: false, error: 'helper-failed' })
})

test('moves two windows with the same frame one after the other, and others concurrently', async () => {
  const finish: (() => void)[] = []
  const answers = { movewindow: () => new Promise<object>((done) => finish.push(() => done({ ok: true }))) }
  const { moveWindow, asked } = windowsForTests('darwin', [], answers)
  const moves = [at, at, { ...at, x: 99 }].map((from) => moveWindow({ pid: 7, ...from }, to))
  await soon(() => asked.length).toBe(2)
  finish[0]!()
  await soon(() => asked.length).toBe(3)
  finish.map((done) => done())
  expect(await Promise.all(moves)).toMatchObject([{ ok: true }, { ok: true }, { ok: true }])
})

test.each([
  ['minimize', { minimized: true }, true],
  ['minimize', { minimized: false }, false],
  ['maximize', { maximized: true, minimized: true }, false],
  ['maximize', { maximized: true }, true],
  ['restore', { minimized: true }, false],
  ['restore', { minimized: false, maximized: true }, true],
])('to %s has worked when the window is %j: %s', async (state, now, done) => {
  const answers = { windowstate: () => ({ ok: true, ...now }) }
  const { winWindowState, settings, asked } = windowsForTests('win32', [], answers)
  expect(await winWindowState(42, 7, state)).toEqual(done ? { ok: true } : { ok: false, error: 'unchanged' })
  expect(asked).toEqual([`windowstate 42 7 ${state}`])
  settings.axControl = false
  expect(await winWindowState(42, 7, state)).toEqual({ ok: false, error: 'privacy-gate' })
})
