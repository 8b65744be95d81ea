/*
 * Fills gaps in the accessibility rows with text recognised in the frame. It decides whether
 * recognition is worthwhile, clips the reply to the window, drops rows without letters or digits
 * and merges the rest. If recognition gives no reply, the given rows come back unchanged with the
 * reason, which the screen text uses for its note.
 */
import type { GuideElement } from '../../../../../shared/desktop/guide-element.ts'
import { presentFields } from '../../../../../shared/util/present.ts'
import { mergeElementRows } from '../../../../desktop/perception/elements/merge.ts'
import { clipPixelRowsToWindow } from '../../../../desktop/perception/elements/pixel-rows.ts'
import { axContentRows } from '../../../../desktop/perception/elements/thin-list.ts'
import type { Perception } from '../../../../desktop/perception/install.ts'
import type { PixelRowsMiss } from '../../../../desktop/perception/live/records.ts'
import { end, start } from '../../../../telemetry/trace/spans.ts'
import { type CaptureStage, isThinList } from './capture-stage.ts'

export interface PixelStage {
  elements: GuideElement[]
  /**
   * How many rows the merge added, 0 when recognition was skipped or gave no reply.
   */
  added: number
  ocrAnswered?: boolean
  ocrLevel?: string
  ocrReason?: PixelRowsMiss
}

/** Text recognition returns such rows for borders and icons. */
const isNoise = ({ label }: { label: string }) => !/[\p{L}\p{N}]/u.test(label)

/** Adds the text that is read from the frame, where the accessibility rows say too little about the window. */
export async function addPixelRows(
  perception: Pick<Perception, 'pixelRows'>,
  { elements, window, display, capture }: CaptureStage,
  budgetKey: string | undefined,
): Promise<PixelStage> {
  // A browser's title bar and tabs have text even when its page is only a canvas.
  const page = elements.find(({ tag }) => tag === 'webarea')?.bbox
  // Counted within the page if there is one, otherwise within the window.
  const contentRows = axContentRows(elements, page ?? window)
  // Recognition runs if the list is thin or has no content rows. Eight rows with no text in the
  // page still qualify. When it is skipped, the ocr fields stay unset, which differs from an
  // ocrAnswered of false.
  if (!capture.screenshot || (!isThinList(elements) && contentRows > 0)) return { elements, added: 0 }

  const trace = start('perception.pixelRows')
  let reason: PixelRowsMiss | undefined
  const reply = await perception.pixelRows({
    axRows: elements.length,
    axContentRows: contentRows,
    bounds: display.bounds,
    crop: window,
    budgetKey,
    onUnavailable(why) {
      reason = why
    },
  })
  if (!reply) {
    end(trace, { rows: 0, answered: false, clipped: 0, noise: 0, ...presentFields({ reason }) })
    return { elements, added: 0, ocrAnswered: false, ocrReason: reason }
  }
  const { rows: read, displayBounds, ...measures } = reply
  const { rows, clipped } = clipPixelRowsToWindow(read, window)
  // A lone bullet is dropped here, while a single digit such as 7 stays.
  const words = rows.filter((row) => !isNoise(row))
  const merged = mergeElementRows(elements, words, display.bounds).elements
  // The difference in length: 8 rows that become 11 give 3.
  const added = merged.length - elements.length
  end(trace, {
    ...measures,
    rows: added,
    answered: true,
    clipped,
    noise: rows.length - words.length,
    read: read.length,
  })
  return { elements: merged, added, ocrAnswered: true, ocrLevel: reply.level }
}
