import { setTimeout as sleep } from 'node:timers/promises'
import type { Rectangle } from '../../../src/platform/screen.ts'
import type { Pose } from '../screen/calls.ts'
import type { DevTools } from './devtools.ts'
import { afterFrames, runScript, type ScreenPage } from './screen-page.ts'

const PAINT_TIMEOUT_MS = 500

type Format = 'png' | 'jpeg'

interface Taken {
  data: string
  /** Where the subject is in the picture. */
  subject: Rectangle
}

/** Pictures as base64, in PNG unless another format is given. */
export interface Pictures {
  /** Everything that a person sees. */
  whole(): Promise<string>
  /** A display without protected windows, at most at `size`. With a window's id, only that window. */
  withoutProtected(
    display: Rectangle,
    options?: { size?: { width: number; height: number }; window?: number },
  ): Promise<string>
  /** A display without any of Jarn's windows. */
  withoutJarn(display: Rectangle, format?: Format): Promise<string>
  /** The page of one of Jarn's frames, as it is drawn, also while it is hidden. */
  frame(number: number, session: string): Promise<string>
}

export function createPictures(devtools: DevTools, screen: ScreenPage): Pictures {
  let last: Promise<unknown> = Promise.resolve()
  /** The pictures that have not begun yet, by what they will show. */
  const waiting = new Map<string, Promise<Taken>>()

  /**
   * Takes one picture at a time, because the screen is rearranged for each. It always captures the whole
   * screen: for a region or another size Chromium would visibly move and scale it.
   */
  function take(
    pose: Pose,
    { prepare, format = 'png' }: { prepare?: () => Promise<unknown>; format?: Format } = {},
  ): Promise<Taken> {
    const shown = JSON.stringify([pose, format])
    // On a busy machine the pictures would otherwise be asked for faster than they are taken.
    const same = waiting.get(shown)
    if (same !== undefined) return same
    const taken = last.then(async () => {
      waiting.delete(shown)
      try {
        const subject = await screen.call('pose', pose)
        await prepare?.()
        const picture = { format, optimizeForSpeed: true }
        const { data } = await devtools.send('Page.captureScreenshot', picture, screen.session)
        return { data, subject }
      } finally {
        await screen.call('pose', null)
      }
    })
    waiting.set(shown, taken)
    last = taken.catch(() => {})
    return taken
  }

  /** Loaded on first use, to keep the start fast. */
  async function edit(data: string) {
    const { default: sharp } = await import('sharp')
    return sharp(Buffer.from(data, 'base64')).png({ compressionLevel: 3 })
  }

  /** Where a display lies in a picture of the whole screen. Every display is as high as the screen. */
  function regionOf(display: Rectangle, screen: Rectangle) {
    const pixels = (points: number) => Math.round((points * screen.height) / display.height)
    const left = pixels(display.x)
    return {
      left,
      top: 0,
      width: Math.min(pixels(display.width), screen.width - left),
      height: screen.height,
    }
  }

  const setGround = (color?: object) =>
    devtools.send('Emulation.setDefaultBackgroundColorOverride', { color }, screen.session)

  return {
    whole: async () => (await take(null)).data,
    async withoutJarn(display, format = 'png') {
      const { data, subject } = await take({ without: 'jarn' }, { format })
      const region = regionOf(display, subject)
      if (region.width === subject.width) return data
      return (await (await edit(data)).extract(region).toFormat(format).toBuffer()).toString('base64')
    },
    async withoutProtected(display, { size = display, window } = {}) {
      const { data, subject } = await take({
        without: 'protected',
        ...(window === undefined ? {} : { window }),
      })
      const picture = (await edit(data))
        .extract(regionOf(display, subject))
        .resize({ width: size.width, height: size.height, fit: 'inside', withoutEnlargement: true })
      return (await picture.toBuffer()).toString('base64')
    },
    async frame(number, session) {
      const prepare = async () => {
        // A hidden page has not painted since it was hidden. One that hangs is taken as it is.
        await Promise.race([runScript(devtools, session, afterFrames(2)), sleep(PAINT_TIMEOUT_MS)])
        await setGround({ r: 0, g: 0, b: 0, a: 0 })
      }
      const taking = take({ only: number }, { prepare })
      await taking.catch(() => {})
      await setGround()
      const { data, subject } = await taking
      const { x: left, y: top, width, height } = subject
      const picture = (await edit(data)).extract({ left, top, width, height })
      return (await picture.toBuffer()).toString('base64')
    },
  }
}
