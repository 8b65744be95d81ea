/*
 * Checks the lean in a browser through the alpha of its canvas and through whether that canvas is
 * in the document. A lean is started, moved and ended by hand, while a gather has to end by
 * itself. The timing curve and the shown reach are plain functions, checked by their numbers.
 */
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { shownReach } from './gather.ts'
import { gatherAt, gatherPage } from './gather-page.ts'
import { leanPage } from './lean-page.ts'

/** The alpha of the field at a point of the window, read in the frame that drew it. */
async function alphaAt(canvas: HTMLCanvasElement, x: number, y: number): Promise<number> {
  // WebGL may clear its drawing buffer once a frame has been shown, so the copy is made right
  // after a frame callback.
  await new Promise(requestAnimationFrame)
  const copy = Object.assign(document.createElement('canvas'), { width: 1, height: 1 })
  const ctx = copy.getContext('2d')!
  const { left, top } = canvas.getBoundingClientRect()
  ctx.drawImage(canvas, -(x - left) * devicePixelRatio, -(y - top) * devicePixelRatio)
  return ctx.getImageData(0, 0, 1, 1).data[3]!
}

it('moves the page around a point, except for the element that stays live, until it ends', async () => {
  await render(
    <>
      <div style={{ position: 'fixed', inset: 0, background: 'linear-gradient(90deg, red, blue)' }} />
      <button
        id="kept"
        type="button"
        style={{ position: 'fixed', left: 300, top: 180, width: 80, height: 40 }}
      >
        Go on
      </button>
    </>,
  )
  const first = leanPage({ x: 200, y: 200 })!
  const lean = leanPage({ x: 200, y: 200 }, { keep: document.querySelector('#kept')! })!
  // Both leans use the one canvas of the document: ending the first takes it out, and starting the
  // second puts it back.
  expect(first.canvas.isConnected).toBe(true)
  expect(document.querySelectorAll('[data-glass-gather]')).toHaveLength(1)
  await soon(() => alphaAt(lean.canvas, 200, 350)).toBe(0)
  lean.lean(1)
  // At 150 pixels the pull is 150 * 0.16 * exp(-150 / 189), about 11 pixels, and the field is
  // opaque from 1.2.
  await soon(() => alphaAt(lean.canvas, 200, 350)).toBe(255)
  expect(await alphaAt(lean.canvas, 340, 200)).toBe(0)
  lean.end()
  expect(document.querySelector('[data-glass-gather]')).toBeNull()
})

it('gathers the page, lets go with a ripple, and leaves nothing behind', async () => {
  expect(gatherAt(0, 0.4)?.gather).toBe(0.4)
  expect(gatherAt(359)?.gather).toBeCloseTo(1, 1)
  // 240 ms after letting go, the pull (gone after 220) is 0 and the ripple is (1 - 240 / 1100) **
  // 1.2.
  expect(gatherAt(600)).toMatchObject({ gather: 0, ripple: expect.closeTo(0.74, 1) })
  expect(gatherAt(1460)).toBeUndefined()
  expect(gatherPage({ x: 200, y: 200 })).toBeDefined()
  const field = () => document.querySelector('[data-glass-gather]')
  expect(field()).not.toBeNull()
  await soon(field).toBeNull()
})

it('finds the reach in which a lean can be seen', () => {
  expect(shownReach(0, 0, 483)).toBe(0)
  expect(shownReach(2, 1, 483)).toBe(483)
  // The slight pull peaks at about 0.22, just above the 0.19 that shows, so its reach comes from
  // the bisection.
  const [slight, deep] = [shownReach(0.02, 0, 483), shownReach(0.05, 0, 483)]
  expect(slight).toBeGreaterThan(0)
  expect(deep).toBeGreaterThan(slight)
  expect(deep).toBeLessThanOrEqual(483)
})
