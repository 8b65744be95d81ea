/*
 * Checks the geometry behind restoring windows: which display a frame belongs to, how a frame is
 * fitted into an area, and where a saved window goes when its display has changed. Everything is
 * computed from fixed numbers, without a helper.
 */
import { expect, test } from 'vitest'
import type { Frame } from '../../../shared/ipc/windows.ts'
import { osDisplayIdentity } from './display-identity.ts'
import { displayForFrame, fitFrame, placeWindow } from './window-placement.ts'
import { display } from './windows.testing.ts'

const frame = (x: number, y: number, w: number, h: number): Frame => ({ x, y, w, h })
/**
 * The displays lie side by side: the first covers x 0 to 1000, the second x 1000 to 3000.
 */
const [a, b] = [display(1, 0, 1000, 800), display(2, 1000, 2000, 1600)].map((each) =>
  osDisplayIdentity(each, false),
) as [ReturnType<typeof osDisplayIdentity>, ReturnType<typeof osDisplayIdentity>]

// The second frame has its centre at 900 + 100 = 1000, the shared edge, which counts as display 2.
// The third has its centre above both, and covers 300 of the first display's width but 700 of the
// second's.
test.each<[string, Frame & { display?: number }, number | undefined]>([
  ['the one that is named', { ...frame(0, 0, 100, 100), display: 2 }, 2],
  ['the one under its centre, which an edge belongs to on its left', frame(900, 0, 200, 100), 2],
  ['the one that it covers most of', frame(700, -900, 1000, 1000), 2],
  ['none when it is beyond them all', frame(0, 5000, 100, 100), undefined],
])('a window is on %s', (_, window, id) => {
  expect(displayForFrame(window, [a, b])?.id).toBe(id)
})

// A width of 3000 is halved to 1500 and the height with it, from 1000 to 500. A frame that fits is
// only moved: 1400 + 200 passes 1500, so x becomes 1300.
test.each<[Frame, Frame]>([
  [frame(900, -50, 3000, 1000), frame(0, 0, 1500, 500)],
  [frame(1400, 990, 200, 100), frame(1300, 900, 200, 100)],
  [frame(10, 20, 300, 200), frame(10, 20, 300, 200)],
])('%j fits an area as %j', (wanted, fitted) => {
  expect(fitFrame(wanted, frame(0, 0, 1500, 1000))).toEqual(fitted)
})

const before = { ...a.bounds, workArea: a.workArea }
// The work areas start at y 25. Half way across the first display is x 500, and half way across
// the second is 1000 + 0.5 × 2000 = 2000. A noted part wins over the saved frame, but one that
// starts at 2, outside the display, is ignored.
test.each<[string, Parameters<typeof placeWindow>, Frame]>([
  [
    'its own place on the same display',
    [frame(5.5, 30, 400, 300), before, a, 'uuid'],
    frame(5.5, 30, 400, 300),
  ],
  [
    'the same part of another display',
    [frame(500, 25, 500, 775), before, b, 'slot'],
    frame(2000, 25, 1000, 1575),
  ],
  [
    'the part that was noted',
    [{ ...frame(0, 0, 9, 9), rel: frame(0.5, 0, 0.25, 1) }, before, b, 'label'],
    frame(2000, 25, 500, 1575),
  ],
  [
    'the corner, at its size, when nobody knows where it was',
    [{ ...frame(7000, 7000, 400, 300), rel: frame(2, 0, 1, 1) }, undefined, a, 'primary'],
    frame(0, 25, 400, 300),
  ],
])('a saved window gets %s', (_, wanted, expected) => {
  const { frame: placed, remapped } = placeWindow(...wanted)
  // Any match other than by uuid counts as remapped, even if the size stays the same.
  expect([placed, remapped]).toEqual([expected, wanted[3] !== 'uuid'])
})
