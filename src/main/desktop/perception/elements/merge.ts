import type { Rectangle } from '../../../../platform/screen.ts'
import { type Frame, validFrame } from '../../../../shared/desktop/frame.ts'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import type { PixelRow } from '../../../../shared/desktop/helper/eyes.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { overlapArea } from '../../windows/frame.ts'
import { centreOnDisplay } from '../geometry.ts'
import { MAX_PIXEL_LABEL, MAX_PIXEL_ROWS_ACCEPTED } from './pixel-rows.ts'

const MAX_PIXEL_ROWS = 150
/** These span a whole page without saying what it shows; as covers they would hide all text on a canvas. */
const CONTAINER_TAGS = ['webarea', 'scrollarea', 'group', 'window']

export interface ElementMergeResult {
  elements: GuideElement[]
  /** How many pixel rows were given; the other counts say why some were dropped. */
  offered: number
  covered: number
  /** `covered`, by the tag of the covering element. */
  coveredBy: Record<string, number>
  offDisplay: number
  capped: number
}

const coverRect = ({ highlightBbox, bbox }: Partial<GuideElement>): Frame | null =>
  validFrame(highlightBbox) ?? validFrame(bbox)

function toMerged({ id, label, tag, x, y, w, h, confidence }: PixelRow, index: number): GuideElement {
  return {
    index,
    label: cutCharsSafe(label, MAX_PIXEL_LABEL),
    tag,
    bbox: { x, y, w, h },
    inViewport: true,
    source: 'pixel',
    pixelId: id,
    ...(confidence !== undefined && { confidence }),
  }
}

/** Appends the pixel rows that no accessibility element covers, top to bottom. */
export function mergeElementRows(
  axElements: readonly GuideElement[],
  pixelRows: readonly PixelRow[],
  display: Rectangle,
  { maxPixelRows = MAX_PIXEL_ROWS } = {},
): ElementMergeResult {
  const limit = axElements.length + clamp(maxPixelRows, 0, MAX_PIXEL_ROWS_ACCEPTED)
  const elements = axElements.map((element, index): GuideElement => ({ ...element, index, source: 'ax' }))
  const smallestFirst = axElements
    .flatMap((element) => {
      const rect = coverRect(element)
      return rect && !CONTAINER_TAGS.includes(element.tag) ? [{ rect, tag: element.tag || 'unknown' }] : []
    })
    .sort((a, b) => a.rect.w * a.rect.h - b.rect.w * b.rect.h)
  const coveredBy = new Map<string, number>()
  const dropped = { covered: 0, offDisplay: 0, capped: 0 }

  for (const row of pixelRows.toSorted((a, b) => a.y - b.y || a.x - b.x)) {
    const cover = smallestFirst.find(({ rect }) => overlapArea(rect, row) > 0)
    if (!centreOnDisplay(row, display)) dropped.offDisplay++
    else if (cover) {
      dropped.covered++
      coveredBy.set(cover.tag, (coveredBy.get(cover.tag) ?? 0) + 1)
    } else if (elements.length >= limit) dropped.capped++
    else elements.push(toMerged(row, elements.length))
  }
  return { elements, offered: pixelRows.length, coveredBy: Object.fromEntries(coveredBy), ...dropped }
}
