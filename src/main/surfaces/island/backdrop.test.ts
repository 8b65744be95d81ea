/*
 * Drives the capture with a fake window and a stub capturer, checking the region asked for, the
 * picture's offset and a refused capture.
 */
import { expect, it, vi } from 'vitest'
import { fakeDesktop, laptop } from '../desktop.testing.ts'
import { captureIslandBackdrop } from './backdrop.ts'

it("captures the window's part of the display and places it relative to the window", async () => {
  const { windows, screen } = fakeDesktop().platform
  const window = windows.create({ x: 360, y: -2, width: 720, height: 92, page: { bootArguments: [] } })
  const capture = vi.fn(async () => ({ screenshot: 'AAAA' }))
  expect(await captureIslandBackdrop(window, screen, capture)).toEqual({
    dataUrl: 'data:image/jpeg;base64,AAAA',
    x: 0,
    y: 2,
    width: 720,
    height: 90,
  })
  // The window's top 2 rows lie above the display: 360/1440 = 0.25 and 90/900 = 0.1.
  expect(capture).toHaveBeenCalledWith(laptop, { x: 0.25, y: 0, w: 0.5, h: 0.1 })
  expect(await captureIslandBackdrop(window, screen, () => Promise.reject(new Error('denied')))).toBeNull()
})
