/*
 * Checks how the setup card scales and is centred on a display, and on which side of it a System
 * Settings window counts as lying.
 */
import { expect, test } from 'vitest'
import { CANVAS, CARD } from '../../../../shared/setup/canvas.ts'
import { settingsDisplaySide, stageCardRect } from './placement.ts'

const setup = { x: 0, y: 0, width: 1440, height: 900 }

test('the setup card grows with the display, and a display of another shape centres it', () => {
  const { left: x, top: y, width, height } = CARD
  expect(stageCardRect({ x: 0, y: 0, ...CANVAS })).toEqual({ x, y, width, height })
  const twice = { x: 0, y: 0, width: CANVAS.width * 2, height: CANVAS.height * 2 }
  expect(stageCardRect(twice)).toEqual({ x: x * 2, y: y * 2, width: width * 2, height: height * 2 })
  // The unchanged height keeps the scale at 1. The 400 spare pixels leave 200 on each side, which
  // with the display's x of 100 makes 300.
  const wide = { x: 100, y: 0, width: CANVAS.width + 400, height: CANVAS.height }
  expect(stageCardRect(wide)).toEqual({ x: x + 300, y, width, height })
})

// The 'right' row has its centre at 1140 + 600 / 2 = 1440, so the far edge already counts as
// outside.
test.each([
  [null, null],
  [{ x: 100, y: 100, w: 600, h: 400 }, null],
  [{ x: 1140, y: 100, w: 600, h: 400 }, 'right'],
  [{ x: -700, y: 100, w: 600, h: 400 }, 'left'],
  [{ x: 100, y: -500, w: 600, h: 400 }, 'above'],
  [{ x: 100, y: 700, w: 600, h: 400 }, 'below'],
])('System Settings at %j is %s', (settings, side) => {
  expect(settingsDisplaySide(settings, setup)).toBe(side)
})
