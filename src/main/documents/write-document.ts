import { isWorkbook } from './file-types.ts'
import { type ExactText, encodeLike, hasMisfits, isMisread, namedEncoding } from './text/encoding.ts'
import { withLineEndsOf } from './text/line-ends.ts'
import { workbookOf } from './workbook/workbook.ts'

export interface NewDocument {
  bytes: Buffer
  /** What the table's formulas come to, for the answer. */
  note?: string
}

/** Without the mark, Excel takes the umlauts of a CSV file for other letters. */
const needsMark = (name: string, text: string): boolean =>
  /\.csv$/i.test(name) && /[^\0-\x7f]/.test(text) && !text.startsWith('\ufeff')

/** The content of a new file of this name. Null for a workbook of a text without rows. */
export function newDocument(name: string, text: string): NewDocument | null {
  if (isWorkbook(name)) return workbookOf(text)
  return { bytes: Buffer.from(needsMark(name, text) ? `\ufeff${text}` : text) }
}

/**
 * The text with the encoding, the byte order mark and the line ends of the one that it replaces. If the encoding lacks a
 * letter, or the letter's byte isn't clear, the file becomes UTF-8. Null where that would keep wrong letters for good, or
 * make the name of an encoding in the text untrue.
 */
export function replacementOf(before: ExactText, text: string): Buffer | null {
  const mark = before.text.startsWith('\ufeff') && !text.startsWith('\ufeff') ? '\ufeff' : ''
  const after = mark + withLineEndsOf(before.text, text)
  if (isMisread(before, after)) return null
  const bytes = encodeLike(before, after)
  if (bytes || hasMisfits(before.text) || namedEncoding(text)) return bytes
  return Buffer.from(after)
}
