/*
 * Lets the browser keep a popup beside its anchor through CSS anchor positioning. `anchorable`
 * decides whether that can work; then `nameAnchor` writes a name into the anchor's inline style
 * and `anchorStyles` gives the popup's styles that refer to it. `unnameAnchor` undoes the naming.
 * The names are kept per document in a weak map, so an anchor gets the same name each time.
 */
import { perDocument } from '../kernel/per-document.ts'
import {
  type Box,
  isVertical,
  OPPOSITE,
  type PlacementOptions,
  physicalAlign,
  type Size,
} from './compute-placement.ts'

type StyledElement = Element & ElementCSSInlineStyle

/**
 * Computed times are lists such as `0s, 0.2s`, in which one part above zero is enough.
 */
const hasDuration = (times: string) => times.split(',').some((time) => Number.parseFloat(time) > 0)

/**
 * Whether the browser can keep a popup beside its anchor by itself. A moving popup is left to the kit, which leaves the
 * motion out of its measurements.
 */
export function anchorable(anchor: unknown, el: HTMLElement, visible: Box): anchor is StyledElement {
  if (!CSS.supports('anchor-name', '--a') || !(anchor instanceof HTMLElement || anchor instanceof SVGElement))
    return false
  // An anchor name is matched within one tree, so both must share a root. A popup without a size
  // has nothing to align by.
  if (anchor.getRootNode() !== el.getRootNode() || (el.offsetWidth === 0 && el.offsetHeight === 0))
    return false
  const { clientWidth, clientHeight } = el.ownerDocument.documentElement
  // The pixel of tolerance absorbs fractional sizes: in a page 1000 wide, a visible width of 999.5
  // passes and 998.5 counts as zoomed.
  const isZoomed =
    visible.x !== 0 || visible.y !== 0 || visible.width < clientWidth - 1 || visible.height < clientHeight - 1
  const { transitionDuration, animationName, animationDuration } = getComputedStyle(el)
  return (
    !isZoomed &&
    !hasDuration(transitionDuration) &&
    (animationName === 'none' || !hasDuration(animationDuration))
  )
}

const anchors = perDocument(() => ({ names: new WeakMap<Element, string>(), count: 0 }))

const namesOf = ({ style }: StyledElement) =>
  style
    .getPropertyValue('anchor-name')
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean)

/** Gives an anchor a name for `anchorStyles`, beside those that its style sheets give it. */
export function nameAnchor(anchor: StyledElement): string {
  const known = anchors(anchor.ownerDocument)
  let name = known.names.get(anchor)
  if (!name) {
    known.count += 1
    name = `--ui-anchor-${known.count}`
    known.names.set(anchor, name)
  }
  // An inline `anchor-name` replaces the one from style sheets, so the computed names are repeated
  // in it: `--menu` becomes `--menu, --ui-anchor-1`.
  if (!namesOf(anchor).includes(name)) {
    const others = getComputedStyle(anchor).getPropertyValue('anchor-name')
    anchor.style.setProperty('anchor-name', others && others !== 'none' ? `${others}, ${name}` : name)
  }
  return name
}

export function unnameAnchor(anchor: StyledElement) {
  const name = anchors(anchor.ownerDocument).names.get(anchor)
  const others = namesOf(anchor).filter((each) => each !== name)
  if (others.length > 0) anchor.style.setProperty('anchor-name', others.join(', '))
  else anchor.style.removeProperty('anchor-name')
  // Removing the last property leaves an empty `style` attribute behind.
  if (anchor.getAttribute('style') === '') anchor.removeAttribute('style')
}

/** The styles with which the browser places a popup by the rules of `computePlacement`. */
export function anchorStyles(name: string, options: PlacementOptions, size: Size): Record<string, string> {
  const { side, sideOffset, alignOffset, collisionPadding, rtl } = options
  const facing = OPPOSITE[side]
  const vertical = isVertical(side)
  const [start, end] = vertical ? ['left', 'right'] : ['top', 'bottom']
  const length = vertical ? size.width : size.height
  // With a width of 200 and an offset of 4, `center` starts 96px before the anchor's centre and
  // `end` 204px before its right edge.
  const ideal = {
    start: `anchor(${start}) + ${alignOffset}px`,
    center: `anchor(center) - ${length / 2 - alignOffset}px`,
    end: `anchor(${end}) - ${length + alignOffset}px`,
  }[physicalAlign(side, options.align, rtl)]
  // Inside the padded page, but never loose from the anchor.
  const low = `min(${collisionPadding}px, anchor(${end}))`
  // The limit for the start edge: 208px before the page's end for a length of 200 and a padding of
  // 8. It wins over `low` where both can't hold.
  const high = `max(100% - ${length + collisionPadding}px, anchor(${start}) - ${length}px)`
  // The margins count when the browser looks for overflow, so the popup flips before it enters the
  // padding. A flip swaps them along with the insets, which keeps the gap next to the anchor.
  return {
    [facing]: `round(anchor(${side}), 1px)`,
    [side]: 'auto',
    [`margin-${facing}`]: `${sideOffset}px`,
    [`margin-${side}`]: `${collisionPadding}px`,
    [start!]: `round(min(max(${ideal}, ${low}), ${high}), 1px)`,
    [end!]: 'auto',
    'position-anchor': name,
    'position-try-fallbacks': vertical ? 'flip-y' : 'flip-x',
    'position-visibility': 'always',
  }
}
