import { EventEmitter } from 'node:events'
import type { Page } from 'playwright'
import type { Rectangle } from '../../src/platform/screen.ts'
import type { FakeImages } from './images.ts'
import type { Strict } from './strict.ts'

const AREA = { x: 0, y: 0, width: 1440, height: 900 }
const DISPLAY = {
  id: 1,
  label: 'Built-in Display',
  bounds: AREA,
  scaleFactor: 1,
  internal: true,
  workArea: { ...AREA, y: 25, height: 875 },
}

interface DesktopDeps {
  images: FakeImages
  untilReady(module: string): void
  /** The page on which captures are put together. */
  front: Page
  /** The windows that captures show, from the back to the front. */
  captured(): { bounds(): Rectangle; contents: { capture(): Promise<Buffer> } }[]
}

/** Plays the only display and its captures. */
export function createDesktop({ object }: Strict, { images, untilReady, front, captured }: DesktopDeps) {
  async function drawWindow({ bounds, contents }: ReturnType<typeof captured>[number]): Promise<string> {
    const { x, y } = bounds()
    const png = await contents.capture().catch(() => Buffer.alloc(0))
    return `<img style="position: absolute; left: ${x}px; top: ${y}px" src="data:image/png;base64,${png.toString('base64')}">`
  }

  async function capture({ width, height }: Pick<Rectangle, 'width' | 'height'>): Promise<object> {
    const zoom = Math.min(width / AREA.width, height / AREA.height)
    if (zoom === 0) return images.fromPng(Buffer.alloc(0))
    const windows = await Promise.all(captured().map(drawWindow))
    await front.setViewportSize({
      width: Math.round(AREA.width * zoom),
      height: Math.round(AREA.height * zoom),
    })
    await front.setContent(
      `<body style="background: #456; overflow: hidden; zoom: ${zoom}">${windows.join('')}`,
    )
    return images.fromPng(await front.screenshot())
  }

  return {
    desktopCapturer: object('DesktopCapturer', {
      async getSources({ thumbnailSize = { width: 150, height: 150 } }) {
        const thumbnail = await capture(thumbnailSize)
        return [{ id: 'screen:1:0', name: 'Entire screen', display_id: String(DISPLAY.id), thumbnail }]
      },
    }),
    screen: object(
      'Screen',
      Object.assign(new EventEmitter(), {
        getAllDisplays: () => [DISPLAY],
        getPrimaryDisplay: () => DISPLAY,
        getDisplayNearestPoint: () => DISPLAY,
        getCursorScreenPoint: () => ({ x: 700, y: 600 }),
      }),
      () => untilReady('screen'),
    ),
  }
}
