import { centreInside, type Frame } from '../../../../shared/desktop/frame.ts'
import { AX_TEXT_TAGS, type GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { capitalised } from '../../../../shared/util/words.ts'

/** The tags of what a window shows, as opposed to its toolbar. */
const CONTENT_TAGS: ReadonlySet<string> = new Set([
  ...AX_TEXT_TAGS,
  'textarea',
  'link',
  'cell',
  'row',
  'listitem',
])
const RICH_ROWS = 40
const RICH_CONTENT_ROWS = 8

type Row = Partial<Pick<GuideElement, 'tag' | 'label' | 'value' | 'bbox'>>

/** Counts the rows that carry content, within the window when one is given. */
export function axContentRows(rows: readonly Row[], window?: Frame | null): number {
  return rows.filter(
    ({ tag = '', label, value, bbox }) =>
      CONTENT_TAGS.has(tag.toLowerCase().replace(/^ax/, '')) &&
      Boolean(label?.trim() || value?.trim()) &&
      (!window || !bbox || centreInside(bbox, window)),
  ).length
}

/** Whether the accessibility list says so little that text should also be read from the pixels. */
export const pixelPassWanted = (axRows: number, contentRows = axRows): boolean =>
  axRows < RICH_ROWS || contentRows < RICH_CONTENT_ROWS

export const thinAxNote = (axRows: number, pixelRows: number): string =>
  `ACCESSIBILITY LIST NEARLY EMPTY: only ${axRows} of these ${axRows + pixelRows} rows come from the app's ` +
  `accessibility tree. The other ${pixelRows} are text read from the screen's pixels: they show where words are, ` +
  'but they cannot be pressed by index. To act on one, use its position on screen, not its index.\n'

/** Trace arguments for row counts: the prefix "omitted" and the key "disabled" give "omittedDisabled". */
export function axCountArgs(
  prefix: string,
  keys: readonly string[],
  counts: Record<string, unknown> | null | undefined,
): Record<string, number> {
  const args: Record<string, number> = {}
  for (const key of keys) {
    const count = counts?.[key]
    if (typeof count === 'number' && Number.isInteger(count) && count >= 0)
      args[prefix + capitalised(key)] = count
  }
  return args
}
