import type { Display } from '../../../../platform/screen.ts'
import { centreInside, type Frame, grown } from '../../../../shared/desktop/frame.ts'
import type { PageGeometry } from '../../page-scripts/contract.ts'

const DISPLAY_MARGIN_PT = 4

export type PageDisplay = Pick<Display, 'id' | 'bounds' | 'scaleFactor'>

/** Takes the browser's frame to be as wide on the left as on the right, with all of its height above the page. */
export function mapDomBboxToScreen(
  box: Frame,
  page: PageGeometry,
  { bounds, scaleFactor }: PageDisplay,
): Frame | undefined {
  const ratio = page.dpr / (scaleFactor > 0 ? scaleFactor : 1)
  const zoom = ratio > 0.2 && ratio < 6 ? ratio : 1
  const mapped = {
    x: Math.round(page.screenX + (page.outerWidth - page.innerWidth * zoom) / 2 + box.x * zoom),
    y: Math.round(page.screenY + page.outerHeight - page.innerHeight * zoom + box.y * zoom),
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
