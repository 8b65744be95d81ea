/**
 * Parses the delimited text that browser scripts print, rejecting ids that aren't positive whole
 * numbers.
 */
const isId = (id: number) => Number.isInteger(id) && id > 0

export const withoutLastNewline = (stdout: string): string => stdout.replace(/\n$/, '')

export function parseWindowReply(stdout: string): { windowId: number; tabId: number } | undefined {
  // A missing field becomes 0 and text becomes NaN, and isId refuses both.
  const [windowId = 0, tabId = 0] = withoutLastNewline(stdout).split('\t', 2).map(Number)
  return isId(windowId) && isId(tabId) ? { windowId, tabId } : undefined
}

/** The value may hold TAB characters itself. */
export function parseTabReply(
  stdout: string,
): { windowId: number; tabId: number; value: string } | undefined {
  const ids = parseWindowReply(stdout)
  const value = withoutLastNewline(stdout).split('\t').slice(2)
  // "5\t1\ta\tb" gives "a\tb". An empty third field still counts as a value.
  return ids && value.length > 0 ? { ...ids, value: value.join('\t') } : undefined
}

/**
 * An empty listing yields one row with id 0, which the filter drops.
 */
export function parseTabList(stdout: string): { tabId: number; url: string; title: string }[] {
  return withoutLastNewline(stdout)
    .split('\x1e')
    .map((row) => row.split('\x1f'))
    .map(([id, url = '', title = '']) => ({ tabId: Number(id), url, title }))
    .filter(({ tabId }) => isId(tabId))
}
