import type { Display } from '../../../../platform/screen.ts'
import { centreInside, type Frame, grown, type Point } from '../../../../shared/desktop/frame.ts'
import type { BrowserJsTarget } from '../../apple-events/targets.ts'
import type { PageGeometry } from '../../page-scripts/contract.ts'

const DISPLAY_MARGIN_PT = 4
/** The frame of a page may leave out its scroll bar. */
const SCROLL_BAR_PT = 20
/** Safari's pixel ratio leaves out the zoom, so it is found from the widths. */
const SAFARI_ZOOMS = [1, 0.5, 0.75, 0.85, 1.15, 1.25, 1.5, 1.75, 2, 2.5, 3]

export type PageDisplay = Pick<Display, 'id' | 'bounds' | 'scaleFactor'>

/** Where the top left of a page lies on the screen, and how many points one of its pixels takes. */
export interface PagePlace extends Point {
  zoom: number
}

function zoomOf(
  { dpr, innerWidth, outerWidth }: PageGeometry,
  scaleFactor: number,
  { family }: Pick<BrowserJsTarget, 'family'>,
): number {
  const ratio = dpr / (scaleFactor > 0 ? scaleFactor : 1)
  const zoom = ratio > 0.2 && ratio < 6 ? ratio : 1
  if (zoom !== 1 || family !== 'safari') return zoom
  return SAFARI_ZOOMS.find((level) => Math.abs(outerWidth - innerWidth * level) <= level) ?? 1
}

/**
 * `areas` are the frames of the pages that accessibility reports. Without the page's own, the browser is taken to be
 * as wide on the left of the page as on the right, with nothing below it, which a side bar makes wrong.
 */
export function pagePlace(
  page: PageGeometry,
  { scaleFactor }: PageDisplay,
  browser: Pick<BrowserJsTarget, 'family'>,
  areas: readonly Frame[],
): PagePlace {
  const zoom = zoomOf(page, scaleFactor, browser)
  const [w, h] = [page.innerWidth * zoom, page.innerHeight * zoom]
  const [right, bottom] = [page.screenX + page.outerWidth, page.screenY + page.outerHeight]
  const own = areas.find(
    (area) => Math.abs(area.w - w) <= SCROLL_BAR_PT && area.x >= page.screenX && area.x + area.w <= right,
  )
  // The frame of a long page may begin above the window.
  const isWhole = own && Math.abs(own.h - h) <= 1 && own.y >= page.screenY && own.y + own.h <= bottom
  return {
    x: own?.x ?? page.screenX + (page.outerWidth - w) / 2,
    y: isWhole ? own.y : bottom - h,
    zoom,
  }
}

export function mapDomBboxToScreen(
  box: Frame,
  { x, y, zoom }: PagePlace,
  { bounds }: PageDisplay,
): Frame | undefined {
  const mapped = {
    x: Math.round(x + box.x * zoom),
    y: Math.round(y + box.y * zoom),
    w: Math.round(box.w * zoom),
    h: Math.round(box.h * zoom),
  }
  const display = grown({ x: bounds.x, y: bounds.y, w: bounds.width, h: bounds.height }, DISPLAY_MARGIN_PT)
  return mapped.w > 0 && mapped.h > 0 && centreInside(mapped, display) ? mapped : undefined
}

/** Intersection over union, from 0 to 1. */
export function iou(a: Frame, b: Frame): number {
  const w = Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x)
  const h = Math.min(a.y + a.h, b.y + b.h) - Math.max(a.y, b.y)
  return w > 0 && h > 0 ? (w * h) / (a.w * a.h + b.w * b.h - w * h) : 0
}
