const MAX_PAGES = 8

export interface Pager {
  /** Presses a page key. Resolves to false when it was not pressed. */
  scroll(direction: 'down' | 'up'): Promise<boolean>
  /** The visible text; null when the page is no longer in front. */
  read(): Promise<string | null>
}

/**
 * The lines of a screen that the one before did not show. Its first lines, those that continue the end of the screen
 * before, and others that follow each other on both, are the overlap or a toolbar. Any other equal line, such as a
 * price, may belong to something new.
 */
function linesSince(before: readonly string[], screen: readonly string[]): string[] {
  const occursOnce = (line: string) =>
    [before, screen].every((lines) => lines.indexOf(line) === lines.lastIndexOf(line))
  const commonFrom = (one: number, other: number) => {
    let length = 0
    while (one + length < before.length && before[one + length] === screen[other + length]) length++
    return length
  }
  // A status line below the content is not part of the overlap.
  let footer = 0
  while (footer < before.length && before.at(-1 - footer) === screen.at(-1 - footer)) footer++
  const isEnd = (end: number) => end === before.length || end === before.length - footer
  const kept: string[] = []
  for (let at = 0; at < screen.length; ) {
    const lengths = before.map((_line, start) => commonFrom(start, at))
    const length = Math.max(0, ...lengths)
    const continues =
      kept.length === 0 && lengths.some((each, start) => each === length && isEnd(start + each))
    const isShown =
      length > 0 && (at === 0 || continues || (length > 1 && screen.slice(at, at + length).some(occursOnce)))
    if (!isShown) kept.push(screen[at]!)
    at += isShown ? length : 1
  }
  return kept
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

  const lines = screens.flatMap((screen, at) =>
    linesSince(screens[at - 1]?.split('\n') ?? [], screen.split('\n')),
  )
  // Without a second screen, nothing shows that the keys reached the page.
  return { text: lines.join('\n'), truncated: !(atEnd && screens.length > 1) && !isFound() }
}
