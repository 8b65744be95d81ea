/*
 * Runs `storeFrame` with the real scaler and a fake frame store, so that the bytes handed to the
 * store can be measured for a turn picture and for a zoom.
 */
import sharp from 'sharp'
import { expect, it, vi } from 'vitest'
import { normalizeHandsFrameToWebP } from '../../../desktop/perception/images/hands-frame.ts'
import { storeFrame } from './frames.ts'

it('scales a large picture to no more bytes than the capture, and stores one that fits as it is', async () => {
  const [width, height] = [1280, 500]
  const noise = { type: 'gaussian', mean: 128, sigma: 3 } as const
  const picture = sharp({ create: { width, height, channels: 3, background: 'white', noise } })
  const jpeg = await picture.jpeg({ quality: 40 }).toBuffer()
  const putFrame = vi.fn((_base64: string) => 'fr_1')
  const deps = { backend: { frameStore: { putFrame } }, normalizeFrame: normalizeHandsFrameToWebP }
  const capture = { ok: true, screenshot: jpeg.toString('base64'), width, height }
  await storeFrame(deps as never, 'a', capture)
  await storeFrame(deps as never, 'a', capture, { isZoom: true })
  // The long edge of 1280 exceeds the turn's 1024, so the picture shrinks by 0.8 and 500 becomes
  // 400. It is under the zoom's 2000, so that picture keeps its bytes.
  const [turn, zoom] = putFrame.mock.calls.map(([base64]) => Buffer.from(base64, 'base64'))
  expect(turn!.length).toBeLessThanOrEqual(jpeg.length)
  expect(await sharp(turn).metadata()).toMatchObject({ width: 1024, height: 400 })
  expect(zoom).toEqual(jpeg)
})
