const MAX_PAGES = 8

export interface Pager {
  /** Presses a page key. Resolves to false when it was not pressed. */
  scroll(direction: 'down' | 'up'): Promise<boolean>
  /** The visible text; null when the page is no longer in front. */
  read(): Promise<string | null>
}

/**
 * Reads a page screen by screen until its end or the text to find, and scrolls back. `truncated` says that the
 * end was not seen.
 */
export async function readByPaging(first: string, find: string, pager: Pager, signal: AbortSignal) {
  const screens = [first]
  const isFound = () => find !== '' && screens.at(-1)!.toLowerCase().includes(find.toLowerCase())
  let atEnd = false
  let inFront = true
  while (!atEnd && inFront && !isFound() && screens.length < MAX_PAGES && !signal.aborted) {
    if (!(await pager.scroll('down'))) break
    const text = await pager.read()
    inFront = text !== null
    atEnd = text === screens.at(-1)
    if (text !== null && !atEnd) screens.push(text)
  }
  for (let left = screens.length - 1; left > 0 && inFront && !signal.aborted; left--) await pager.scroll('up')

  // Consecutive screens overlap, and all have the toolbar's lines.
  const lines = screens.flatMap((screen, at) => {
    const before = new Set(screens[at - 1]?.split('\n'))
    return screen.split('\n').filter((line) => !before.has(line))
  })
  // Without a second screen, nothing shows that the keys reached the page.
  return { text: lines.join('\n'), truncated: !(atEnd && screens.length > 1) && !isFound() }
}
