/*
 * Renders a real slider in the browser, moves it by keys and reads canvas pixels to see where the
 * thumb was drawn, with WebGL and after its context is lost.
 */
import '../../../../shared/theme.css'
import { useState } from 'react'
import { afterEach, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../../tests/soon.testing.ts'
import { RangeSlider } from './range-slider.tsx'

afterEach(() => vi.restoreAllMocks())

function Volume() {
  const [value, setValue] = useState(10)
  return <RangeSlider aria-label="Volume" style={{ width: 200 }} value={value} onValueChange={setValue} />
}

const canvas = () => document.querySelector('canvas')!

/** Whether the canvas is white where the thumb belongs for a value. */
function hasThumbAt(value: number) {
  const scale = canvas().width / canvas().offsetWidth
  // 200 px for 100 values makes 2 px each. With a canvas that starts at -16, value 10 is read at
  // 36 CSS pixels, times the scale.
  const x = (2 * value - canvas().offsetLeft) * scale
  const [red, green, blue] = canvas()
    .getContext('2d')!
    .getImageData(x, canvas().height / 2, 1, 1).data
  return Math.min(red!, green!, blue!) > 240
}

it('draws its thumb at the value, also after the graphics card was reset', async () => {
  const draw = vi.spyOn(WebGL2RenderingContext.prototype, 'drawArrays')
  await render(<Volume />)
  await soon(() => hasThumbAt(10)).toBe(true)
  document.querySelector('input')!.focus()
  await userEvent.keyboard('{PageUp}{PageUp}{PageUp}')
  await soon(() => [hasThumbAt(40), hasThumbAt(10)]).toEqual([true, false])

  // The spy still draws, and records the context of each call, which is how the test reaches the
  // one in use.
  const context = draw.mock.contexts[0] as WebGL2RenderingContext
  context.getExtension('WEBGL_lose_context')!.loseContext()
  await userEvent.keyboard('{PageUp}')
  await soon(() => [hasThumbAt(50), hasThumbAt(40)]).toEqual([true, false])
})
