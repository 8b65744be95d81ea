import { isAscii, isUtf8 } from 'node:buffer'

/** The encoding of a text file; null for a binary file. The bytes may end inside a character. */
function encodingOf(bytes: Buffer): 'utf-8' | 'utf-16le' | 'utf-16be' | 'windows-1252' | null {
  const mark = bytes.subarray(0, 2).toString('hex')
  if (mark === 'fffe' || mark === 'feff') return mark === 'fffe' ? 'utf-16le' : 'utf-16be'
  if (bytes.includes(0)) return null
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: true })
    return 'utf-8'
  } catch {
    return 'windows-1252'
  }
}

/** The text of a file for the planner to read; null for a binary file. The bytes may end inside a character. */
export function decodeForReading(bytes: Buffer): string | null {
  const encoding = encodingOf(bytes)
  return encoding && new TextDecoder(encoding).decode(bytes, { stream: true })
}

/** Whether a file that begins with these bytes stays readable when the text is added in UTF-8. */
export function canAppend(bytes: Buffer, text: string): boolean {
  const encoding = encodingOf(bytes)
  return encoding === 'utf-8' || (encoding === 'windows-1252' && isAscii(Buffer.from(text)))
}

/** The text of a file, only when writing it back gives the same bytes. */
export const exactText = (bytes: Buffer | null): string | null =>
  bytes && isUtf8(bytes) && !bytes.includes(0) ? bytes.toString('utf8') : null

/** The text with the line ends of the file: the planner writes "\n" also where the file has "\r\n". */
export const withLineEndsOf = (file: string, text: string): string =>
  file.includes('\r\n') && !/(?<!\r)\n/.test(file) ? text.replace(/\r?\n/g, '\r\n') : text

/**
 * Whether each line of the old text is in the new one, as often as before. Blank lines don't count. The order counts
 * only where indentation or headings say what belongs together; a plain list may be sorted.
 */
export function keepsEveryLine(before: string, after: string): boolean {
  const linesOf = (text: string) =>
    text
      .replace(/^\ufeff/, '')
      .split('\n')
      .map((line) => line.trimEnd())
      .filter(Boolean)
  const [old, kept] = [linesOf(before), linesOf(after)]
  if (!old.some((line) => /^[\s#[]|:$/.test(line))) {
    old.sort()
    kept.sort()
  }
  let next = 0
  return old.every((line) => {
    next = kept.indexOf(line, next) + 1
    return next > 0
  })
}

/** The link of a Windows ".url" file; null when it has none, or one that runs code or opens a local file. */
export function parseWindowsUrlShortcut(text: string): string | null {
  for (const line of text.split(/[\r\n]/)) {
    const value = /^url\s*=\s*(.*)$/i.exec(line.trim())?.[1] ?? ''
    if (/^(?:javascript|vbscript|data|file):/i.test(value)) return null
    if (/^[a-z][a-z\d+.-]*:\/\/\S+$/i.test(value)) return value
  }
  return null
}
