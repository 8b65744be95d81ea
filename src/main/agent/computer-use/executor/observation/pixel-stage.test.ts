/*
 * Checks that a browser window with many rows still gets its pixel rows read when the page itself
 * has no text, and that one text row inside the page prevents it.
 */
import { expect, it, vi } from 'vitest'
import type { CaptureStage } from './capture-stage.ts'
import { addPixelRows } from './pixel-stage.ts'

const row = (tag: string, y: number, h = 20) => ({ tag, label: 'Harbour', bbox: { x: 0, y, w: 400, h } })
/**
 * Eight rows, so the list is not thin and the content rows alone decide. The first text lies at y
 * 0, above the page, which spans 60 to 360; the second case adds text at 100, inside it.
 */
const BROWSER = [row('text', 0), ...Array(6).fill(row('button', 30)), row('webarea', 60, 300)]

it.each([
  ['only its title bar has text', BROWSER, 1],
  ['its page has text', [...BROWSER, row('text', 100)], 0],
])('asks for the pixel rows of a browser window or not, when %s', async (_name, elements, passes) => {
  const pixelRows = vi.fn(async () => null)
  const stage = {
    elements,
    window: { x: 0, y: 0, w: 400, h: 360 },
    display: {},
    capture: { screenshot: 'x' },
  }
  await addPixelRows({ pixelRows }, stage as CaptureStage, undefined)
  expect(pixelRows).toHaveBeenCalledTimes(passes)
})
