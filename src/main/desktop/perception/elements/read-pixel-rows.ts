/*
 * Supplies the lines of text visible on the screen as rows that resemble accessibility rows. The
 * reader asks the live service first. Only when that has nothing, and its reason doesn't rule out
 * a second try, does it take a fresh picture and read that. One budget is shared by all calls of a
 * reader: it is asked for a plan before each fresh reading and told afterwards whether the text
 * came in time. A result is either a reply with rows or null, and a null from the fresh reading
 * comes with a reason through `onUnavailable`.
 */
import type { Display } from '../../../../platform/screen.ts'
import { type Frame, frameOf, validFrame } from '../../../../shared/desktop/frame.ts'
import type { PixelRow, PixelRowsReply } from '../../../../shared/desktop/helper/eyes.ts'
import { clamp } from '../../../../shared/util/clamp.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { screenCaptureAllowed } from '../../../storage/privacy-gate.ts'
import type { PixelRowsMiss, PixelRowsOptions } from '../live/records.ts'
import type { PerceptionService } from '../live/service.ts'
import { PixelPassBudget } from './pixel-budget.ts'
import { MAX_PIXEL_LABEL, MAX_PIXEL_ROWS_ACCEPTED } from './pixel-rows.ts'
import { pixelPassWanted } from './thin-list.ts'

/** Takes a picture of the region and reads its lines of text. Null when either fails. */
export type TextInRegion = (region: Frame) => Promise<readonly (Frame & { text: string })[] | null>

function ocrLinesToPixelRows(lines: readonly (Frame & { text: string })[]): PixelRow[] {
  const rows = new Map<string, PixelRow>()
  for (const { text, x, y, w, h } of lines) {
    const label = oneLine(text, MAX_PIXEL_LABEL)
    // The id joins the rounded corner and the start of the label: "Save" at 10.4, 20.6 gives
    // "ocr:10:21:Save". Of two lines with the same id the first stays, and blank lines are
    // dropped.
    const id = `ocr:${Math.round(x)}:${Math.round(y)}:${label.slice(0, 40)}`
    if (label && !rows.has(id))
      rows.set(id, { id, label, tag: 'text', x, y, w, h, enabled: true, source: 'pixel' })
  }
  return [...rows.values()].slice(0, MAX_PIXEL_ROWS_ACCEPTED)
}

/** Reads text rows from a fresh picture. */
export async function readPixelRows(
  textInRegion: TextInRegion,
  options: PixelRowsOptions,
  budget = new PixelPassBudget(),
): Promise<PixelRowsReply | null> {
  const { axRows, axContentRows, bounds, budgetKey } = options
  function miss(reason: PixelRowsMiss): null {
    options.onUnavailable?.(reason)
    return null
  }
  // Without `axRows` this test is skipped and the reading goes on. With 50 rows, 8 content rows
  // end it here, while 7 let it continue.
  if (axRows !== undefined && !pixelPassWanted(axRows, axContentRows)) return miss('ax-rich')
  if (!screenCaptureAllowed()) return miss('screen-recording-denied')
  if (!bounds) return miss('display-mismatch')
  const plan = budget.plan({ key: budgetKey, thin: true })
  if (plan.skip) return miss('recognition-timeout')

  const crop = validFrame(options.crop)
  const startedAt = Date.now()
  // The catch sits on the reading itself, so a failure that arrives after the timeout is still
  // handled and doesn't become an unhandled rejection.
  const reading = textInRegion(crop ?? frameOf(bounds)).catch(() => null)
  const timeoutMs = clamp(options.timeoutMs ?? plan.timeoutMs, 300, 5000)
  const lines = await settledWithin(reading, timeoutMs, 'late' as const)
  const ms = Date.now() - startedAt
  if (lines === 'late') {
    budget.noteTimeout(budgetKey, timeoutMs)
    return miss('recognition-timeout')
  }
  // An empty list is truthy, so a screen without text gives a reply with no rows, not a miss.
  if (!lines) return miss('helper-unavailable')
  budget.noteAnswered(ms)
  const measures = { regions: 1, scale: 1, recognizeMs: ms, scaleMs: 0, ms }
  return {
    rows: ocrLinesToPixelRows(lines),
    mode: crop ? 'window' : 'full',
    ...measures,
    displayBounds: { ...bounds },
  }
}

/** Where the helper holds a picture of the screen, another would not say more. */
const FINAL: ReadonlySet<PixelRowsMiss> = new Set<PixelRowsMiss>([
  'accessibility-denied',
  'ax-rich',
  'display-mismatch',
  'recognition-timeout',
  'request-capacity',
  'screen-recording-denied',
])

interface PixelRowsDeps {
  live: Pick<PerceptionService, 'pixelRows'>
  textInRegion: TextInRegion
  activeDisplay(): Display
}

/** Returns the reader of the text that the screen shows: from the picture that the helper holds, or from a fresh one. */
export function createPixelRows({ live, textInRegion, activeDisplay }: PixelRowsDeps) {
  const budget = new PixelPassBudget()
  return async (options: PixelRowsOptions = {}): Promise<PixelRowsReply | null> => {
    let miss: PixelRowsMiss | undefined
    const held = await live.pixelRows({
      ...options,
      // This must follow the spread to replace the caller's callback. Otherwise the caller would
      // hear of a miss that the fresh reading may still make good.
      onUnavailable(reason) {
        miss = reason
      },
    })
    if (held) return held
    if (!miss || !FINAL.has(miss))
      return readPixelRows(
        textInRegion,
        { ...options, bounds: options.bounds ?? activeDisplay().bounds },
        budget,
      )
    options.onUnavailable?.(miss)
    return null
  }
}
