/*
 * Checks captures of pages and of the screen, and how data that is no picture is treated. The
 * suite's page is green, so a capture is judged by the colour of one pixel, which a page reads
 * with a canvas. The screen check needs a permission from the system and is skipped without it.
 */
import { deepEqual, equal } from 'node:assert/strict'
import { join } from 'node:path'
import type { Page } from '../pages.ts'
import { type Check, until } from './check.ts'

/** Whether the pixel is the green of the suite's page. The tolerance allows for colour profiles. */
function isGreen(page: Page, png: Uint8Array, x: number, y: number): Promise<unknown> {
  // `x` and `y` are fractions of the picture's size, from 0 to below 1, so the caller needn't know
  // its scale: 0.5 reads column 200 of a picture 400 wide.
  return page.run(`(async () => {
    const image = new Image()
    image.src = 'data:image/png;base64,${Buffer.from(png).toString('base64')}'
    await image.decode()
    const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d')
    canvas.drawImage(image, 0, 0)
    const [red, green, blue] = canvas.getImageData(image.width * ${x}, image.height * ${y}, 1, 1).data
    return green > 200 && red < 150 && blue < 150
  })()`)
}

export const pictureChecks: Check[] = [
  {
    name: 'a page is captured though it was never shown, and stays hidden',
    async run({ platform: { images }, open }) {
      const window = await open({ show: false, frame: false, width: 200, height: 100 })
      const png = await window.page.capture()
      equal(window.isVisible(), false)
      equal(await isGreen(window.page, png, 0.5, 0.5), true)
      const image = images.fromPng(png)
      // Compares the proportion and not the size, as a display's scale multiplies both sides: 200
      // by 100 may be captured as 400 by 200.
      equal(image && image.width / image.height, 2)
    },
  },
  {
    name: 'the screen is captured without protected windows',
    async run({ platform: { permissions, screen }, open }) {
      const access = permissions.mediaStatus('screen')
      if (access !== 'granted') return `the system's word on screen recording is "${access}"`
      const { id, bounds } = screen.primaryDisplay()
      // Only reads the pixels and stays hidden, so that it can't cover the window being looked
      // for.
      const viewer = await open({ show: false })
      // Centred on the display. With bounds from 0 and 1920 wide, x is 960 - 100 = 860, so the
      // window reaches from 860 to 1060 and the middle pixel falls within it.
      const window = await open({
        frame: false,
        x: bounds.x + Math.round(bounds.width / 2) - 100,
        y: bounds.y + Math.round(bounds.height / 2) - 100,
        width: 200,
        height: 200,
      })
      // Another window above it would hide the green and look like protection.
      window.setAlwaysOnTop(true, 'screen-saver')
      const shows = async () => {
        const sources = await screen.capture({ width: 640, height: 480 })
        const { image } = sources.find(({ displayId }) => displayId === id)!
        return isGreen(viewer.page, image, 0.5, 0.5)
      }
      // The window must be seen first and again at the end. Otherwise its absence in between could
      // just mean that it wasn't drawn.
      await until('the window is in the picture', shows)
      window.setContentProtection(true)
      await until('the protected window is left out', async () => !(await shows()))
      window.setContentProtection(false)
      await until('the window is in the picture again', shows)

      // A size of zero still gives an entry for each display, but with no image data.
      const empty = await screen.capture({ width: 0, height: 0 })
      deepEqual(
        empty.map(({ image }) => image.length),
        screen.displays().map(() => 0),
      )
      return undefined
    },
  },
  {
    name: 'what is no picture gives none',
    async run({ platform: { images, os } }) {
      equal(images.fromPng(new TextEncoder().encode('no picture')), null)
      equal(images.fromFile(join(os.homeFolder, 'no such picture.png')), null)
      // This file exists and can be read, unlike the one before, but holds a program.
      equal(images.fromFile(process.execPath), null)
    },
  },
]
