/*
 * Checks the geometry behind the window summary, from the area of overlapping boxes through the
 * visible share of one window to the finished line of text.
 */
import { expect, test } from 'vitest'
import type { DesktopWindow } from '../../../shared/ipc/windows.ts'
import { computeVisiblePercent, depthChart, formatDepthSummary, unionArea } from './depth-summary.ts'

test('counts overlapping boxes once', () => {
  const box = (x1: number, y1: number, size = 10) => ({ x1, y1, x2: x1 + size, y2: y1 + size })
  expect(unionArea([])).toBe(0)
  expect(unionArea([box(0, 0), box(5, 0)])).toBe(150)
  // The second box lies inside the first, and the third sticks out by half: 900 + 0 + 50 = 950.
  expect(unionArea([box(0, 0, 30), box(5, 5), box(20, 25)])).toBe(950)
  expect(unionArea([box(0, 20), box(0, 0), box(40, 0)])).toBe(300)
})

test.each([
  [
    'two halves',
    [
      { x: 0, y: 0, w: 50, h: 100 },
      { x: 50, y: 0, w: 50, h: 100 },
    ],
    0,
    [0, 1],
  ],
  [
    'a quarter, and one beside it',
    [
      { x: 200, y: 0, w: 9, h: 9 },
      { x: 50, y: 50, w: 90, h: 90 },
    ],
    75,
    [1],
  ],
  ['nothing', [], 100, []],
])('a window under %s', (_, occluders, visPct, occluderIndices) => {
  // In the second case the box at 50, 50 covers 50 × 50 of 100 × 100, which leaves 75 percent. The
  // box at 200 doesn't touch the target, so only index 1 is reported.
  const target = { x: 0, y: 0, w: 100, h: 100 }
  expect(computeVisiblePercent(target, occluders)).toEqual({ visPct, occluderIndices })
  expect(computeVisiblePercent({ ...target, w: 0 }, occluders).visPct).toBe(0)
})

test('summarises the visible windows in one line', () => {
  const window = (app: string, x: number, facts: Partial<DesktopWindow> = {}) =>
    ({ app, display: 1, onScreen: true, x, y: 0, w: 100, h: 100, ...facts }) as DesktopWindow
  const windows = [
    window('Notes', 0),
    window('Chat', 50),
    window('Under', 0),
    window('Small', 300, { minimized: true }),
    ...['Maps', 'Mail', 'Files'].map((app, at) => window(app, 400 + at * 100)),
    window('Music', 0, { display: 2 }),
  ]
  const apps = ['Notes', 'Under', 'a', 'b', 'c', 'd', 'e', 'f'].map((name) => ({ name }))
  // Notes hides half of Chat and all of Under, which therefore moves to the background list. Four
  // windows and six background apps are named, and the rest are counted: Files, and "f".
  expect(formatDepthSummary(depthChart(windows, apps))).toBe(
    'D1: Notes[front], Chat[50%], Maps, Mail +1 | bg: Under, a, b, c, d, e +1',
  )
  expect(formatDepthSummary(depthChart([]))).toBe('no visible windows')
})
