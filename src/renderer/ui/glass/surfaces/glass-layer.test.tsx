/*
 * Mounts a glass layer in a real browser over a red and blue picture, and reads the outcome from
 * the layer's canvas and the host's computed style. Both tests wait for `data-glass-ready`, since
 * the host keeps its own background until the glass is drawn. Spying on `drawArrays` still lets
 * the calls through, so it counts draws in one test and yields the engine's WebGL context in the
 * other.
 */
import '../../../shared/theme.css'
import { afterEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import type { BackdropImage } from './backdrop-image.ts'
import { GlassLayer } from './glass-layer.tsx'

afterEach(() => vi.restoreAllMocks())

/** A picture whose left half is red and whose right half is blue. */
function halves(): BackdropImage {
  const image = Object.assign(document.createElement('canvas'), { width: 400, height: 200 })
  const ctx = image.getContext('2d')!
  ctx.fillStyle = '#f00'
  ctx.fillRect(0, 0, 200, 200)
  ctx.fillStyle = '#00f'
  ctx.fillRect(200, 0, 200, 200)
  return { image, x: 0, y: 0, width: 400, height: 200 }
}

const host = () => document.querySelector<HTMLElement>('[data-glass-host]')!
const isReady = () => host().hasAttribute('data-glass-ready')

function colourAt(x: number) {
  const canvas = host().querySelector('canvas')!
  const scale = canvas.width / canvas.offsetWidth
  // `x` counts CSS pixels from the canvas's left edge, which starts 16 px before the host. So 60
  // is page x 100 - 16 + 60 = 144, in the red half, and 160 is 244, in the blue.
  const [red, , blue, alpha] = canvas.getContext('2d')!.getImageData(x * scale, canvas.height / 2, 1, 1).data
  return { redder: red! > blue!, opaque: alpha === 255 }
}

const frames = async (count: number) => {
  for (let frame = 0; frame < count; frame += 1) await new Promise(requestAnimationFrame)
}

const place = {
  position: 'absolute',
  left: 100,
  top: 50,
  width: 200,
  height: 60,
  background: 'green',
} as const

it('shows the picture at its own place in the page, and draws no more frames at rest', async () => {
  const draw = vi.spyOn(WebGL2RenderingContext.prototype, 'drawArrays')
  await render(
    <button type="button" data-glass-host="" style={place}>
      <GlassLayer isPressable backdropImage={halves()} />
    </button>,
  )
  await soon(isReady).toBe(true)
  expect(getComputedStyle(host()).backgroundColor).toBe('rgba(0, 0, 0, 0)')
  expect([colourAt(60), colourAt(160)]).toEqual([
    { redder: true, opaque: true },
    { redder: false, opaque: true },
  ])

  await userEvent.click(host())
  await userEvent.unhover(host())
  // The motion removes `scale` only once its spring rests at exactly 1.
  await soon(() => host().style.scale).toBe('')
  await soon.passes(async () => {
    // Counted afresh on each attempt, so draws from before these ten frames don't matter.
    const before = draw.mock.calls.length
    await frames(10)
    expect(draw).toHaveBeenCalledTimes(before)
  })
})

it('goes back to the plain look when the graphics card is reset, and draws later surfaces again', async () => {
  const draw = vi.spyOn(WebGL2RenderingContext.prototype, 'drawArrays')
  const picture = halves()
  // A new key makes React mount a new host, whose layer registers a new view with the engine.
  const surface = (key: string) => (
    <div key={key} data-glass-host="" style={place}>
      <GlassLayer backdropImage={picture} />
    </div>
  )
  const view = await render(surface('before'))
  await soon(isReady).toBe(true)
  const context = draw.mock.contexts[0] as WebGL2RenderingContext
  context.getExtension('WEBGL_lose_context')!.loseContext()
  await soon(isReady).toBe(false)
  expect(getComputedStyle(host()).backgroundColor).toBe('rgb(0, 128, 0)')
  await view.rerender(surface('after'))
  await soon(isReady).toBe(true)
})
