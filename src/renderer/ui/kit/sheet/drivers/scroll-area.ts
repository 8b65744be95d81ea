import type { ScrollContext } from '../gesture/gesture.ts'
import { directionOf, isVertical, type Side } from './side.ts'

/** Scroll positions are rounded, so an end counts as reached within a pixel. */
const TOLERANCE = 1

/** The nearest element around the target, up to the sheet, that scrolls along the sheet's axis. */
export function scrollAreaAt(target: Element, sheet: HTMLElement, side: Side): HTMLElement | undefined {
  if (!sheet.contains(target)) return undefined
  for (let el: Element | null = target; el; el = el === sheet ? null : el.parentElement) {
    const [length, shown] = isVertical(side)
      ? [el.scrollHeight, el.clientHeight]
      : [el.scrollWidth, el.clientWidth]
    if (length <= shown + 1 || !(el instanceof HTMLElement)) continue
    const { overflowX, overflowY } = getComputedStyle(el)
    if (/auto|scroll/.test(isVertical(side) ? overflowY : overflowX)) return el
  }
  return undefined
}

/** How far an area is scrolled in the direction that its content takes when the pointer opens the sheet. */
function forwardScroll(area: HTMLElement, side: Side): { position: number; max: number } {
  const vertical = isVertical(side)
  const max = vertical ? area.scrollHeight - area.clientHeight : area.scrollWidth - area.clientWidth
  const isRtl = !vertical && getComputedStyle(area).direction === 'rtl'
  // A right-to-left area counts from 0 at its right end down to -max.
  const fromStart = vertical ? area.scrollTop : area.scrollLeft + (isRtl ? max : 0)
  return { position: directionOf(side) === 1 ? fromStart : max - fromStart, max }
}

export function scrollContextOf(area: HTMLElement, side: Side): ScrollContext {
  const { position, max } = forwardScroll(area, side)
  return { atStart: position < TOLERANCE, atEnd: position > max - TOLERANCE }
}

/** Scrolls an area forward by whole device pixels. Returns the distance that was asked of the area. */
export function scrollForward(area: HTMLElement, side: Side, distance: number): number {
  const whole = Math.round(distance * devicePixelRatio) / devicePixelRatio
  const delta = whole * directionOf(side)
  if (delta !== 0) area.scrollBy({ [isVertical(side) ? 'top' : 'left']: delta, behavior: 'instant' })
  return whole
}
