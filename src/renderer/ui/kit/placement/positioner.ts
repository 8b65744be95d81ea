import { type Release, releaseAll } from '../kernel/events.ts'
import { registerUninherited } from '../kernel/inline-style.ts'
import {
  available,
  type Box,
  computeArrow,
  computePlacement,
  isVertical,
  OPPOSITE,
  type PlacementOptions,
  type Side,
  transformOrigin,
} from './compute-placement.ts'
import { shadowRootsAround, watchMoves, watchShadowRoots } from './movements.ts'
import { anchorable, anchorStyles, nameAnchor, unnameAnchor } from './native-anchor.ts'

/** After this many frames without a change the popup is taken to stand still. */
const STILL_FRAMES = 3
/** Catches movements that no event tells about. */
const SLOW_CHECK_MS = 500

const DEFAULTS = {
  side: 'bottom',
  align: 'start',
  sideOffset: 4,
  alignOffset: 0,
  collisionPadding: 8,
  // Keeps the arrow off round corners.
  arrowPadding: 10,
} as const

const ROOM = ['--anchor-width', '--anchor-height', '--available-width', '--available-height']

/** What a popup is placed against: an element, anything else that has a box, or a point such as that of the pointer. */
export type Anchor = Pick<Element, 'getBoundingClientRect'> | (Pick<Box, 'x' | 'y'> & Partial<Box>)

/** The box of what an element renders. Nothing for what the page doesn't show. */
function renderedRect(el: Element | Range): Box | undefined {
  if (el.getClientRects().length > 0) return el.getBoundingClientRect()
  if (el instanceof Range) return undefined
  // With `display: contents` only the content has boxes.
  const content = new Range()
  content.selectNodeContents(el)
  return renderedRect(content)
}

function anchorRect(anchor: Anchor): Box | undefined {
  if (anchor instanceof Element || anchor instanceof Range) return renderedRect(anchor)
  return 'getBoundingClientRect' in anchor
    ? anchor.getBoundingClientRect()
    : { width: 0, height: 0, ...anchor }
}

function visibleArea({ visualViewport, innerWidth, innerHeight }: Window): Box {
  if (!visualViewport) return { x: 0, y: 0, width: innerWidth, height: innerHeight }
  const { offsetLeft, offsetTop, width, height } = visualViewport
  return { x: offsetLeft, y: offsetTop, width, height }
}

/** The side on which the browser has placed a popup. */
function sideOf(popup: Box, anchor: Box, preferred: Side): Side {
  const [axis, length] = isVertical(preferred) ? (['y', 'height'] as const) : (['x', 'width'] as const)
  const isBefore = popup[axis] + popup[length] / 2 < anchor[axis] + anchor[length] / 2
  if (axis === 'y') return isBefore ? 'top' : 'bottom'
  return isBefore ? 'left' : 'right'
}

/** Writes styles and attributes, and skips those that already have the value. */
function createWriter(el: HTMLElement) {
  const written = new Map<string, string | undefined>()
  let changes = 0
  const write = (key: string, value: string | undefined, apply: () => void) => {
    if (written.has(key) && written.get(key) === value) return
    written.set(key, value)
    changes += 1
    apply()
  }
  return {
    changes: () => changes,
    style: (name: string, value: string) => write(name, value, () => el.style.setProperty(name, value)),
    attribute: (name: string, value: string | undefined) =>
      write(`[${name}]`, value, () =>
        value === undefined ? el.removeAttribute(name) : el.setAttribute(name, value),
      ),
    reset: () => written.clear(),
  }
}

export interface Positioner extends Release {
  /** Looks again after the options may have changed. */
  follow(): void
}

type PositionOptions = {
  [Name in Exclude<keyof PlacementOptions, 'rtl'>]?: PlacementOptions[Name] | undefined
} & {
  arrow?: HTMLElement | undefined
}

/** Keeps an open popup beside its anchor, and writes only what changes. The browser does it where it can. */
export function position(
  getAnchor: () => Anchor | undefined,
  el: HTMLElement,
  getOptions: () => PositionOptions,
): Positioner {
  const doc = el.ownerDocument
  const win = doc.defaultView!
  const popupWriter = createWriter(el)
  let arrowWriter: (ReturnType<typeof createWriter> & { el: HTMLElement }) | undefined
  let frame = 0
  let unchanged = 0
  /** The anchor by which the browser places the popup. */
  let native: Parameters<typeof nameAnchor>[0] | undefined
  let nativeProperties: string[] = []
  let watched: { roots: ShadowRoot[]; release: Release } = { roots: [], release() {} }

  function leaveNative() {
    if (!native) return
    unnameAnchor(native)
    native = undefined
    popupWriter.reset()
    for (const name of nativeProperties) el.style.removeProperty(name)
  }

  function placeBy(
    anchor: NonNullable<typeof native>,
    anchorBox: Box,
    options: PlacementOptions,
    visible: Box,
  ) {
    if (native !== anchor) leaveNative()
    native = anchor
    const size = { width: el.offsetWidth, height: el.offsetHeight }
    const styles = anchorStyles(nameAnchor(anchor), options, size)
    nativeProperties = Object.keys(styles)
    for (const [name, value] of Object.entries(styles)) popupWriter.style(name, value)
    const { x, y } = el.getBoundingClientRect()
    // The browser may have placed it where it has another size.
    const popup = { x, y, width: el.offsetWidth, height: el.offsetHeight }
    const side = sideOf(popup, anchorBox, options.side)
    const room = available(side, anchorBox, visible, options)
    const length = isVertical(side) ? 'height' : 'width'
    const other = available(OPPOSITE[side], anchorBox, visible, options)
    // The browser moves it to the roomier side only once it fits there.
    return { popup, side, room: popup[length] > room[length] && other[length] > room[length] ? other : room }
  }

  function placeAt(anchorBox: Box, options: PlacementOptions, visible: Box) {
    leaveNative()
    // Unlike the bounding box, these leave out the popup's own animation.
    const size = { width: el.offsetWidth, height: el.offsetHeight }
    const { x, y, side, available: room } = computePlacement(anchorBox, size, visible, options)
    const popup = { x: Math.round(x), y: Math.round(y), ...size }
    popupWriter.style('inset', 'auto')
    popupWriter.style('margin', '0')
    popupWriter.style('left', `${popup.x}px`)
    popupWriter.style('top', `${popup.y}px`)
    return { popup, side, room }
  }

  function pointArrow(arrow: HTMLElement, anchorBox: Box, popup: Box, side: Side, padding: number) {
    if (arrowWriter?.el !== arrow) arrowWriter = { ...createWriter(arrow), el: arrow }
    const size = { width: arrow.offsetWidth, height: arrow.offsetHeight }
    const { offset, clamped } = computeArrow(anchorBox, popup, size, side, padding)
    arrowWriter.style('left', isVertical(side) ? `${offset}px` : '')
    arrowWriter.style('top', isVertical(side) ? '' : `${offset}px`)
    arrowWriter.attribute('data-clamped', clamped ? '' : undefined)
  }

  function watchRootsOf(anchor: Anchor) {
    const roots = [el, anchor].flatMap((each) => (each instanceof Node ? shadowRootsAround(each) : []))
    if (roots.length === watched.roots.length && roots.every((root, i) => root === watched.roots[i])) return
    const { release } = watched
    watched = { roots, release: watchShadowRoots(doc, roots) }
    release()
  }

  /** Returns whether anything has moved. */
  function check(): boolean {
    const anchor = getAnchor()
    const anchorBox = anchor && anchorRect(anchor)
    if (!anchorBox) return false
    watchRootsOf(anchor)
    const before = popupWriter.changes() + (arrowWriter?.changes() ?? 0)
    const { arrow, ...given } = getOptions()
    const options: PlacementOptions = { ...DEFAULTS, rtl: getComputedStyle(el).direction === 'rtl' }
    for (const [name, value] of Object.entries(given))
      if (value !== undefined) Object.assign(options, { [name]: value })
    const visible = visibleArea(win)

    const { popup, side, room } =
      !options.over && anchorable(anchor, el, visible)
        ? placeBy(anchor, anchorBox, options, visible)
        : placeAt(anchorBox, options, visible)
    const [originX, originY] = transformOrigin(anchorBox, popup, side, options)
    popupWriter.style('transform-origin', `${Math.round(originX)}px ${Math.round(originY)}px`)
    popupWriter.style('--anchor-width', `${anchorBox.width}px`)
    popupWriter.style('--anchor-height', `${anchorBox.height}px`)
    popupWriter.style('--available-width', `${Math.floor(room.width)}px`)
    popupWriter.style('--available-height', `${Math.floor(room.height)}px`)
    popupWriter.attribute('data-side', side)
    if (arrow) pointArrow(arrow, anchorBox, popup, side, options.arrowPadding)
    return popupWriter.changes() + (arrowWriter?.changes() ?? 0) !== before
  }

  function follow() {
    frame = 0
    unchanged = check() ? 0 : unchanged + 1
    if (unchanged < STILL_FRAMES) frame = requestAnimationFrame(follow)
  }

  function wake() {
    unchanged = 0
    frame ||= requestAnimationFrame(follow)
  }

  registerUninherited(ROOM)
  el.style.setProperty('position', 'fixed')
  const observer = new ResizeObserver(wake)
  observer.observe(el)
  const timer = setInterval(() => {
    if (!frame && check()) wake()
  }, SLOW_CHECK_MS)
  check()
  wake()
  const stop = releaseAll([
    watchMoves(doc, wake),
    () => watched.release(),
    () => observer.disconnect(),
    () => clearInterval(timer),
    () => cancelAnimationFrame(frame),
    leaveNative,
  ])
  return Object.assign(stop, { follow: wake })
}
