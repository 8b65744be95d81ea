import { expect, test, vi } from 'vitest'
import { inputForTests } from './test-input.ts'
import { createWindowSnap, type SnapDirection } from './window-snap.ts'

const workArea = { x: 100, y: 0, width: 1921, height: 1000 }
const front = { id: 7, pid: 70, x: 200, y: 50, w: 400, h: 300 }

function snapWith(window: Partial<typeof front & { maximized: boolean }> = {}, result = { ok: true }) {
  const shown = { ...front, ...window }
  const winWindowState = vi.fn(async () => result)
  const moveWindow = vi.fn(async () => result)
  const snap = createWindowSnap({
    ...inputForTests('win32', () => ({ ok: true, pid: shown.pid, hwnd: shown.id })),
    screen: { displayNearest: () => ({ workArea }) as never },
    listWindows: async () => ({ windows: [{ ...front, id: 1 }, shown] }),
    winWindowState,
    moveWindow,
  })
  return { snap, winWindowState, moveWindow }
}

test.each<[SnapDirection, object]>([
  ['left', { x: 100, y: 0, w: 960, h: 1000 }],
  ['right', { x: 1060, y: 0, w: 961, h: 1000 }],
  ['up', { x: 100, y: 0, w: 1921, h: 1000 }],
])('snaps the front window %s', async (direction, to) => {
  const { snap, moveWindow } = snapWith()
  expect(await snap(direction)).toEqual({ ok: true })
  expect(moveWindow.mock.calls).toEqual([[front, to]])
})

test('makes a maximized window smaller, and another one vanish', async () => {
  for (const [maximized, state] of [
    [true, 'restore'],
    [false, 'minimize'],
  ] as const) {
    const { snap, winWindowState } = snapWith({ maximized })
    expect(await snap('down')).toEqual({ ok: true })
    expect(winWindowState.mock.calls).toEqual([[7, 70, state]])
  }
})

test('leaves Jarn’s own window alone, and says what failed', async () => {
  const own = snapWith({ pid: process.pid })
  expect(await own.snap('left')).toEqual({ ok: false, error: 'combo-unsupported' })
  expect(own.moveWindow).not.toHaveBeenCalled()
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const { snap } = snapWith({}, { ok: false })
  for (const direction of ['down', 'left'] as const)
    expect(await snap(direction)).toEqual({ ok: false, error: 'snap-failed' })
  expect(log.mock.calls.flat()).toEqual([
    '[jarn-desktop] snap down (minimize): the window did not change (error)',
    '[jarn-desktop] snap left: the window was not moved (error)',
  ])
})
