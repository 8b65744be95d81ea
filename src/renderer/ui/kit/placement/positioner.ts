import { on, type Release, releaseAll } from '../kernel/events.ts'
import { perDocument } from '../kernel/per-document.ts'
import {
  arrowOffset,
  type Box,
  computePlacement,
  isVertical,
  type PlacementOptions,
  transformOrigin,
} from './compute-placement.ts'

/** After this many frames without a change the popup is taken to stand still. */
const STILL_FRAMES = 3
/** Catches movements that no event tells about. */
const SLOW_CHECK_MS = 500
/** Keeps the arrow off the popup's round corners. */
const ARROW_PADDING = 10

/** What a popup is placed against: an element, a range of text, or a point such as that of the pointer. */
export type Anchor = Element | Range | (Pick<Box, 'x' | 'y'> & Partial<Box>)

/** Nothing for what the page doesn't show. */
function boxOf(anchor: Anchor): Box | undefined {
  if (!(anchor instanceof Element || anchor instanceof Range)) return { width: 0, height: 0, ...anchor }
  if (anchor.getClientRects().length > 0) return anchor.getBoundingClientRect()
  if (anchor instanceof Range) return undefined
  // With `display: contents` only the content has boxes.
  const content = new Range()
  content.selectNodeContents(anchor)
  return boxOf(content)
}

/** Calls every open positioner when something in the page may have moved. */
const movements = perDocument((doc) => {
  const wakes = new Set<() => void>()
  let release: Release | undefined

  function listen(): Release {
    const wakeAll = () => {
      for (const wake of wakes) wake()
    }
    const win = doc.defaultView!
    const observer = new MutationObserver(wakeAll)
    observer.observe(doc, { subtree: true, childList: true, attributes: true, characterData: true })
    const options = { capture: true, passive: true }
    const types = [
      'scroll',
      'load',
      'input',
      'pointermove',
      'focusin',
      'transitionstart',
      'animationstart',
    ] as const
    return releaseAll([
      () => observer.disconnect(),
      ...types.map((type) => on(doc, type, wakeAll, options)),
      on(win, 'resize', wakeAll),
      on(win.visualViewport!, 'resize', wakeAll),
      on(win.visualViewport!, 'scroll', wakeAll),
      on(doc.fonts, 'loadingdone', wakeAll),
    ])
  }

  return (wake: () => void): Release => {
    wakes.add(wake)
    release ??= listen()
    return () => {
      wakes.delete(wake)
      if (wakes.size > 0) return
      release?.()
      release = undefined
    }
  }
})

export interface PositionTarget {
  anchor(): Anchor | undefined
  options(): Omit<PlacementOptions, 'isRtl'>
  arrow(): HTMLElement | undefined
}

function visibleArea({ visualViewport, innerWidth, innerHeight }: Window): Box {
  if (!visualViewport) return { x: 0, y: 0, width: innerWidth, height: innerHeight }
  const { offsetLeft, offsetTop, width, height } = visualViewport
  return { x: offsetLeft, y: offsetTop, width, height }
}

/** Keeps an open popup beside its anchor, and writes only what changes. */
export function position(el: HTMLElement, target: PositionTarget): Release {
  const written = new Map<string, string>()
  let frame = 0
  let unchanged = 0

  function write(on: HTMLElement, name: string, value: string): boolean {
    const key = `${on === el ? '' : 'arrow '}${name}`
    if (written.get(key) === value) return false
    written.set(key, value)
    on.style.setProperty(name, value)
    return true
  }

  /** Returns whether anything has moved. */
  function check(): boolean {
    const anchor = target.anchor()
    const anchorBox = anchor && boxOf(anchor)
    if (!anchorBox) return false
    // Unlike the bounding box, these leave out the popup's own animation.
    const size = { width: el.offsetWidth, height: el.offsetHeight }
    const options = { ...target.options(), isRtl: getComputedStyle(el).direction === 'rtl' }
    const { x, y, side, available } = computePlacement(anchorBox, size, visibleArea(window), options)
    const popup = { x: Math.round(x), y: Math.round(y), ...size }
    const [originX, originY] = transformOrigin(anchorBox, popup, side, options)

    const changes = [
      write(el, 'left', `${popup.x}px`),
      write(el, 'top', `${popup.y}px`),
      write(el, 'transform-origin', `${Math.round(originX)}px ${Math.round(originY)}px`),
      write(el, '--anchor-width', `${anchorBox.width}px`),
      write(el, '--anchor-height', `${anchorBox.height}px`),
      write(el, '--available-width', `${Math.floor(available.width)}px`),
      write(el, '--available-height', `${Math.floor(available.height)}px`),
    ]
    if (el.dataset.side !== side) {
      el.dataset.side = side
      changes.push(true)
    }
    const arrow = target.arrow()
    if (arrow) {
      const arrowSize = { width: arrow.offsetWidth, height: arrow.offsetHeight }
      const offset = arrowOffset(anchorBox, popup, arrowSize, side, ARROW_PADDING)
      changes.push(
        write(arrow, 'left', isVertical(side) ? `${offset}px` : ''),
        write(arrow, 'top', isVertical(side) ? '' : `${offset}px`),
      )
    }
    return changes.some(Boolean)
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

  for (const [name, value] of Object.entries({ position: 'fixed', inset: 'auto', margin: '0' }))
    el.style.setProperty(name, value)
  const observer = new ResizeObserver(wake)
  observer.observe(el)
  const timer = setInterval(() => {
    if (!frame && check()) wake()
  }, SLOW_CHECK_MS)
  check()
  wake()
  return releaseAll([
    movements(el.ownerDocument)(wake),
    () => observer.disconnect(),
    () => clearInterval(timer),
    () => cancelAnimationFrame(frame),
  ])
}
