import { on, type Release, releaseAll } from '../kernel/events.ts'
import { setStyle } from '../kernel/inline-style.ts'
import { given } from '../kernel/primitive.ts'
import { keyboardInset } from '../placement/track-keyboard.ts'
import type { DriverOptions } from './drivers/driver.ts'
import { createPointerDriver } from './drivers/pointer-driver.ts'
import { createScrollSnapDriver } from './drivers/scroll-snap-driver.ts'
import { isVertical } from './drivers/side.ts'
import { preventEdgeSwipe } from './edge-swipe.ts'
import { createSheetEffects } from './effects/sheet-effects.ts'
import { dimThemeColor } from './effects/theme-color.ts'
import { focusWithoutScrolling } from './fields.ts'
import type { GestureConfig, SnapPoint } from './gesture/gesture.ts'
import { growByWheel, growForFocus } from './grow.ts'
import { followKeyboard, revealFocused } from './keyboard.ts'
import { sheetPhysics } from './physics.ts'
import type { SheetHandle, SheetSettings } from './sheet-settings.ts'
import { largestShown, type ResolvedSnapPoint, resolveSnapPoints, type SnapValue } from './snap-points.ts'

/** A closed sheet stands this far beyond the edge, so that its shadow is hidden too. */
const SHADOW = 32
const DEFAULT_FONT_SIZE = 16
/** A layout that differs by less is the same. */
const TOLERANCE = 0.5

/** What a mouse presses or selects text in, in place of dragging the sheet. */
const CONTROLS = 'a, button, input, label, select, summary, textarea, [contenteditable], [role], [tabindex]'

interface SheetOptions {
  settings(): SheetSettings
  /** The element that dims the page. Without one the sheet's own backdrop does. */
  backdrop(): HTMLElement | undefined
  dismissible(): boolean
  /** The sheet that this one was opened from. */
  parent(): SheetHandle | undefined
  /** A swipe is closing the sheet. `returnToRest` brings it back. */
  onDismiss(event: Event | undefined): void
  onDismissAttempt(event: Event | undefined): void
  /** Called when the sheet heads for a place beside which the page is usable, or for another. */
  onPageUsable(usable: boolean): void
}

export interface AttachedSheet extends SheetHandle {
  open(animate: boolean): void
  /** Lets the sheet slide out. */
  close(): void
  /** Moves the sheet to its last snap point. */
  returnToRest(): void
  /** Applies settings that have changed. */
  update(): void
  isPageUsable(): boolean
  destroy(): void
}

const hasText = (el: Element) =>
  [...el.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim())

/** Whether a press beside controls and text moves the sheet. */
const isDragSurface = (sheet: HTMLElement, target: Element) =>
  target.closest(CONTROLS)?.contains(sheet) !== false && !hasText(target)

/** Puts the host above the page in place of the sheet, which lies in it. */
function showHost(host: HTMLElement, sheet: HTMLElement): Release {
  sheet.hidePopover()
  sheet.popover = null
  host.popover = 'manual'
  host.showPopover()
  return () => {
    host.popover = null
    sheet.popover = 'manual'
  }
}

const sheetsBelow = (sheet: SheetHandle | undefined): HTMLElement[] =>
  sheet ? [sheet.element, ...sheetsBelow(sheet.parent())] : []

/**
 * Turns a shown popover element into a sheet at an edge of the window. A bottom sheet in a `data-sheet-host` is moved by the
 * host's scrolling.
 */
export function attachSheet(el: HTMLElement, options: SheetOptions): AttachedSheet {
  const { settings, parent, backdrop } = options
  const doc = el.ownerDocument
  const win = doc.defaultView!
  const sideNow = () => settings().side ?? 'bottom'
  const around = el.parentElement
  const host = sideNow() === 'bottom' && around?.matches('[data-sheet-host]') ? around : undefined
  const hideHost = host && showHost(host, el)
  const top = host ?? el
  el.dataset.driver = host ? 'scroll-snap' : 'pointer'

  let side = sideNow()
  let size = 0
  let points: ResolvedSnapPoint[] = []
  /** The snap point that the sheet was last sent to. */
  let restId: string | undefined
  let pageUsable = false
  let hasRested = false
  let isClosing = false
  /** A field was focused while the sheet moved. */
  let revealsAtRest = false
  const config: GestureConfig = {
    physics: sheetPhysics.ios,
    dismissible: true,
    expandOnScroll: true,
    dimension: 0,
    snapPoints: points,
  }

  function readConfig(): GestureConfig {
    const { physics = {}, expandOnScroll = true } = settings()
    config.physics = { ...sheetPhysics.ios, ...given(physics) }
    config.dismissible = options.dismissible()
    config.expandOnScroll = expandOnScroll
    return config
  }

  /** The place of the snap point that a value leads to, or -1. */
  const indexOf = (value: SnapValue | string | undefined) =>
    points.findIndex(({ ids }) => ids.includes(String(value)))
  const pointOf = (id: string | null) => points.find((point) => point.id === id)
  const restPoint = () => points[indexOf(restId)] ?? points[indexOf(settings().snapPoint)] ?? points[0]!
  const isInteractive = (id: string) => points.indexOf(pointOf(id)!) <= indexOf(settings().modalAbove)

  function reportPageUsable() {
    const usable = isInteractive(restPoint().id)
    if (usable === pageUsable) return
    pageUsable = usable
    // Also an invisible backdrop would take the presses.
    if (ownBackdrop) ownBackdrop.style.pointerEvents = usable ? 'none' : ''
    options.onPageUsable(usable)
  }

  // A popup that was opened from the sheet lies inside its element.
  const owns = (target: Element) => target.closest('[popover], [data-sheet]') === el
  const ownBackdrop = backdrop()
  const themeColor = dimThemeColor(doc)
  const effects = createSheetEffects({
    sheet: el,
    backdrop,
    dimmed: ownBackdrop ? undefined : top,
    ancestors: () => sheetsBelow(parent()),
    outlets: () => settings().outlets?.() ?? [],
    themeColor: (dim) => themeColor.write(settings().themeColor ? dim * readConfig().physics.dim : 0),
  })
  const driverOptions: DriverOptions = {
    config: readConfig,
    side: () => side,
    size: () => size,
    closedExtent: () => -SHADOW,
    owns,
    canMouseDrag: (target) => settings().canMouseDrag?.(target) ?? isDragSurface(el, target),
    isInteractive,
    onFrame: effects.apply,
    onMotion: effects.play,
    onMotionStart: effects.sync,
    onSnap(id) {
      restId = id
      reportPageUsable()
      settings().onSnap?.(pointOf(id)!.value)
    },
    onRest(id) {
      const point = pointOf(id)
      effects.apply(point?.extent ?? 0, { rest: true })
      hasRested = true
      settings().onRest?.(point?.value ?? null)
      if (revealsAtRest && point) revealFocused(el)
      revealsAtRest = false
    },
    onDismiss: options.onDismiss,
    onDismissAttempt: options.onDismissAttempt,
    onDragChange: (dragging) => settings().onDragChange?.(dragging),
  }
  const driver = host
    ? createScrollSnapDriver(el, host, driverOptions)
    : createPointerDriver(el, driverOptions)

  /** Returns whether the layout has changed. */
  function measure(): boolean {
    const before = { size, points, side, dimension: config.dimension }
    const { snapPoints = ['content'], modalAbove } = settings()
    side = host ? 'bottom' : sideNow()
    el.dataset.sheet = side
    const vertical = isVertical(side)
    config.dimension = vertical ? win.innerHeight - keyboardInset(top) : win.innerWidth
    const rootFontSize =
      Number.parseFloat(getComputedStyle(doc.documentElement).fontSize) || DEFAULT_FONT_SIZE
    const lengths = { container: config.dimension, rootFontSize }
    // What no snap point would show could not be scrolled into view either.
    const limit = largestShown(snapPoints, lengths)
    el.style.setProperty('--sheet-limit', limit === undefined ? '100vmax' : `${limit}px`)
    size = vertical ? el.offsetHeight : el.offsetWidth
    points = resolveSnapPoints(snapPoints, { ...lengths, content: size })
    config.snapPoints = points
    effects.configure({
      snapExtents: points.map(({ extent }) => extent),
      undimmedIndex: indexOf(modalAbove),
    })
    const hasChanged =
      size !== before.size ||
      side !== before.side ||
      config.dimension !== before.dimension ||
      points.length !== before.points.length ||
      points.some(({ id, extent }, i) => {
        const old = before.points[i]!
        return id !== old.id || Math.abs(extent - old.extent) >= TOLERANCE
      })
    if (hasChanged) settings().onLayout?.(points)
    return hasChanged
  }

  function relayout(immediate = false) {
    if (measure()) driver.relayout(immediate, restPoint().id)
    reportPageUsable()
  }

  const growing = {
    owns,
    side: () => side,
    points: () => points,
    restPoint,
    hasRested: () => hasRested,
    isMoving: driver.isMoving,
    expandOnScroll: () => readConfig().expandOnScroll,
    grow({ id }: SnapPoint, forField: boolean) {
      revealsAtRest = forField
      driver.snapTo(id, 'imperative')
    },
  }

  const dimColor = ownBackdrop ? 'transparent' : getComputedStyle(el).getPropertyValue('--sheet-backdrop')
  const resizes = new ResizeObserver(() => relayout())
  const release = releaseAll([
    () => resizes.disconnect(),
    dimColor ? setStyle(top, '--sheet-backdrop', dimColor) : undefined,
    ownBackdrop && setStyle(ownBackdrop, 'will-change', 'opacity'),
    // It follows the sheet in place of fading by itself.
    ownBackdrop && setStyle(ownBackdrop, 'transition', 'none'),
    () => void ownBackdrop?.style.removeProperty('pointer-events'),
    on(win, 'resize', () => relayout()),
    growForFocus(el, growing),
    // The browser's own scrolling follows the wheel itself.
    host ? undefined : growByWheel(el, growing),
    focusWithoutScrolling(el, driver.isMoving),
    followKeyboard(el, top, () => {
      relayout(true)
      if (driver.isMoving()) revealsAtRest = true
      else revealFocused(el)
    }),
    preventEdgeSwipe(
      doc,
      (target) =>
        settings().preventEdgeSwipe === true &&
        (!pageUsable || top.contains(target) || ownBackdrop?.contains(target) === true),
    ),
    driver.destroy,
    effects.destroy,
    themeColor.restore,
    hideHost,
    () => {
      delete el.dataset.sheet
      delete el.dataset.driver
      el.style.removeProperty('--sheet-limit')
    },
  ])
  return {
    element: el,
    parent,
    snapPoints: () => points,
    snapTo(value) {
      const point = points[indexOf(value)]
      if (point) driver.snapTo(point.id, 'imperative')
    },
    nudge: driver.nudge,
    open(animate) {
      measure()
      reportPageUsable()
      driver.open(restPoint().id, animate)
      resizes.observe(el)
    },
    close() {
      isClosing = true
      driver.close()
    },
    returnToRest: () => driver.snapTo(restPoint().id, 'imperative'),
    update() {
      if (isClosing) return
      relayout()
      if (!driver.isMoving()) effects.apply(restPoint().extent, { rest: true })
    },
    isPageUsable: () => pageUsable,
    destroy: release,
  }
}
