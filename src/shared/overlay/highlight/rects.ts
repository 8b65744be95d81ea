import { centreOf, type Frame, validFrame } from '../../desktop/frame.ts'
import type { GuideElement } from '../../desktop/guide-element.ts'

const WINDOW_AREAS = ['sidebar', 'topbar', 'bottom', 'main', 'modal'] as const

/** Returns null for rectangles that only touch, and when a number is not finite. */
export function intersectHighlightRect(rect: Frame, bounds: Frame): Frame | null {
  if (!validFrame(rect) || !validFrame(bounds)) return null
  const [x, y] = [Math.max(rect.x, bounds.x), Math.max(rect.y, bounds.y)]
  const w = Math.min(rect.x + rect.w, bounds.x + bounds.w) - x
  const h = Math.min(rect.y + rect.h, bounds.y + bounds.h) - y
  return validFrame({ x, y, w, h })
}

/** The rectangle to outline for an element. */
export const highlightBounds = ({ highlightBbox, bbox }: Pick<GuideElement, 'bbox' | 'highlightBbox'>) =>
  validFrame(highlightBbox) ?? validFrame(bbox)

/** The rectangle to outline, or null when the element is missing or scrolled out of view. */
export const visibleBounds = (element: GuideElement | null | undefined): Frame | null =>
  element && element.inViewport !== false ? highlightBounds(element) : null

/** True when no side differs by more than a point. */
export const sameHighlightRect = (one: Frame, other: Frame): boolean =>
  (['x', 'y', 'w', 'h'] as const).every((side) => Math.abs(one[side] - other[side]) <= 1)

export const cleanArea = (value: unknown) =>
  WINDOW_AREAS.find((area) => typeof value === 'string' && area === value.trim().toLowerCase())

/** The part of a window that an area's name stands for. */
export function areaBand({ x, y, w, h }: Frame, area: string | undefined): Frame | null {
  const name = cleanArea(area)
  if (!name || !(w > 0 && h > 0)) return null
  return {
    sidebar: { x, y, w: 0.34 * w, h },
    topbar: { x, y, w, h: Math.min(150, 0.2 * h) },
    bottom: { x, y: y + 0.78 * h, w, h: 0.22 * h },
    main: { x: x + 0.24 * w, y, w: 0.76 * w, h },
    modal: { x: x + 0.14 * w, y: y + 0.12 * h, w: 0.72 * w, h: 0.76 * h },
  }[name]
}

/** Judges by the rectangle's centre. An unknown area matches everything. */
export function matchesArea(rect: Frame, owner: Frame, area: string | undefined): boolean {
  const name = cleanArea(area)
  const band = areaBand(owner, area)
  if (!name || !band) return true
  const { x, y } = centreOf(rect)
  const [left, right, top, bottom] = [x >= band.x, x <= band.x + band.w, y >= band.y, y <= band.y + band.h]
  return { sidebar: right, topbar: bottom, bottom: top, main: left, modal: left && right && top && bottom }[
    name
  ]
}
