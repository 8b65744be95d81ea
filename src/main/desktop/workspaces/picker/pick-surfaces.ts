import type { Page } from '../../../../platform/pages.ts'
import type { Rectangle, Screen } from '../../../../platform/screen.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { frameOf } from '../../../../shared/desktop/frame.ts'
import type { DesktopWindow, DisplayIdentity, Frame } from '../../../../shared/ipc/windows.ts'
import type { PickTarget } from '../../../../shared/ipc/workspaces.ts'
import { osDisplayIdentity, placeableDisplays } from '../../windows/display-identity.ts'
import { pickerTargets, toOverlayRect, windowsByDisplay } from './pick-targets.ts'

/** The minimum width for the picker's text and buttons. */
const MIN_BAR_PX = 320
/** Far longer than a page takes to load, because a busy computer may need several seconds. */
export const EXTRA_OVERLAY_LOAD_MS = 15_000

/** An overlay on which windows are offered. */
export interface PickSurface {
  window: AppWindow
  display: Pick<DisplayIdentity, 'id' | 'label' | 'scaleFactor'>
  /** Created for this picker run only. */
  transient: boolean
  targets: PickTarget[]
  bar: Frame
}

export interface PickSurfacesDeps {
  screen: Pick<Screen, 'displays' | 'primaryDisplay' | 'displayNearest' | 'pointer'>
  currentDisplayIdentities(): Promise<DisplayIdentity[]>
  /** Makes an overlay over a display; it lets clicks through and is not shown yet. */
  createPickOverlayWindow(bounds: Rectangle, name: string): AppWindow
  destroyExtraOverlay(window: AppWindow): void
  isJunkApp(name: string, bundle: string): boolean
  /** Resolves true once the overlay's page is ready, false when it won't be. */
  waitForSurface(page: Page, limitMs: number): Promise<boolean>
}

const rectangleOf = ({ x, y, w, h }: Frame): Rectangle => ({ x, y, width: w, height: h })
const whole = ({ width, height }: Rectangle): Frame => ({ x: 0, y: 0, w: width, h: height })

export function createPickSurfaces(deps: PickSurfacesDeps) {
  const {
    screen,
    currentDisplayIdentities,
    createPickOverlayWindow,
    destroyExtraOverlay,
    isJunkApp,
    waitForSurface,
  } = deps

  async function pickDisplays(): Promise<DisplayIdentity[]> {
    if (screen.displays().length < 2) return [osDisplayIdentity(screen.primaryDisplay(), true)]
    return placeableDisplays(await currentDisplayIdentities())
  }

  /** Returns the area for the guide overlay's bar: the user's current display, if the overlay covers it. */
  function focusDisplayRect(overlay: Rectangle): Frame {
    const { workArea } = screen.displayNearest(screen.pointer())
    return toOverlayRect(frameOf(workArea), overlay, MIN_BAR_PX) ?? whole(overlay)
  }

  async function createSurface(
    display: DisplayIdentity,
    windows: DesktopWindow[],
    name: string,
    note: (window: AppWindow) => void,
  ): Promise<PickSurface | null> {
    const label = display.label || 'unnamed'
    let window: AppWindow | undefined
    try {
      window = createPickOverlayWindow(rectangleOf(display.bounds), name)
      note(window)
      if (await waitForSurface(window.page, EXTRA_OVERLAY_LOAD_MS)) {
        window.showInactive()
        const bounds = window.bounds()
        const targets = pickerTargets(windows, bounds, isJunkApp)
        if (targets.length > 0) return { window, display, transient: true, targets, bar: whole(bounds) }
      } else if (!window.isDestroyed()) {
        console.log(
          `[jarn-workspaces] picker: overlay for ${label} did not come up in ${EXTRA_OVERLAY_LOAD_MS}ms, ${windows.length} window(s) there not offered`,
        )
      }
    } catch (error) {
      console.warn(`[jarn-workspaces] picker: no overlay for ${label} —`, error)
    }
    if (window && !window.isDestroyed()) destroyExtraOverlay(window)
    return null
  }

  /** Returns the overlays that have windows to choose. `note` is called for each window created for them. */
  return async function buildSurfaces(
    overlay: AppWindow,
    windows: readonly DesktopWindow[],
    note: (window: AppWindow) => void,
  ): Promise<PickSurface[]> {
    const displays = await pickDisplays()
    const primary = displays.find((display) => display.primary) ?? displays[0]
    if (!primary) return []
    const byDisplay = windowsByDisplay(windows, displays)
    const others = displays.filter(({ id }) => id !== primary.id && byDisplay.has(id))
    const extra = others.map((display, at) =>
      createSurface(display, byDisplay.get(display.id)!, `overlay-pick-${at + 2}`, note),
    )

    // It may have been left on another display.
    overlay.setBounds(rectangleOf(primary.bounds))
    const bounds = overlay.bounds()
    const own = displays.length > 1 ? (byDisplay.get(primary.id) ?? []) : windows
    const targets = pickerTargets(own, bounds, isJunkApp)
    const guide = {
      window: overlay,
      display: primary,
      transient: false,
      targets,
      bar: focusDisplayRect(bounds),
    }
    const surfaces = [guide, ...(await Promise.all(extra))]
    return surfaces.filter((surface) => surface !== null).filter(({ targets }) => targets.length > 0)
  }
}
