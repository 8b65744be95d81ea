import type { Side } from './drivers/side.ts'
import type { Outlet } from './effects/outlets.ts'
import type { SheetPhysics } from './physics.ts'
import type { ResolvedSnapPoint, SnapValue } from './snap-points.ts'

/** An open sheet, for the page that shows it. */
export interface SheetHandle {
  element: HTMLElement
  /** The sheet that it was opened from. */
  parent(): SheetHandle | undefined
  /** Moves the sheet to one of its snap points. */
  snapTo(value: SnapValue): void
  /** Where the sheet can rest, the smallest first. */
  snapPoints(): readonly ResolvedSnapPoint[]
  /** Lets the sheet dip and spring back, to show that it can be dragged. */
  nudge(): void
}

/** How a popup behaves as a sheet. A change applies to an open sheet too. */
export interface SheetSettings {
  /** The edge of the window that the sheet comes from. It is "bottom" by default. */
  side?: Side | undefined
  /** Where the sheet can rest. By default it shows all of its content. */
  snapPoints?: readonly SnapValue[] | undefined
  /** Where it opens. By default it is the smallest snap point. */
  snapPoint?: SnapValue | undefined
  /** Up to this snap point the page stays bright and usable. */
  modalAbove?: SnapValue | undefined
  /**
   * What moves the sheet under a finger: the kit, or by "scroll-snap" the browser's own scrolling. A change of it mounts
   * the content anew.
   */
  driver?: 'auto' | 'pointer' | 'scroll-snap' | undefined
  /** False lets a push on scrollable content scroll it before the sheet is fully open. */
  expandOnScroll?: boolean | undefined
  /** Replaces single constants of the motion. */
  physics?: Partial<SheetPhysics> | undefined
  /** An element that dims the page, in place of the popup's own backdrop. */
  backdrop?: (() => HTMLElement | null | undefined) | undefined
  /** Elements of the page that follow the sheet. */
  outlets?: (() => readonly Outlet[]) | undefined
  /** Darkens the page's theme colour, and with it the bars of the system, like the page. */
  themeColor?: boolean | undefined
  /** Keeps a swipe from the window's edge from going back or forward in the history. */
  preventEdgeSwipe?: boolean | undefined
  /** Whether a mouse or pen drags the sheet by the element. By default it does beside controls and text. */
  canMouseDrag?: ((target: Element) => boolean) | undefined
  /** Called with the open sheet, and with undefined once it is gone. */
  onSheet?: ((sheet: SheetHandle | undefined) => void) | undefined
  /** The sheet starts towards another snap point. */
  onSnap?: ((value: SnapValue) => void) | undefined
  /** The sheet has come to rest at a snap point, or closed with null. */
  onRest?: ((value: SnapValue | null) => void) | undefined
  onDragChange?: ((dragging: boolean) => void) | undefined
  /** The snap points have moved, such as with the size of the window. */
  onLayout?: ((snapPoints: readonly ResolvedSnapPoint[]) => void) | undefined
}
