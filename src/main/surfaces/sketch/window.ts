/*
 * Keeps one floating sketch window per creator and shows it without taking the focus. The first
 * opening creates it at a place computed from the work area under the pointer, hands the topic to
 * the page as it loads, and shows it once loading succeeds. Later openings reuse the window and
 * send the topic as an event instead.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { Rectangle } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { createFloatingWindow } from '../floating-window.ts'
import { loadOwnPage } from '../own-page.ts'
import type { PageGuard } from '../page-guard.ts'
import { centerOf, contains, sameRectangle } from '../rectangles.ts'
import { unlessDestroyed } from '../unless-destroyed.ts'

const WIDTH = 440
const HEIGHT = 380
const RIGHT_MARGIN = 32
const TOP_MARGIN = 84

interface SketchWindowDeps {
  platform: Pick<Platform, 'application' | 'screen' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
}

/**
 * Measured from the top right, but never left of or above the work area. For an area at x 1440, y
 * 0 of 400 by 420, x is max(1440, 1368) = 1440 and y is max(0, min(84, 40)) = 40.
 */
const sketchTargetBounds = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x: Math.round(Math.max(x, x + width - WIDTH - RIGHT_MARGIN)),
  y: Math.round(Math.max(y, Math.min(y + TOP_MARGIN, y + height - HEIGHT))),
  width: WIDTH,
  height: HEIGHT,
})

/** The floating card in which a hand-drawn lesson plays, at the top right of the display under the pointer. */
export function createSketchWindow({ platform, hardenPageContents }: SketchWindowDeps) {
  const { screen } = platform
  let sketchWindow: AppWindow | null = null

  function create(bounds: Rectangle, topic: string): AppWindow {
    const window = createFloatingWindow(platform.windows, {
      title: 'Jarn sketch',
      ...bounds,
      movable: true,
      page: { name: 'sketch' },
    })
    // Set again only when the window did not come up with the bounds asked for.
    if (!sameRectangle(window.bounds(), bounds)) window.setBounds(bounds)
    window.setAlwaysOnTop(true, 'floating')
    hardenPageContents(window.page, { name: 'sketch' })
    loadOwnPage(platform, window, { topic }).then(
      () => unlessDestroyed(window)?.showInactive(),
      (error) => console.warn('[jarn-desktop] the sketch could not be loaded:', error),
    )
    return window
  }

  return {
    /** An open window stays where the user left it, unless the pointer is on another display. */
    openSketchWindow(topic: string): AppWindow {
      const { workArea } = screen.displayNearest(screen.pointer())
      const open = unlessDestroyed(sketchWindow)
      if (!open) {
        sketchWindow = create(sketchTargetBounds(workArea), topic)
        return sketchWindow
      }
      // The centre decides, so a window that hangs partly over an edge keeps its place.
      if (!contains(workArea, centerOf(open.bounds()))) open.setBounds(sketchTargetBounds(workArea))
      emitDomainEvent(open, IPC_DOMAIN.overlay, 'overlay:sketch', { topic })
      open.showInactive()
      return open
    },

    // The variable still holds the destroyed window; the next opening treats that as none and
    // creates another.
    closeSketchWindow: (): void => unlessDestroyed(sketchWindow)?.destroy(),
  }
}
