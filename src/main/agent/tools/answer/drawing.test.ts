/*
 * Checks how drawingOf places points in a window that does not start at the screen's origin, and
 * what remains when a point or the window is missing.
 */
import { expect, it } from 'vitest'
import { drawingOf } from './drawing.ts'

const window = async () => ({ x: 100, y: 50, w: 400, h: 200 })
const point = (x: number, more = {}) => ({
  speech: 'Here.',
  visual: { kind: 'point', at: { x, y: 0.5 } },
  ...more,
})

it('maps fractions into the window, and keeps only the fallback line of a point outside it', async () => {
  const beats = await drawingOf(
    [point(0.25), point(640), point(640, { speechWithoutVisual: 'It saves.' })],
    window,
  )
  // 100 + 0.25 × 400 is 200, and 50 + 0.5 × 200 is 150.
  expect(beats).toMatchObject([{ visual: { at: { x: 200, y: 150 } } }, { speech: 'It saves.', visual: null }])
})

it('draws nothing when there is no window, so that the answer itself is spoken', async () => {
  expect(await drawingOf([point(0.25), { speech: 'So.' }], async () => null)).toEqual([])
})
