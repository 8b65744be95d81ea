/*
 * Checks when a capture without a picture leads to a request for Screen Recording. The desktop is
 * a stub whose live feed has nothing to read and whose screen capture returns an empty frame, so
 * what varies is the number of rows, the text-only flag and the Accessibility permission.
 */
import { expect, test, vi } from 'vitest'
import { emptyFrame } from '../../../../desktop/perception/capture/screen-frame.ts'
import type { RunState } from '../../focus/run-state.ts'
import type { Desktop } from '../deps.ts'
import { createCaptureStage } from './capture-stage.ts'

const bounds = { x: 0, y: 0, width: 800, height: 600 }
const button = { index: 0, tag: 'button', label: 'Send', bbox: { x: 1, y: 1, w: 9, h: 9 }, inViewport: true }

// The columns are the end of the title, the rows returned, textOnly, whether Accessibility is
// trusted, and the expected number of requests.
test.each([
  ['is not asked for while the window can be read', 20, false, true, 0],
  ['is asked for when the window has no elements', 0, false, true, 1],
  ['is not asked for when only text is wanted', 0, true, true, 0],
  ['is not asked for while Accessibility is missing', 0, false, false, 0],
])('Screen Recording %s', async (_, rows, textOnly, trusted, asked) => {
  const askScreenAccess = vi.fn()
  const desktop = {
    accessibility: {
      frontWindowRect: async () => null,
      // The rows are one repeated button inside the display, so the display filter keeps all 20.
      elementsAtDetailed: async () => ({ elements: Array(rows).fill(button), partial: false, ms: 1 }),
    },
    perception: {
      live: { start() {}, read: () => null },
      capture: {
        resolveActiveDisplay: () => ({ display: { bounds } }),
        captureScreenJpeg: async () => emptyFrame(bounds),
        askScreenAccess,
      },
    },
    permissions: { accessibilityTrusted: () => trusted },
  } as unknown as Desktop
  const run = { readFront: async () => ({ name: 'Notes' }), lastActionAt: 0 } as unknown as RunState
  const { elements } = await createCaptureStage(desktop, run)(textOnly, false)
  expect([elements.length, askScreenAccess.mock.calls.length]).toEqual([rows, asked])
})
