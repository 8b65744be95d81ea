import sharp from 'sharp'
import { expect, it } from 'vitest'
import { shrunkPicture } from './picture.ts'

it.each(['white', 'black'])('shows a %s logo on transparent ground', async (colour) => {
  const logo = `<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"><circle cx="45" cy="45" r="30" fill="${colour}"/></svg>`
  const picture = await shrunkPicture(await sharp(Buffer.from(logo)).png().toBuffer())
  const [grey] = (await sharp(picture!.data).stats()).channels
  expect(grey!.max - grey!.min).toBeGreaterThan(40)
})
