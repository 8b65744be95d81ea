/**
 * Whether each line of the old text is in the new one, as often as before. Blank lines don't count. The order counts
 * only where indentation or headings say what belongs together; a plain list may be sorted.
 */
export function keepsEveryLine(before: string, after: string): boolean {
  const linesOf = (text: string) =>
    text
      .replace(/^\ufeff/, '')
      .split(/\r\n?|\n/)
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
