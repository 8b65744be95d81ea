/*
 * Checks where monitors land in points for four arrangements, and that a rectangle comes back
 * unchanged after going from pixels to points and back.
 */
import { expect, test } from 'vitest'
import { frameInPixels, frameInPoints, type Monitor, placeMonitors, pointInPixels } from './displays.ts'

/**
 * A monitor with its corner at 0, 0 counts as the primary one, from which the placing starts.
 */
const monitor = (left: number, top: number, width: number, height: number, scale = 1): Monitor => ({
  bounds: { left, top, right: left + width, bottom: top + height },
  scale,
  primary: left === 0 && top === 0,
})
const primary = monitor(0, 0, 1920, 1080)

test.each<[string, Monitor[], { x: number; y: number }[]]>([
  ['one with a scale', [monitor(0, 0, 3840, 2160, 2)], [{ x: 0, y: 0 }]],
  [
    'a larger one to the right',
    [monitor(1920, 0, 3840, 2160, 2), primary],
    [
      { x: 0, y: 0 },
      { x: 1920, y: 0 },
    ],
  ],
  [
    'one to the left, with its lower edge aligned',
    [primary, monitor(-2560, -360, 2560, 1440, 2)],
    [
      { x: 0, y: 0 },
      { x: -1280, y: 360 },
    ],
  ],
  [
    'one below',
    [primary, monitor(200, 1080, 1600, 900, 1.25)],
    [
      { x: 0, y: 0 },
      { x: 200, y: 1080 },
    ],
  ],
])('places monitors in points: %s', (_what, monitors, places) => {
  // The order counts too: the primary monitor comes first, even where the case lists it second.
  expect(placeMonitors(monitors)).toMatchObject(places)
})

test('converts places on the monitor that holds them, and back', () => {
  const monitors = placeMonitors([primary, monitor(1920, 0, 3840, 2160, 2)])
  const rect = { left: 2120, top: 100, right: 2520, bottom: 300 }
  const frame = frameInPoints(monitors, rect)
  // The right monitor begins at x = 1920 with scale 2, so x is 1920 + (2120 - 1920) / 2 = 2020,
  // and 400 pixels of width become 200 points.
  expect(frame).toEqual({ x: 2020, y: 50, w: 200, h: 100 })
  expect(frameInPixels(monitors, frame)).toEqual(rect)
  expect(pointInPixels(monitors, { x: 10, y: 20 })).toEqual({ x: 10, y: 20, scale: 1 })
})
