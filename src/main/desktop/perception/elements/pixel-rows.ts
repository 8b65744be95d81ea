import { centreInside, type Frame, grown, validFrame } from '../../../../shared/desktop/frame.ts'
import type { PixelRow } from '../../../../shared/desktop/helper/eyes.ts'
import { cutValue } from '../../../../shared/util/cut-text.ts'
import { asObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { overlapArea } from '../../windows/frame.ts'

export const MAX_PIXEL_ROWS_ACCEPTED = 400
export const MAX_PIXEL_LABEL = 160
const MAX_PIXEL_ID = 120
/** No menu tags: those are exempt from the display test. */
const PIXEL_ROW_TAGS: readonly unknown[] = ['text', 'heading', 'button', 'link']
const WINDOW_CLIP_SLACK_PT = 4

/** Drops malformed rows and never repairs one: a guessed rectangle could be clicked. */
export function parsePixelRows(list: unknown): PixelRow[] {
  if (!Array.isArray(list)) return []
  const rows = new Map<string, PixelRow>()
  for (const entry of list.slice(0, MAX_PIXEL_ROWS_ACCEPTED)) {
    const raw = asObject(entry)
    const frame = validFrame(raw)
    if (raw?.source !== 'pixel' || !frame) continue
    const id = textOr(raw.id, '').slice(0, MAX_PIXEL_ID)
    const label = cutValue(raw.label, MAX_PIXEL_LABEL)
    if (!id || !label.trim() || rows.has(id)) continue
    const confidence = numberOr(raw.confidence, undefined)
    rows.set(id, {
      id,
      label,
      tag: PIXEL_ROW_TAGS.includes(raw.tag) ? String(raw.tag) : 'text',
      ...frame,
      enabled: raw.enabled !== false,
      source: 'pixel',
      ...(confidence !== undefined && { confidence }),
    })
  }
  return [...rows.values()]
}

export function clipPixelRowsToWindow(
  rows: readonly PixelRow[],
  window: Frame | null | undefined,
): { rows: PixelRow[]; clipped: number } {
  const frame = validFrame(window)
  if (!frame) return { rows: [...rows], clipped: 0 }
  const [outer, inner] = [grown(frame, WINDOW_CLIP_SLACK_PT), grown(frame, -WINDOW_CLIP_SLACK_PT)]
  const kept = rows.filter((row) => centreInside(row, outer) || overlapArea(row, inner) > 0)
  return { rows: kept, clipped: rows.length - kept.length }
}
