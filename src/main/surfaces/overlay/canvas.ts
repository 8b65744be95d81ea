import type { Point, Rectangle, Screen } from '../../../platform/screen.ts'
import { centreOf, type Frame, frameOf, relativeTo } from '../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../shared/desktop/guide-element.ts'
import { type ArgumentsOf, IPC_DOMAIN, type OverlayEvents } from '../../../shared/ipc/ipc.ts'
import type { OverlayRing } from '../../../shared/ipc/overlay.ts'
import { companionSpot } from '../../../shared/overlay/companion.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import { createOutlineFrame } from './outline/frame.ts'
import type { OverlayWindows } from './windows.ts'

/** One kind of thing that is drawn in the guide overlay. */
export interface OverlayLayer {
  /** While this is true, the overlay stays visible. */
  isInUse(): boolean
  /** While this is true, the overlay stays on its display and the character beside the outline. */
  showsOutline?(): boolean
  /** While this is true, the character leaves room for a card beside the outline. */
  showsCard?(): boolean
  /** Sends the drawing again, after the overlay has moved or was rebuilt. */
  repaint?(): void
}

interface OutlineSurroundings {
  /** The window's elements, which the character covers as little as it can. */
  elements: readonly GuideElement[]
  /** The outline itself has a card beside the character. */
  hasCard: boolean
}

interface CanvasDeps {
  screen: Pick<Screen, 'displayNearest'>
  overlays: OverlayWindows
  cancelWorkspacePicker(): void
  workspacePickerActive(): boolean
  onWorkspacePickerEnd(listener: () => void): unknown
  /** Null returns the character to the pointer. */
  setCompanion(centre: Point | null): void
}

export type OverlayCanvas = ReturnType<typeof createOverlayCanvas>

/** The guide overlay as its layers share it: which display it covers, and when it may hide. */
export function createOverlayCanvas(deps: CanvasDeps) {
  const { screen, overlays, cancelWorkspacePicker, workspacePickerActive, setCompanion } = deps
  const layers: OverlayLayer[] = []
  /** Moves the character beside the newest outline. */
  let placeCompanion = () => {}
  const showsOutline = () => layers.some((layer) => layer.showsOutline?.())
  const prepareOutlineFrame = createOutlineFrame(repaint)
  overlays.onGuideOverlayRebuilt(repaint)
  // Both were skipped while the picker was open. They are deferred because a paint in progress may have ended it.
  deps.onWorkspacePickerEnd(() =>
    queueMicrotask(() => {
      repaint()
      hideIfUnused()
    }),
  )

  function repaint(): void {
    // Painting would cancel the picker, which has just shown or moved the overlay.
    if (!workspacePickerActive()) for (const layer of layers) layer.repaint?.()
  }

  /** The only place that decides whether the overlays may hide. */
  function hideIfUnused(): void {
    if (workspacePickerActive() || layers.some((layer) => layer.isInUse())) return
    for (const window of overlays.getAllOverlayWindows()) window.hide()
  }

  /** Shows the overlay on a display, or where it is. Returns its bounds, or null while the application ends. */
  function show(display?: Rectangle): Rectangle | null {
    const window = overlays.ensureOverlayWindow()
    if (!window) return null
    cancelWorkspacePicker()
    return prepareOutlineFrame(window, display)
  }

  return {
    addLayer: (layer: OverlayLayer): void => void layers.push(layer),
    show,
    hideIfUnused,
    /** Like `show`, but does not take the overlay away from an outline on another display. */
    showBesideOutlines: (display: Rectangle) => show(showsOutline() ? undefined : display),
    bounds: (): Rectangle | null => overlays.getOverlayWindow()?.bounds() ?? null,
    isVisible: () => overlays.getOverlayWindow()?.isVisible() ?? false,

    /** Sends an event to the overlay's page, if there is one. */
    send<Ev extends keyof OverlayEvents>(ev: Ev, ...args: ArgumentsOf<OverlayEvents[Ev]>): void {
      emitDomainEvent(overlays.getOverlayWindow(), IPC_DOMAIN.overlay, ev, ...args)
    },

    /** Shows the overlay on the rectangle's display and the character beside it. Returns what the page draws. */
    presentOutline(
      rect: Frame,
      explanation: string,
      { elements, hasCard }: OutlineSurroundings,
    ): OverlayRing | null {
      const { bounds } = screen.displayNearest(centreOf(rect))
      const origin = show(bounds)
      if (!origin) return null
      const display = frameOf(bounds)
      const content = elements.map(({ bbox }) => bbox)
      placeCompanion = () => {
        const needsRoom = hasCard || layers.some((layer) => layer.showsCard?.())
        setCompanion(companionSpot(rect, display, content, needsRoom))
      }
      placeCompanion()
      return { explanation, displayBounds: relativeTo(display, origin), ...relativeTo(rect, origin) }
    },

    /** Call it when a layer's `showsCard` has changed. */
    onCardChange(): void {
      if (showsOutline()) placeCompanion()
    },

    /** Returns the character to the outline that is showing, or else to the pointer. */
    releaseCompanion(): void {
      if (showsOutline()) repaint()
      else setCompanion(null)
    },
  }
}
