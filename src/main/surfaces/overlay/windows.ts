/*
 * Creates, places and destroys the overlay windows. A point or display is mapped to the guide
 * overlay or to an external one kept by display id, which is created when missing and moved when
 * it doesn't cover the display. Both kinds, and the pick overlays, come from `buildOverlayWindow`.
 * After `start`, display changes refit the guide overlay first and the external ones second,
 * because an external one is dropped where the guide overlay has taken over the primary display.
 */
import type { Platform } from '../../../platform/platform.ts'
import type { Display, Point, Rectangle } from '../../../platform/screen.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { createFloatingWindow } from '../floating-window.ts'
import { loadOwnPage } from '../own-page.ts'
import type { PageGuard } from '../page-guard.ts'
import { centerOf, contains, sameRectangle } from '../rectangles.ts'
import { unlessDestroyed } from '../unless-destroyed.ts'
import { createPageReadiness } from './page-readiness.ts'

/** Windows rounds bounds to physical pixels. */
const WIDTH_SLOP = 2

interface OverlayWindowsDeps {
  platform: Pick<Platform, 'application' | 'messages' | 'screen' | 'windows'>
  hardenPageContents: PageGuard['hardenPageContents']
  registerStealthWindow(window: AppWindow): void
  attachRendererLogging(window: AppWindow, name: string): void
  isAppShuttingDown(): boolean
}

export type OverlayWindows = ReturnType<typeof createOverlayWindows>

const log = (line: string) => console.log(`[jarn-desktop] ${line}`)
const describe = ({ x, y, width, height }: Rectangle) => `${width}x${height}@${x},${y}`
const isOnDisplay = (window: AppWindow, bounds: Rectangle) => contains(window.bounds(), centerOf(bounds))

/**
 * The centre and the width decide. A window 1918 wide still covers a display of 1920, whereas
 * `ensureOverlayWindowForDisplay` sets the bounds again for one 1917 wide.
 */
export const coversDisplay = (window: AppWindow, bounds: Rectangle): boolean =>
  isOnDisplay(window, bounds) && Math.abs(window.bounds().width - bounds.width) <= WIDTH_SLOP

/** A move to a display with another scale can change the size, so the bounds may have to be set twice. */
export function applyOverlayBounds(window: AppWindow, bounds: Rectangle): void {
  window.setBounds(bounds)
  if (!sameRectangle(window.bounds(), bounds)) window.setBounds(bounds)
}

/**
 * The transparent, click-through windows that Jarn draws in. The guide overlay is created on first use and moves to
 * the display of what it shows. An external overlay serves a display that the guide overlay does not cover.
 */
export function createOverlayWindows(deps: OverlayWindowsDeps) {
  const { platform, isAppShuttingDown } = deps
  const { screen } = platform
  const { listenForReadyPages, queueSendsUntilReady, waitForSurface } = createPageReadiness()
  const externals = new Map<number, AppWindow>()
  const rebuilt = createListeners<[]>('overlay rebuild')
  let guide: AppWindow | null = null

  function buildOverlayWindow(
    bounds: Rectangle,
    name: string,
    recreate?: (dead: AppWindow) => void,
  ): AppWindow {
    const window = createFloatingWindow(platform.windows, {
      title: 'Jarn overlay',
      ...bounds,
      focusable: false,
      page: { name: 'overlay' },
    })
    window.setClickThrough(true, true)
    deps.registerStealthWindow(window)
    deps.attachRendererLogging(window, name)
    // The window is returned before its page has loaded, so messages sent until then are held
    // back.
    queueSendsUntilReady(window.page)
    // A dead page that was taking the mouse would block the whole display until it is rebuilt.
    window.page.on('process-gone', () => {
      window.setClickThrough(true, true)
      window.hide()
    })
    // Without `recreate`, as for pick overlays, no way to rebuild is passed on.
    deps.hardenPageContents(window.page, { name, recreate: recreate && (() => recreate(window)) })
    loadOwnPage(platform, window).catch((error) => {
      // A window destroyed while loading can make the load fail too, which is not worth a warning.
      if (!window.isDestroyed()) console.warn(`[jarn-desktop] ${name} could not be loaded:`, error)
    })
    return window
  }

  const getOverlayWindow = () => unlessDestroyed(guide)

  function rebuildGuideOverlay(dead: AppWindow): void {
    // A late report about a window that has been replaced must not announce another rebuild.
    if (dead !== guide) return
    // Must come first: `ensureOverlayWindow` returns the existing window as long as it is not
    // destroyed.
    dead.destroy()
    if (ensureOverlayWindow()) rebuilt.emit()
  }

  /** Null while the application shuts down. */
  function ensureOverlayWindow(): AppWindow | null {
    if (isAppShuttingDown()) return null
    if (getOverlayWindow()) return guide
    guide = buildOverlayWindow(screen.primaryDisplay().bounds, 'overlay', rebuildGuideOverlay)
    log('guide overlay created on first use')
    return guide
  }

  function createExternalOverlayWindow({ id, bounds }: Display): AppWindow | null {
    if (isAppShuttingDown()) return null
    // It is not rebuilt after a crash: the next drawing on its display creates a new one.
    const window = buildOverlayWindow(bounds, `overlay-display-${id}`, (dead) => dead.destroy())
    applyOverlayBounds(window, bounds)
    externals.set(id, window)
    // The identity check keeps a late close from removing a newer window stored under the same id.
    window.on('closed', () => externals.get(id) === window && externals.delete(id))
    log(`external overlay (${id}) created for ${describe(bounds)}`)
    return window
  }

  function existingOverlayFor({ id, bounds }: Display): AppWindow | null {
    // Asking about the primary display creates the guide overlay if need be; other displays look
    // just among the external ones.
    const own = id === screen.primaryDisplay().id ? ensureOverlayWindow() : null
    // A hidden guide overlay may be taken from another display, since moving it disturbs nothing
    // on screen. A visible one elsewhere stays, and an external overlay serves the primary
    // display.
    return own && (isOnDisplay(own, bounds) || !own.isVisible())
      ? own
      : unlessDestroyed(externals.get(id) ?? null)
  }

  function ensureOverlayWindowForDisplay(display: Display): AppWindow | null {
    const window = existingOverlayFor(display)
    if (!window) return createExternalOverlayWindow(display)
    if (!coversDisplay(window, display.bounds)) applyOverlayBounds(window, display.bounds)
    return window
  }

  function refitGuideOverlay(displays: Display[]): void {
    const window = getOverlayWindow()
    if (!window) return
    // The overlay stays with the display whose centre it contains; if there is none, it goes to
    // the primary one.
    const { bounds } = displays.find((each) => isOnDisplay(window, each.bounds)) ?? screen.primaryDisplay()
    if (sameRectangle(window.bounds(), bounds)) return
    applyOverlayBounds(window, bounds)
    log(`overlay refit to ${describe(bounds)} (${displays.length} display(s))`)
  }

  function reconcileExternalOverlays(displays: Display[]): void {
    const primary = screen.primaryDisplay()
    const own = getOverlayWindow()
    // Iterates over a copy, because destroying a window can remove its entry through the `closed`
    // handler.
    for (const [id, window] of [...externals]) {
      const bounds = displays.find((display) => display.id === id)?.bounds
      // Goes when its display is gone, or when the guide overlay now sits on the primary display
      // that it stood in for.
      if (!bounds || (id === primary.id && own && isOnDisplay(own, bounds))) window.destroy()
      else if (!sameRectangle(window.bounds(), bounds)) {
        applyOverlayBounds(window, bounds)
        log(`external overlay (${id}) refit to ${describe(bounds)}`)
      }
    }
  }

  // Pick overlays are not tracked here, so the function returned by `start` leaves them to their
  // caller.
  const getAllOverlayWindows = () =>
    [guide, ...externals.values()].flatMap((each) => unlessDestroyed(each) ?? [])

  return {
    getOverlayWindow,
    getAllOverlayWindows,
    ensureOverlayWindow,
    ensureOverlayWindowForPoint: ({ x, y }: Point) =>
      ensureOverlayWindowForDisplay(screen.displayNearest({ x: Math.round(x), y: Math.round(y) })),
    /** The caller destroys it. */
    createPickOverlayWindow(bounds: Rectangle, name: string): AppWindow {
      const window = buildOverlayWindow(bounds, name)
      applyOverlayBounds(window, bounds)
      return window
    },
    waitForSurface,
    /** The guide overlay's page crashed, and the new one shows nothing yet. */
    onGuideOverlayRebuilt: rebuilt.add,

    /** Follows the displays. Returns the function that destroys all overlays. */
    start(): () => void {
      listenForReadyPages(platform.messages)
      const stopFollowing = screen.on('displays-changed', () => {
        const displays = screen.displays()
        // With an empty list, the external overlays would count as having lost their displays and
        // be destroyed.
        if (displays.length === 0) return
        refitGuideOverlay(displays)
        reconcileExternalOverlays(displays)
      })
      return () => {
        stopFollowing()
        for (const window of getAllOverlayWindows()) window.destroy()
      }
    },
  }
}
