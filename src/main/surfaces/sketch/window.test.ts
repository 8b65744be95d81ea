/*
 * Checks, on a fake desktop with a small second display, where the sketch window opens, when it
 * moves, and that a closed one is replaced.
 */
import { expect, it, vi } from 'vitest'
import { createJarnOverlay } from '../../../preload/jarn-overlay.ts'
import { fakeDesktop, laptop } from '../desktop.testing.ts'
import { createSketchWindow } from './window.ts'

const SMALL = { x: 1440, y: 0, width: 400, height: 420 }

it('reuses its window where the user left it, and follows the pointer to a small display', () => {
  const desktop = fakeDesktop([laptop, { ...laptop, id: 2, bounds: SMALL, workArea: SMALL }])
  const { openSketchWindow, closeSketchWindow } = createSketchWindow({ ...desktop, hardenPageContents() {} })
  const window = openSketchWindow('tables')
  expect(window.bounds()).toMatchObject({ x: 968, y: 122 })
  const onSketch = vi.fn()
  createJarnOverlay(desktop.windows[0]!.client).onSketch(onSketch)

  window.setBounds({ x: 10 })
  expect(openSketchWindow('joins').bounds().x).toBe(10)
  expect(onSketch).toHaveBeenCalledWith({ topic: 'joins' })
  desktop.pointer = { x: 1500, y: 10 }
  // The card is wider than this display, so x stays at the left edge, 1440; y is 420 - 380 = 40,
  // not 84.
  expect(openSketchWindow('keys').bounds()).toMatchObject({ x: 1440, y: 40 })
  closeSketchWindow()
  expect(openSketchWindow('tables')).not.toBe(window)
})
