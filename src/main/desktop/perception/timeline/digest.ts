/*
 * Condenses the rows of a screen into a few short texts. Secure rows are dropped and the rest
 * sorted by priority; piecesOf then scrubs each row and splits or cuts its text, and
 * timelineDigest collects the pieces until the limit of items is reached, passing over those that
 * exceed the limit of characters.
 */
import { AX_TEXT_TAGS } from '../../../../shared/desktop/guide-element.ts'
import { looksSecret, scrubScreenText } from '../../../../shared/redaction/redact.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { isSecureRow, isSensitiveRow, type ScreenRow } from '../privacy/sensitive-rows.ts'

export const DIGEST_MAX_ITEMS = 24
const DIGEST_ITEM_MAX = 60
const DIGEST_MAX_CHARS = 700
const VALUE_MAX = 40
const EXCERPT_PREFIX = /^Visible text excerpt \(UTF16 offset \d+\):\s*/

const PRIORITY = { heading: 0, text: 1, editor: 2, control: 3, menu: 4 }

/** Cuts a text into short pieces at spaces. A word that is too long for a piece loses its end. */
function digestFragments(text: string): string[] {
  const pieces: string[] = []
  let rest = text
  while (rest && pieces.length < DIGEST_MAX_ITEMS) {
    // The search starts at index 60, so a piece of exactly 60 characters before a space still fits
    // whole.
    const space = rest.length <= DIGEST_ITEM_MAX ? rest.length : rest.lastIndexOf(' ', DIGEST_ITEM_MAX)
    // The added space lets a last word without one end at its full length. A word of 90 characters
    // gives its first 60, and the other 30 are skipped.
    const end = space > 0 ? space : `${rest} `.indexOf(' ')
    pieces.push(rest.slice(0, Math.min(end, DIGEST_ITEM_MAX)))
    rest = rest.slice(end).trimStart()
  }
  return pieces
}

function priorityOf({ tag = '', label = '' }: ScreenRow): number {
  const kind = tag.toLowerCase()
  if (kind === 'heading') return PRIORITY.heading
  if (AX_TEXT_TAGS.has(kind) || EXCERPT_PREFIX.test(label)) return PRIORITY.text
  if (/^(?:ax)?textarea$/.test(kind)) return PRIORITY.editor
  return /^(?:ax)?menu(?:bar|item)?$/.test(kind) ? PRIORITY.menu : PRIORITY.control
}

function piecesOf(row: ScreenRow): string[] {
  const isContent = priorityOf(row) < PRIORITY.control
  const rawLabel = (row.label ?? '').replace(EXCERPT_PREFIX, '[excerpt] ')
  const label = oneLine(scrubScreenText(rawLabel), isContent ? DIGEST_MAX_CHARS : DIGEST_ITEM_MAX)
  // The value of an editor is its text.
  const valueMax = isContent ? DIGEST_MAX_CHARS : VALUE_MAX
  // A sensitive row keeps its label and loses only its value.
  const value = isSensitiveRow(row) ? '' : oneLine(scrubScreenText(row.value ?? ''), valueMax)
  const text = [...new Set([label, value])].filter(Boolean).join(': ')
  // Tested on the whole text, before cutting could split a secret into pieces that no longer look
  // like one.
  if (!text || looksSecret(text)) return []
  return isContent ? digestFragments(text) : [oneLine(text, DIGEST_ITEM_MAX)]
}

/** Short, scrubbed texts of what the screen shows: headings first, menus last. */
export function timelineDigest(rows: readonly ScreenRow[]): string[] {
  const taken = new Map<string, string>()
  // Each piece is charged two characters for a separator, and the first has none before it.
  let chars = -2
  // The filter returns a new array, so sorting leaves the caller's rows alone. Rows of equal
  // priority keep their order.
  for (const row of rows.filter((each) => !isSecureRow(each)).sort((a, b) => priorityOf(a) - priorityOf(b))) {
    for (const piece of piecesOf(row)) {
      // Skips instead of stopping, as a shorter piece further down may still fit.
      if (taken.has(piece.toLowerCase()) || chars + piece.length + 2 > DIGEST_MAX_CHARS) continue
      taken.set(piece.toLowerCase(), piece)
      chars += piece.length + 2
      if (taken.size === DIGEST_MAX_ITEMS) return [...taken.values()]
    }
  }
  return [...taken.values()]
}
