import { setTimeout as sleep } from 'node:timers/promises'
import type { Rectangle } from '../../../src/platform/screen.ts'
import type { Pose } from '../screen/calls.ts'
import type { DevTools } from './devtools.ts'
import { afterFrames, runScript, type ScreenPage } from './screen-page.ts'

const PAINT_TIMEOUT_MS = 500

/** PNG pictures as base64. */
export interface Pictures {
  /** Everything that a person sees. */
  whole(): Promise<string>
  /** The screen without protected windows, at most at the given size. With a window's id, only that window. */
  withoutProtected(size: { width: number; height: number }, window?: number): Promise<string>
  /** The screen without any of Jarn's windows. */
  withoutJarn(): Promise<string>
  /** The page of one of Jarn's frames, as it is drawn, also while it is hidden. */
  frame(number: number, session: string): Promise<string>
}

export function createPictures(devtools: DevTools, screen: ScreenPage): Pictures {
  let last: Promise<unknown> = Promise.resolve()

  /**
   * Takes one picture at a time, because the screen is rearranged for each. It always captures the whole
   * screen: for a region or another size Chromium would visibly move and scale it.
   */
  function take(pose: Pose, prepare?: () => Promise<unknown>): Promise<{ data: string; subject: Rectangle }> {
    const taken = last.then(async () => {
      try {
        const subject = await screen.call('pose', pose)
        await prepare?.()
        const picture = { format: 'png', optimizeForSpeed: true }
        const { data } = await devtools.send('Page.captureScreenshot', picture, screen.session)
        return { data, subject }
      } finally {
        await screen.call('pose', null)
      }
    })
    last = taken.catch(() => {})
    return taken
  }

  /** Loaded on first use, to keep the start fast. */
  async function edit(data: string) {
    const { default: sharp } = await import('sharp')
    return sharp(Buffer.from(data, 'base64')).png({ compressionLevel: 3 })
  }

  const setGround = (color?: object) =>
    devtools.send('Emulation.setDefaultBackgroundColorOverride', { color }, screen.session)

  return {
    whole: async () => (await take(null)).data,
    withoutJarn: async () => (await take({ without: 'jarn' })).data,
    async withoutProtected(size, window) {
      const { data } = await take({ without: 'protected', ...(window === undefined ? {} : { window }) })
      const picture = (await edit(data)).resize({ ...size, fit: 'inside', withoutEnlargement: true })
      return (await picture.toBuffer()).toString('base64')
    },
    async frame(number, session) {
      const taking = take({ only: number }, async () => {
        // A hidden page has not painted since it was hidden. One that hangs is taken as it is.
        await Promise.race([runScript(devtools, session, afterFrames(2)), sleep(PAINT_TIMEOUT_MS)])
        await setGround({ r: 0, g: 0, b: 0, a: 0 })
      })
      // biome-ignore lint/nursery/noMisusedPromises: `finally` awaits its callback
      const { data, subject } = await taking.finally(() => setGround())
      const { x: left, y: top, width, height } = subject
      const picture = (await edit(data)).extract({ left, top, width, height })
      return (await picture.toBuffer()).toString('base64')
    },
  }
}
