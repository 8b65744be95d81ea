import './sheet.css'
import { on, type Release, releaseAll } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'
import type { DriverOptions } from './drivers/driver.ts'
import { createPointerDriver } from './drivers/pointer-driver.ts'
import { createScrollSnapDriver } from './drivers/scroll-snap-driver.ts'
import { createSheetEffects } from './effects/sheet-effects.ts'
import type { GestureConfig } from './gesture/gesture.ts'
import { followKeyboard } from './keyboard.ts'
import { sheetPhysics } from './physics.ts'
import { largestShown, type ResolvedSnapPoint, resolveSnapPoints, type SnapValue } from './snap-points.ts'

/** A closed sheet stands this far below the edge, so that its shadow is hidden too. */
const SHADOW = 32
const DEFAULT_FONT_SIZE = 16
/** A layout that differs by less is the same. */
const TOLERANCE = 0.5

/** What a mouse presses or selects text in, in place of dragging the sheet. */
const CONTROLS = 'a, button, input, label, select, summary, textarea, [contenteditable], [role], [tabindex]'

interface SheetOptions {
  snapPoints: readonly SnapValue[]
  /** Lets the sheet rise. Without it the sheet is there at once. */
  animate: boolean
  dismissible(): boolean
  /** Asks the owner to close the sheet. It comes back when `isOpen` stays true. */
  onDismiss(event: Event | undefined): void
  onDismissAttempt(event: Event | undefined): void
  isOpen(): boolean
}

export interface Sheet {
  /** Lets the sheet slide out. */
  close(): void
  destroy(): void
}

/** The shown sheets from the lowest to the topmost. */
const shownSheets = perDocument((): HTMLElement[] => [])

const hasText = (el: Element) =>
  [...el.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim())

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

/**
 * Turns a popover element that is shown into a sheet at the bottom of the window. A sheet in a `data-sheet-host` is moved by
 * the host's scrolling.
 */
export function showSheet(el: HTMLElement, options: SheetOptions): Sheet {
  const doc = el.ownerDocument
  const win = doc.defaultView!
  const stack = shownSheets(doc)
  const below = stack.toReversed()
  stack.push(el)
  el.dataset.sheet = ''
  const parent = el.parentElement
  const host = parent?.matches('[data-sheet-host]') ? parent : undefined
  const hideHost = host && showHost(host, el)
  const top = host ?? el

  let size = 0
  let points: ResolvedSnapPoint[] = []
  /** The snap point that the sheet was last sent to. */
  let restId: string | undefined
  let returning = 0
  const config: GestureConfig = {
    physics: sheetPhysics.ios,
    dismissible: true,
    expandOnScroll: true,
    dimension: 0,
    snapPoints: points,
  }
  const restPoint = () => points.find(({ ids }) => restId !== undefined && ids.includes(restId)) ?? points[0]!

  const effects = createSheetEffects({ sheet: el, host: top, ancestors: () => below })
  const driverOptions: DriverOptions = {
    config: () => Object.assign(config, { dismissible: options.dismissible() }),
    side: () => 'bottom',
    size: () => size,
    closedExtent: () => -SHADOW,
    // A popup that was opened from the sheet lies inside its element.
    owns: (target) => target.closest('[popover], [data-sheet]') === el,
    canMouseDrag: (target) => target.closest(CONTROLS)?.contains(el) !== false && !hasText(target),
    onFrame: effects.apply,
    onMotion: effects.play,
    onMotionStart: effects.sync,
    onSnap(id) {
      restId = id
    },
    onRest: (id) => effects.apply(points.find((point) => point.id === id)?.extent ?? 0),
    onDismiss(event) {
      options.onDismiss(event)
      // The page may need until the next frame to close the popup.
      returning = win.requestAnimationFrame(() => {
        if (options.isOpen()) driver.snapTo(restPoint().id, 'imperative')
      })
    },
    onDismissAttempt: options.onDismissAttempt,
    onDragChange() {},
  }
  const driver = host
    ? createScrollSnapDriver(el, host, driverOptions)
    : createPointerDriver(el, driverOptions)

  /** Returns whether the layout has changed. */
  function measure(): boolean {
    const before = { size, points, dimension: config.dimension }
    // The keyboard takes its part from below.
    config.dimension = win.innerHeight - Number.parseFloat(getComputedStyle(top).bottom)
    const rootFontSize =
      Number.parseFloat(getComputedStyle(doc.documentElement).fontSize) || DEFAULT_FONT_SIZE
    const lengths = { container: config.dimension, rootFontSize }
    // What no snap point would show could not be scrolled into view either.
    const limit = largestShown(options.snapPoints, lengths)
    el.style.setProperty('--sheet-limit', limit === undefined ? '100dvh' : `${limit}px`)
    size = el.offsetHeight
    points = resolveSnapPoints(options.snapPoints, { ...lengths, content: size })
    config.snapPoints = points
    effects.configure({ snapExtents: points.map(({ extent }) => extent), undimmedIndex: -1 })
    return (
      size !== before.size ||
      config.dimension !== before.dimension ||
      points.length !== before.points.length ||
      points.some(({ id, extent }, i) => {
        const old = before.points[i]!
        return id !== old.id || Math.abs(extent - old.extent) >= TOLERANCE
      })
    )
  }

  function relayout(immediate = false) {
    if (measure()) driver.relayout(immediate, restPoint().id)
  }

  measure()
  driver.open(restPoint().id, options.animate)

  const resizes = new ResizeObserver(() => relayout())
  resizes.observe(el)
  const release: Release = releaseAll([
    () => resizes.disconnect(),
    () => win.cancelAnimationFrame(returning),
    on(win, 'resize', () => relayout()),
    on(el, 'focusin', ({ target }) => {
      const isField = (target as Element).matches('input, textarea')
      if (isField && points.length > 1) driver.snapTo(points.at(-1)!.id, 'imperative')
    }),
    followKeyboard(el, top, () => relayout(true)),
    driver.destroy,
    effects.destroy,
    hideHost,
    () => {
      stack.splice(stack.indexOf(el), 1)
      delete el.dataset.sheet
      el.style.removeProperty('--sheet-limit')
    },
  ])
  return { close: driver.close, destroy: release }
}
