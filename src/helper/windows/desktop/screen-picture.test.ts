/*
 * Runs the comparison of screen pictures against a fake Windows API, whose screen is a buffer that
 * the test paints on.
 */
import koffi from 'koffi'
import { expect, test } from 'vitest'
import type { WindowsApi } from '../system/api.ts'
import { createScreenPicture } from './screen-picture.ts'

const [WIDTH, HEIGHT] = [300, 100]

test('returns the areas of the screen that have changed, each with its exact place', () => {
  const screen = Buffer.alloc(WIDTH * HEIGHT * 4)
  const pixels: bigint = koffi.alloc('uint8_t', screen.length)
  // Flips one byte of each pixel, so painting a place again changes it again.
  const paint = (left: number, top: number, width: number, height: number) => {
    for (let y = top; y < top + height; y++)
      for (let x = left; x < left + width; x++) screen[(y * WIDTH + x) * 4]! ^= 255
  }
  const api = {
    GetDC: () => 1,
    CreateCompatibleDC: () => 2,
    // Hands out the test's own memory as the bitmap, which BitBlt below then fills from the fake
    // screen.
    CreateDIBSection: (...args: unknown[]) => {
      ;(args[3] as [bigint])[0] = pixels
      return 3
    },
    SelectObject: () => 0,
    BitBlt: () => screen.copy(Buffer.from(koffi.view(pixels, screen.length))),
  } as unknown as WindowsApi
  const picture = createScreenPicture(api, { left: -300, top: 50, right: 0, bottom: 150 })
  paint(0, 0, WIDTH, HEIGHT)
  // The monitor lies left of the primary one, so column 0 of the buffer is x = -300.
  expect(picture.read()).toEqual([{ left: -300, top: 50, right: 0, bottom: 150 }])
  expect(picture.read()).toEqual([])

  // A caret, and a text of two lines on the same height.
  paint(5, 10, 1, 14)
  paint(100, 10, 90, 10)
  paint(110, 24, 20, 10)
  // The text's second line begins 4 pixels below the first and joins its area. The caret is 94
  // pixels to the left, too far to join.
  expect(picture.read()).toEqual([
    { left: -295, top: 60, right: -294, bottom: 74 },
    { left: -200, top: 60, right: -110, bottom: 84 },
  ])
})
