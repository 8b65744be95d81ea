/*
 * Compares what `drawDom` paints with what the browser itself shows. The first group takes one
 * screenshot of each case and holds the painted canvas against it, square by square, until they
 * agree. The second group paints an element, changes its colour in some way, and paints it again
 * at once, so that a colour kept from the first time would be noticed.
 */
import type { CSSProperties, ReactNode } from 'react'
import { expect, it } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { drawDom } from './draw-dom.ts'

const BOX = { width: 120, height: 60 }
/**
 * The left half is red and the right half is transparent, so a tile in the wrong place or size
 * changes the colours.
 */
const PIXEL =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="20" height="10"><rect width="10" height="10" fill="red"/></svg>'

const filled = (style: CSSProperties) => <div style={{ ...style, height: '100%' }} />

/**
 * The keys become the names of the tests. Each case is rendered inside the white box of 120 by 60
 * pixels, which clips it.
 */
const CASES: Record<string, ReactNode> = {
  'a gradient to a transparent end': filled({
    background: 'linear-gradient(to right, red, transparent)',
  }),
  'a gradient to a corner, with a stop at two places': filled({
    background: 'linear-gradient(to bottom right, red 10% 30%, blue)',
  }),
  'a turned gradient with a length': filled({ background: 'linear-gradient(30deg, #fff, #f80, #000 80px)' }),
  'repeated stripes': filled({
    background: 'repeating-linear-gradient(90deg, #000 0 15px, #ff0 15px 30px)',
  }),
  'a circle to the closest side': filled({
    background: 'radial-gradient(circle closest-side at 20% 50%, lime, navy)',
  }),
  'an ellipse to the farthest corner': filled({
    background: 'radial-gradient(orange, purple)',
  }),
  'repeated rings': filled({
    background: 'repeating-radial-gradient(circle at left, #08f 0 10px, #fff 10px 20px)',
  }),
  'two images with sizes, positions and repeats': filled({
    background: `url('${PIXEL}') right 10px bottom / 40px auto no-repeat, linear-gradient(green, green) 0 0 / 30px 100% repeat-y, #ccc`,
  }),
  'a round border': filled({ border: '6px solid teal', borderRadius: 20, boxSizing: 'border-box' }),
  'layers out of their order': (
    <div style={{ position: 'relative', height: '100%', isolation: 'isolate' }}>
      <div style={{ position: 'absolute', inset: 0, zIndex: 2, width: 60, background: 'red' }} />
      <div style={{ position: 'absolute', inset: 0, zIndex: -1, background: 'blue' }} />
      <div style={{ width: 90, height: 30, background: 'lime', opacity: 0.5 }} />
      <div style={{ position: 'absolute', inset: 0, background: 'yellow', visibility: 'hidden' }} />
    </div>
  ),
  'a clipped child': (
    <div style={{ overflow: 'hidden', height: 30, width: 60, borderRadius: 15 }}>
      <div style={{ width: 300, height: 300, background: 'crimson' }} />
    </div>
  ),
  'what overflows an empty box': (
    <div style={{ position: 'relative', height: 0 }}>
      <div style={{ position: 'absolute', width: 60, height: 30, background: 'teal' }} />
    </div>
  ),
  'a clip path': filled({ clipPath: 'inset(10px 25% 0 20px round 10px)', background: 'black' }),
  'an icon in the colour of the text': (
    <svg viewBox="0 0 24 12" width="120" height="60" style={{ color: 'magenta' }} role="presentation">
      <rect width="12" height="12" fill="currentcolor" />
    </svg>
  ),
  'a picture that covers its box': (
    <img src={PIXEL} alt="" style={{ width: 120, height: 60, objectFit: 'cover', objectPosition: 'right' }} />
  ),
  'a blurred backdrop': (
    <div style={{ height: '100%', background: 'linear-gradient(90deg, #000 50%, #fff 50%)' }}>
      <div style={{ height: '100%', backdropFilter: 'blur(12px)' }} />
    </div>
  ),
  'a text over several lines': (
    <p style={{ margin: 0, font: '700 15px/20px sans-serif', textTransform: 'uppercase' }}>
      The quick <b style={{ color: 'red' }}>brown</b> fox jumps
    </p>
  ),
}

/** The mean colours of the 10 pixel squares of a picture. */
function gridOf(source: CanvasImageSource): number[] {
  const { width, height } = BOX
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const ctx = canvas.getContext('2d', { willReadFrequently: true })!
  // Scales the source to the size of the box, so that a screenshot in device pixels and a canvas
  // in CSS pixels fall on the same grid.
  ctx.drawImage(source, 0, 0, width, height)
  const { data } = ctx.getImageData(0, 0, width, height)
  const sums: number[] = Array((width * height) / 100).fill(0)
  // One flat list with three channels for each of the 72 squares, 216 numbers in all.
  const grid = [...sums, ...sums, ...sums]
  for (let i = 0; i < data.length; i += 4) {
    const [x, y] = [(i / 4) % width, Math.floor(i / 4 / width)]
    // Squares count from left to right, 12 to a row. The pixel at (25, 13) is in square 1 * 12 + 2
    // = 14, whose channels are at 42 to 44.
    const square = Math.floor(y / 10) * (width / 10) + Math.floor(x / 10)
    // A square has 100 pixels, so adding hundredths gives the mean. Alpha is left out, which is
    // why the box in the comparison has an opaque background.
    for (const channel of [0, 1, 2]) grid[square * 3 + channel]! += data[i + channel]! / 100
  }
  return grid
}

async function browserPicture(element: Element): Promise<HTMLImageElement> {
  const base64 = await page.elementLocator(element).screenshot({ save: false })
  const image = new Image()
  image.src = `data:image/png;base64,${base64}`
  // Without this wait the picture could be drawn before it is ready, and the grid would stay
  // empty.
  await image.decode()
  return image
}

/**
 * Each call starts with an empty canvas, so nothing from an earlier paint can remain in the
 * result. The origin puts the upper left corner of the element at 0, 0.
 */
function paint(element: Element): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), BOX)
  const ctx = canvas.getContext('2d')!
  drawDom(ctx, element, { origin: element.getBoundingClientRect() })
  return canvas
}

it.each(Object.entries(CASES))('paints %s as the browser does', async (_, content) => {
  await render(
    <div id="box" style={{ ...BOX, background: '#fff', overflow: 'hidden' }}>
      {content}
    </div>,
  )
  const element = document.querySelector('#box')!
  // The browser's picture is taken once, outside the retries. Only the painting is repeated.
  const shown = gridOf(await browserPicture(element))
  // Pictures load after the first time.
  await soon.passes(() => {
    const painted = gridOf(paint(element))
    // The worst square decides, not the average of all. A black edge on white that is off by one
    // whole pixel along a square changes its mean by 25.5 and fails, while small differences in
    // smoothing pass.
    expect(Math.max(...painted.map((value, i) => Math.abs(value - shown[i]!)))).toBeLessThan(20)
  })
})

/**
 * Ways to turn the cell blue, most of them without touching its own attributes. The added style
 * sheet wins because it comes later with the same specificity, and the animation is blue at both
 * ends, so the moment of the reading doesn't matter.
 */
const change = {
  'its class': (el: HTMLElement) => el.classList.add('blue'),
  "its parent's style": (el: HTMLElement) => el.parentElement!.style.setProperty('--fill', 'blue'),
  'a style sheet': (el: HTMLElement) =>
    el.after(Object.assign(document.createElement('style'), { textContent: '#cell { background: blue }' })),
  'an animation': (el: HTMLElement) => el.animate({ background: ['blue', 'blue'] }, 100_000),
  'the pointer': (el: HTMLElement) => userEvent.hover(el),
}

it.each(Object.entries(change))(
  'paints an element in its new colour after a change by %s',
  async (_, apply) => {
    await render(
      <div id="box" style={BOX}>
        <style>
          {
            '#cell { height: 100%; background: var(--fill, red) } #cell:is(.blue, :hover) { background: blue }'
          }
        </style>
        <div id="cell" />
      </div>,
    )
    // The pointer may still rest where an earlier test left it, and `:hover` would make the cell
    // blue from the start.
    await userEvent.unhover(document.querySelector('#cell')!)
    const colour = () => [
      ...paint(document.querySelector('#box')!).getContext('2d')!.getImageData(50, 50, 1, 1).data,
    ]
    // This first paint is part of the test: it gives the painter the chance to remember the red.
    expect(colour()).toEqual([255, 0, 0, 255])
    // Hovering is asynchronous. The other changes take effect at once, and waiting for them does
    // no harm.
    await apply(document.querySelector<HTMLElement>('#cell')!)
    // There is no retry here, so the very next paint has to show the change.
    expect(colour()).toEqual([0, 0, 255, 255])
  },
)
