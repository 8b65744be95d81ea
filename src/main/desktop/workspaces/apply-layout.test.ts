/*
 * Checks how saved windows are paired with live ones, when a title bar counts as reachable, and
 * what applying a whole workspace does and reports. The first two tests call the helpers directly
 * with plain frames. The others save a workspace on a fake desktop, change its windows, displays
 * or running applications, apply the workspace, and compare the report and the resulting frames.
 */
import { expect, test } from 'vitest'
import type { Frame } from '../../../shared/ipc/windows.ts'
import type { WindowFrame } from '../windows/window-frames.ts'
import { takeBest, titleBarOnAnyDisplay } from './apply-layout.ts'
import { laptop, monitor, testDisplay, workspacesForTests } from './workspaces.testing.ts'

const frame = (x: number, y: number, w: number, h: number): Frame => ({ x, y, w, h })

// The saved window is 600 by 400 at 0, 0. In the first case the window of another size costs 100
// and the distant one only 0.18, because distance is divided by 10,000. In the last, being off the
// screen costs 1,000,000, against 802 for the wrong size.
test.each<[string, [number, Frame, boolean?][], number]>([
  [
    'the one of its size',
    [
      [1, frame(0, 0, 500, 400)],
      [2, frame(900, 900, 600, 400)],
    ],
    2,
  ],
  [
    'of that size the nearer one',
    [
      [1, frame(900, 0, 600, 400)],
      [2, frame(50, 0, 600, 400)],
    ],
    2,
  ],
  [
    'of equals the first',
    [
      [1, frame(50, 0, 600, 400)],
      [2, frame(50, 0, 600, 400)],
    ],
    1,
  ],
  [
    'one on the screen before any other',
    [
      [1, frame(0, 0, 600, 400), false],
      [2, frame(0, 0, 99, 99)],
    ],
    2,
  ],
])('a saved window takes %s', (_rule, pool, taken) => {
  // Where a case gives no onScreen it stays undefined, which costs nothing; only false is
  // penalised.
  const live = pool.map(([id, at, onScreen]) => ({ ...at, id, onScreen }) as WindowFrame)
  expect(takeBest(frame(0, 0, 600, 400), live)?.id).toBe(taken)
  // The window taken must leave the pool, or two saved windows could be given the same live one.
  expect(live.length).toBe(pool.length - 1)
})

// The laptop is 1400 wide, so x 1360 leaves exactly the 40 needed and 1361 only 39. A window
// narrower than 40 needs its whole width on the display. Vertically a single unit of the title bar
// is enough: 28 high, or the window's height if that is less.
test.each([
  [frame(1360, 0, 500, 400), true],
  [frame(1361, 0, 500, 400), false],
  [frame(1370, 0, 30, 400), true],
  [frame(0, -27, 500, 400), true],
  [frame(0, -28, 500, 400), false],
  [frame(0, -19, 500, 20), true],
  [frame(0, -20, 500, 20), false],
])('of the window %j the title bar is within reach: %s', (window, isReachable) => {
  expect(titleBarOnAnyDisplay(window, [laptop])).toBe(isReachable)
})

test('windows return to where they were', async () => {
  const windows = [
    { app: 'Notes', x: 100, w: 500 },
    { app: 'Notes', x: 700, w: 600 },
    { app: 'Mail', x: 1500, w: 900 },
    { app: 'Music', x: 10 },
  ]
  const { desktop, save, applyWorkspaceGeometry, applyWindowFrame } = workspacesForTests(...windows)
  const { id } = await save('Thesis')
  // The Notes windows now come in the opposite order. The saved width 500 takes 510 at a cost of
  // about 10 rather than 610 at about 110, so the first live window ends up as the saved second
  // one.
  desktop.show(
    { app: 'Notes', x: 0, w: 610 },
    { app: 'Notes', x: 0, w: 510 },
    { app: 'Mail', x: 0, w: 900, onScreen: false, minimized: true },
    { app: 'Music', x: 500, onScreen: false },
  )
  // Only the first move, that of a Notes window, is inexact. It still counts as applied.
  applyWindowFrame.mockImplementationOnce(async () => ({ ok: true, exact: false }))
  // Mail was minimized and is brought back, so it counts as applied. Music is off the screen
  // without being minimized, so it is reported both as missing and as being on another space.
  expect(await applyWorkspaceGeometry(id)).toEqual({
    available: true,
    wanted: 4,
    applied: 3,
    missing: ['Music'],
    otherSpace: ['Music'],
    imprecise: ['Notes'],
    displaysMissing: [],
    displaysMissingWindows: 0,
    adapted: 0,
    leftFullscreen: [],
    windowless: [],
  })
  expect(desktop.frames[0]).toMatchObject({ x: 700, w: 600 })
  expect(desktop.frames[2]).toMatchObject({ x: 1500, w: 900 })
})

test('does not report an application saved without a window as missing', async () => {
  const { desktop, save, applyWorkspaceGeometry } = workspacesForTests({ app: 'Notes' })
  desktop.running.push(...['Safari', 'Music', 'Mail'].map((name, at) => ({ name, pid: 900 + at })))
  const { id } = await save('Thesis', ['notes', 'safari', 'music', 'mail'])
  // Mail no longer runs, so it isn't named. Safari still runs but is left out too, since only
  // applications with the plain role are considered.
  desktop.running.pop()
  expect(await applyWorkspaceGeometry(id)).toMatchObject({ wanted: 1, missing: [], windowless: ['Music'] })
})

test('an application is taken out of full screen once, and all its windows are placed then', async () => {
  const { save, applyWorkspaceGeometry, applyWindowFrame, leaveFullscreen } = workspacesForTests(
    { app: 'Notes' },
    { app: 'Notes', x: 700 },
    { app: 'Mail' },
  )
  const { id } = await save('Thesis')
  const refused = async () => ({ ok: false, exact: false, error: 'fullscreen' })
  // Moves are requested in the saved order, so the two refusals hit both Notes windows. Both wait
  // for the same attempt to leave full screen and are then placed again.
  applyWindowFrame.mockImplementationOnce(refused).mockImplementationOnce(refused)
  expect(await applyWorkspaceGeometry(id)).toMatchObject({ applied: 3, leftFullscreen: ['Notes'] })
  expect(leaveFullscreen).toHaveBeenCalledOnce()

  // With left at 0 nothing came out of full screen, so there is no second try and the refused
  // window is missing.
  leaveFullscreen.mockResolvedValueOnce({ left: 0 })
  applyWindowFrame.mockImplementationOnce(refused)
  expect(await applyWorkspaceGeometry(id)).toMatchObject({
    applied: 2,
    missing: ['Notes'],
    leftFullscreen: [],
  })
  // This error means that no window can be moved, so the report turns unavailable although windows
  // were listed.
  applyWindowFrame.mockImplementation(async () => ({ ok: false, exact: false, error: 'not-trusted' }))
  expect(await applyWorkspaceGeometry(id)).toMatchObject({ available: false, applied: 0 })
})

test('moves the windows of a disconnected display to a connected one', async () => {
  const { desktop, save, applyWorkspaceGeometry } = workspacesForTests(
    { app: 'Notes', x: 100, w: 500 },
    { app: 'Mail', x: 1400, y: 25, w: 2500, h: 1375 },
    { app: 'Music', x: 2650, y: 25, w: 1250, h: 1375 },
  )
  const { id } = await save('Thesis')
  desktop.displays = [laptop]
  // Mail filled the monitor's work area and now fills the laptop's. Music began at (2650 - 1400) /
  // 2500, halfway across, and was half as wide, so it gets the right half.
  expect(await applyWorkspaceGeometry(id)).toMatchObject({
    applied: 3,
    displaysMissing: [monitor.label],
    displaysMissingWindows: 2,
    adapted: 2,
  })
  const { x, y, w, h } = laptop.workArea
  expect(desktop.frames).toMatchObject([
    { x: 100, w: 500 },
    laptop.workArea,
    { x: x + w / 2, y, w: w / 2, h },
  ])

  // A display without an identity is matched by its position.
  const anonymous = { key: '', uuid: '', label: '' }
  desktop.displays = [laptop, testDisplay(3, { x: 1400, y: 0, w: 1000, h: 800 }, anonymous)]
  // The display counts as found, but it is only 1000 wide, so both windows change size and are
  // counted as adapted.
  expect(await applyWorkspaceGeometry(id)).toMatchObject({ displaysMissing: [], adapted: 2 })
})
