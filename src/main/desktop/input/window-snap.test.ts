import { expect, test, vi } from 'vitest'
import { inputForTests } from './input.testing.ts'
import { createWindowSnap, type SnapDirection } from './window-snap.ts'

const workArea = { x: 100, y: 0, width: 1921, height: 1000 }
const front = { id: 7, pid: 70, x: 200, y: 50, w: 400, h: 300 }

function snapWith(window: Partial<typeof front & { maximized: boolean }> = {}, result = { ok: true }) {
  const shown = { ...front, ...window }
  const winWindowState = vi.fn(async () => result)
  const moveWindow = vi.fn(async () => result)
  const frontApp = vi.fn(async () => ({ ok: true, pid: shown.pid, hwnd: shown.id }))
  const input = inputForTests('win32', frontApp)
  const snap = createWindowSnap({
    ...input,
    screen: { displayNearest: () => ({ workArea }) as never },
    listWindows: async () => ({ windows: [{ ...front, id: 1 }, shown] }),
    winWindowState,
    moveWindow,
  })
  return { ...input, snap, frontApp, winWindowState, moveWindow }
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

test('restores a maximized window, and minimizes any other', async () => {
  for (const [maximized, state] of [
    [true, 'restore'],
    [false, 'minimize'],
  ] as const) {
    const { snap, winWindowState } = snapWith({ maximized })
    expect(await snap('down')).toEqual({ ok: true })
    expect(winWindowState.mock.calls).toEqual([[7, 70, state]])
  }
})

test('leaves Jarn’s own window alone, and reports failures', async () => {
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

test('moves nothing when the front window is unknown, or after a stop while it was looked for', async () => {
  const { snap, frontApp, cancel, moveWindow } = snapWith()
  frontApp.mockRejectedValueOnce(new Error('no helper'))
  expect(await snap('left')).toEqual({ ok: false, error: 'combo-unsupported' })
  const snapping = snap('left')
  cancel.cancelSynthInput()
  expect(await snapping).toEqual({ ok: false, error: 'aborted' })
  expect(moveWindow).not.toHaveBeenCalled()
})
