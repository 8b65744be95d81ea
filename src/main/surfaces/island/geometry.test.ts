/*
 * Checks the island's size arithmetic with plain numbers, from cutout insets through the rectangle
 * asked for to the window's envelope. The cases vary one laptop display, 1440 wide, and feed the
 * insets in by hand where only sizing is under test.
 */
import { expect, it } from 'vitest'
import type { Display } from '../../../platform/screen.ts'
import { laptop } from '../desktop.testing.ts'
import { boundsForOn, type IslandView, islandFitFor, resolveNotchInsets, stageEnvelope } from './geometry.ts'

const wide = { bounds: { x: 0, y: 0, width: 1512, height: 982 } }
const belowMenuBar = (y: number) => ({ workArea: { ...laptop.workArea, y } })

// A cutout's height is rounded up, 31.5 to 32, and its half width is (1512 - 2 * 646) / 2 = 110.
// Without a report, a menu bar of 24 is raised to the assumed 38, while one of 44 stays.
it.each<[string, Partial<Display>, number, number]>([
  ['an external display', { builtIn: false }, 0, 0],
  ['a built-in display without a cutout', { safeArea: { top: 0 } }, 0, 0],
  ['a reported cutout', { ...wide, safeArea: { top: 31.5, leftWidth: 646 } }, 32, 110],
  ['a cutout of unknown width', { safeArea: { top: 32 } }, 32, 105],
  ['no report and a low menu bar', belowMenuBar(24), 38, 105],
  ['no report and a high menu bar', belowMenuBar(44), 44, 105],
])('finds the insets of %s', (_name, display, top, halfWidth) => {
  expect(resolveNotchInsets({ ...laptop, ...display }, 'darwin')).toEqual({ top, halfWidth })
})

const cutout = { top: 38, halfWidth: 105, fit: null }
const plain = { top: 0, halfWidth: 0, fit: null }

// Only an answer may go below its base width, so 100 leaves the question at 468.
it.each<[IslandView, typeof cutout, number, number]>([
  [{ mode: 'working' }, cutout, 340, 52],
  [{ mode: 'working' }, plain, 340, 34],
  [{ mode: 'question', widthOverride: 100 }, cutout, 468, 284],
  [{ mode: 'answer' }, plain, 628, 302],
  [{ mode: 'answer', widthOverride: 200 }, cutout, 340, 340],
  [{ mode: 'answer', widthOverride: 5000, heightOverride: 1200 }, cutout, 748, 804],
  [{ mode: 'panel', heightOverride: 60 }, cutout, 428, 62],
])('sizes %o with the insets %o', (view, safeArea, width, height) => {
  expect(boundsForOn(laptop, safeArea, view)).toEqual({ x: (1440 - width) / 2, y: -2, width, height })
})

it('stays on a narrow display that lies left of the primary one', () => {
  const bounds = { x: -500, y: 100, width: 500, height: 180 }
  const display = { ...laptop, bounds, workArea: bounds }
  const ask = boundsForOn(display, plain, { mode: 'answer' })
  // The work area leaves 180 - 24 = 156, less than the least cap, so the height is 200.
  expect(stageEnvelope(ask, display, plain)).toEqual({ x: -500, y: 98, width: 500, height: 200 })
})

it('has no cutout and a narrow answer on Windows', () => {
  const safeArea = { ...resolveNotchInsets(laptop, 'win32'), fit: islandFitFor('win32', laptop.workArea) }
  expect(boundsForOn(laptop, safeArea, { mode: 'answer' })).toMatchObject({ width: 340, height: 302 })
})
