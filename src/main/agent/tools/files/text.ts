import { isUtf8 } from 'node:buffer'

/** The text of a file for the planner to read; null for a binary file. The bytes may end inside a character. */
export function decodeForReading(bytes: Buffer): string | null {
  const mark = bytes.subarray(0, 2).toString('hex')
  if (mark === 'fffe' || mark === 'feff')
    return new TextDecoder(mark === 'fffe' ? 'utf-16le' : 'utf-16be').decode(bytes)
  if (bytes.includes(0)) return null
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: true })
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

/** The text of a file, only when writing it back gives the same bytes. */
export const exactText = (bytes: Buffer | null): string | null =>
  bytes && isUtf8(bytes) && !bytes.includes(0) ? bytes.toString('utf8') : null

/** Whether each line of the old text is in the new one, as often as before. Blank lines don't count. */
export function keepsEveryLine(before: string, after: string): boolean {
  const byLine = (text: string) => Map.groupBy(text.split('\n'), (line) => line.trim())
  const kept = byLine(after)
  return [...byLine(before)].every(([line, { length }]) => !line || length <= (kept.get(line)?.length ?? 0))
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
