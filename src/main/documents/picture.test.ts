/*
 * Checks that transparent logos stay visible and that broken JPEGs give a picture as long as
 * enough is left.
 */
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { shrunkPicture } from './picture.ts'

it.each(['white', 'black'])('shows a %s logo on transparent ground', async (colour) => {
  const logo = `<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"><circle cx="45" cy="45" r="30" fill="${colour}"/></svg>`
  const picture = await shrunkPicture(await sharp(Buffer.from(logo)).png().toBuffer())
  const [grey] = (await sharp(picture!.data).stats()).channels
  // The ground is 208 in each channel, so white (255) differs by 47 and black by 208.
  expect(grey!.max - grey!.min).toBeGreaterThan(40)
})

it('shows what there is of a photo whose download broke off', async () => {
  // Noise compresses badly, so half of the bytes still reaches into the pixels.
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
  const photo = sharp({ create: { width: 400, height: 300, channels: 3, background: 'black', noise } })
  const bytes = await photo.jpeg().toBuffer()
  expect(await shrunkPicture(bytes.subarray(0, bytes.length / 2))).toMatchObject({ width: 400, height: 300 })
  // 20 bytes end before the size of the photo is given.
  expect(await shrunkPicture(bytes.subarray(0, 20))).toBeNull()
})
