/*
 * Tests which corner a window's name gets as windows in front cover the others.
 */
import { expect, test } from 'vitest'
import { labelPlace } from './label-place.ts'

/**
 * Five letters make a label 80 wide, hence 600 - 12 - 80 = 508.
 */
const window = { app: 'Notes', x: 100, y: 100, w: 600, h: 400 }

test.each([
  ['in its upper left corner', [], { x: 12, y: 12 }],
  ['on the right of a window in front', [{ x: 0, y: 0, w: 300, h: 600 }], { x: 508, y: 12 }],
  ['below one', [{ x: 0, y: 0, w: 900, h: 300 }], { x: 12, y: 360 }],
  ['nowhere when all corners are covered', [window], undefined],
])('places a window’s name %s', (_where, inFront, place) => {
  expect(labelPlace(window, inFront)).toEqual(place)
})
