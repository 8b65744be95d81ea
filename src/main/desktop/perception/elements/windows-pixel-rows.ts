/*
 * Reads a region's text from a fresh capture and returns it as pixel rows, without keeping any
 * state between calls. The cheap refusals come first, so that nothing is captured when the
 * accessibility list is rich, capture is not allowed or the display is unknown. Then the reading
 * races a time limit, and its lines become rows without duplicates. Each refusal or failure
 * reports one reason and returns null.
 */
import { type Frame, frameOf, validFrame } from '../../../../shared/desktop/frame.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { screenCaptureAllowed } from '../../../storage/privacy-gate.ts'
import type { PixelRowsMiss, PixelRowsOptions } from '../live/records.ts'
import { MAX_PIXEL_LABEL, MAX_PIXEL_ROWS_ACCEPTED, type PixelRow, type PixelRowsReply } from './pixel-rows.ts'
import { pixelPassWanted } from './thin-list.ts'

/** Captures the region's display and reads the region's lines of text. Null when either fails. */
export type OcrRegion = (region: Frame) => Promise<readonly (Frame & { text: string })[] | null>

function ocrLinesToPixelRows(lines: readonly (Frame & { text: string })[]): PixelRow[] {
  const rows = new Map<string, PixelRow>()
  for (const { text, x, y, w, h } of lines) {
    const label = oneLine(text, MAX_PIXEL_LABEL)
    const id = `ocr:${Math.round(x)}:${Math.round(y)}:${label.slice(0, 40)}`
    // The first line with an id wins, so a text found twice at the same rounded position gives one
    // row. A blank label gives none.
    if (label && !rows.has(id))
      rows.set(id, { id, label, tag: 'text', x, y, w, h, enabled: true, source: 'pixel' })
  }
  return [...rows.values()].slice(0, MAX_PIXEL_ROWS_ACCEPTED)
}

/** Reads text rows from a fresh capture. Windows has no stream of frames to read them from. */
export async function winPixelRows(
  ocrRegion: OcrRegion,
  options: PixelRowsOptions,
): Promise<PixelRowsReply | null> {
  const { axRows, axContentRows, bounds, timeoutMs = 2000 } = options
  function miss(reason: PixelRowsMiss): null {
    options.onUnavailable?.(reason)
    return null
  }
  if (axRows !== undefined && !pixelPassWanted(axRows, axContentRows)) return miss('ax-rich')
  if (!screenCaptureAllowed()) return miss('screen-recording-denied')
  if (!bounds) return miss('display-mismatch')

  const crop = validFrame(options.crop)
  const startedAt = Date.now()
  // A valid crop narrows the capture; otherwise the whole display is read. A rejection becomes
  // null here, also when it comes after the time limit.
  const reading = ocrRegion(crop ?? frameOf(bounds)).catch(() => null)
  const lines = await settledWithin(reading, clamp(timeoutMs, 300, 5000), 'late' as const)
  // 'late' is truthy and null is not, which tells the two reasons apart. An empty list passes, as
  // a region without text.
  if (!lines || lines === 'late') return miss(lines ? 'recognition-timeout' : 'helper-unavailable')
  const ms = Date.now() - startedAt
  const measures = { regions: 1, scale: 1, recognizeMs: ms, scaleMs: 0, ms }
  return {
    rows: ocrLinesToPixelRows(lines),
    mode: crop ? 'window' : 'full',
    ...measures,
    displayBounds: { ...bounds },
  }
}
