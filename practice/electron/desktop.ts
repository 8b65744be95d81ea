/*
 * Plays a single display and builds its pictures by putting captures of the single windows
 * together on a browser page. Stills and streams both go through `draw`, which queues them because
 * they share that page. They differ in which protected windows they leave out and in whether the
 * pointer is drawn.
 */
import { EventEmitter } from 'node:events'
import type { Page } from 'playwright'
import type { Rectangle } from '../../src/platform/screen.ts'
import type { FakeImages } from './images.ts'
import type { Strict } from './strict.ts'

const AREA = { x: 0, y: 0, width: 1440, height: 900 }
const SOURCE_ID = 'screen:1:0'
/**
 * With a scale factor of 1, a point is a pixel. The work area leaves out the top 25 points: 25 +
 * 875 = 900.
 */
const DISPLAY = {
  id: 1,
  label: 'Built-in Display',
  bounds: AREA,
  scaleFactor: 1,
  internal: true,
  workArea: { ...AREA, y: 25, height: 875 },
}

interface ShownWindow {
  isProtected(): boolean
  bounds(): Rectangle
  contents: { capture(): Promise<Buffer> }
}

interface DesktopDeps {
  images: FakeImages
  untilReady(module: string): void
  system: string
  /** The page on which captures are put together. */
  front: Page
  /** From the back to the front. */
  windows(): ShownWindow[]
}

const POINTER = { x: 700, y: 600 }
const POINTER_PICTURE = `<div style="position: absolute; left: ${POINTER.x}px; top: ${POINTER.y}px; width: 12px; height: 18px; background: black; clip-path: polygon(0 0, 100% 70%, 0 100%)"></div>`

/** Plays the only display and its captures. */
export function createDesktop({ object }: Strict, deps: DesktopDeps) {
  const { images, untilReady, system, front, windows } = deps

  async function drawWindow({ bounds, contents }: ShownWindow): Promise<string> {
    const { x, y } = bounds()
    // A window whose capture fails gives an empty picture, so the others still appear.
    const png = await contents.capture().catch(() => Buffer.alloc(0))
    return `<img style="position: absolute; left: ${x}px; top: ${y}px" src="data:image/png;base64,${png.toString('base64')}">`
  }

  /** The page that draws them serves one capture at a time. */
  let last: Promise<unknown> = Promise.resolve()
  function draw(shown: ShownWindow[], zoom = 1, more = ''): Promise<Buffer> {
    const drawing = last.then(async () => {
      // `Promise.all` keeps the order of the windows, so those further to the front are painted
      // over those behind.
      const parts = await Promise.all(shown.map(drawWindow))
      const side = (length: number) => Math.round(length * zoom)
      await front.setViewportSize({ width: side(AREA.width), height: side(AREA.height) })
      await front.setContent(
        `<body style="background: #456; overflow: hidden; zoom: ${zoom}">${parts.join('')}${more}`,
      )
      return front.screenshot()
    })
    // The queue goes on after a failed drawing, while the caller of that drawing still gets its
    // error.
    last = drawing.catch(() => {})
    return drawing
  }

  async function capture({ width, height }: Pick<Rectangle, 'width' | 'height'>): Promise<object> {
    // The smaller ratio keeps the display's shape within the size asked for: 150 by 150 gives a
    // zoom of about 0.104 and a picture of 150 by 94. A width or height of zero gives an empty
    // image without drawing.
    const zoom = Math.min(width / AREA.width, height / AREA.height)
    if (zoom === 0) return images.fromPng(Buffer.alloc(0))
    // Since macOS 15, still pictures show protected windows too.
    const shown = windows().filter((window) => system === 'darwin' || !window.isProtected())
    return images.fromPng(await draw(shown, zoom))
  }

  return {
    /** A stream leaves out the windows that were protected when it began, and shows the pointer. */
    streamScreen(id: string) {
      if (id !== SOURCE_ID) throw new Error(`there is no screen "${id}"`)
      // The set is fixed when the stream begins, but each frame asks for the windows again. One
      // that opens later is therefore shown, even if it is protected. This needs `windows()` to
      // return the same objects each time.
      const leftOut = new Set(windows().filter((window) => window.isProtected()))
      return () =>
        draw(
          windows().filter((window) => !leftOut.has(window)),
          1,
          POINTER_PICTURE,
        )
    },
    desktopCapturer: object('DesktopCapturer', {
      async getSources({ thumbnailSize = { width: 150, height: 150 } }) {
        const thumbnail = await capture(thumbnailSize)
        return [{ id: SOURCE_ID, name: 'Entire screen', display_id: String(DISPLAY.id), thumbnail }]
      },
    }),
    screen: object(
      'Screen',
      Object.assign(new EventEmitter(), {
        getAllDisplays: () => [DISPLAY],
        getPrimaryDisplay: () => DISPLAY,
        getDisplayNearestPoint: () => DISPLAY,
        // Each caller gets a copy, so changing it can't move the shared pointer.
        getCursorScreenPoint: () => ({ ...POINTER }),
      }),
      () => untilReady('screen'),
    ),
  }
}
