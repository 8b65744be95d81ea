/*
 * Runs injectImage against a fake line and looks at what was really sent. One picture must be
 * shrunk before it fits, and the others must be reported as not sent, with nothing left on the
 * channel.
 */
import { expect, it, vi } from 'vitest'
import { fakeLine } from '../line.testing.ts'
import { createLineContext } from './line-context.ts'

/** Random pixels do not compress, so the picture is larger than one message. */
function noisePicture(): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 800 })
  const pixels = new ImageData(canvas.width, canvas.height)
  // Every fourth byte is the alpha value. It stays at 255 so that the noise is fully opaque.
  for (let at = 0; at < pixels.data.length; at++) pixels.data[at] = at % 4 === 3 ? 255 : Math.random() * 255
  canvas.getContext('2d')!.putImageData(pixels, 0, 0)
  return canvas.toDataURL('image/jpeg', 0.72)
}

it('shrinks a picture that is larger than one message, and sends it with its caption', async () => {
  const { line, sent } = fakeLine()
  const picture = noisePicture()
  // Guards the premise: a smaller picture might be sent unchanged and prove nothing about
  // shrinking.
  expect(picture.length).toBeGreaterThan(500_000)
  expect(await createLineContext(line).injectImage(picture, 'the screen')).toBe(true)
  const content = [{ text: 'the screen' }, { image_url: expect.stringMatching(/^data:image\/jpeg;base64,/) }]
  expect(sent).toMatchObject([{ item: { role: 'user', content } }])
})

// The address fails the check of the prefix, while the second picture gets as far as the
// downscale.
it.each([
  ['an address', 'https://example.com/a.png'],
  ['a large picture that cannot be decoded', `data:image/png;base64,${'A'.repeat(300_000)}`],
])('reports %s as not sent', async (_name, dataUrl) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { line, sent } = fakeLine()
  expect(await createLineContext(line).injectImage(dataUrl)).toBe(false)
  expect(sent).toEqual([])
})
