/*
 * Puts marks around the text of chosen elements and leaves all tags in place. `markText` first
 * pairs opening and closing tags over the whole input, then walks the chosen ranges by position.
 * It hands each outermost range to `withMarks`, which returns a range without text unchanged.
 */
import { TAG } from './markup.ts'

const TAG_NAME = /^<(\/?)([a-z][\w:-]*)/i
const WITHOUT_CONTENT = /^(?:area|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/

type Marks = readonly [before: string, after: string]

/** Puts the marks beside the first and the last text between the tags. */
function withMarks(html: string, [before, after]: Marks): string {
  let [from, to] = [-1, -1]
  let position = 0
  const addPiece = (end: number) => {
    const piece = html.slice(position, end)
    if (/^(?:\s|&nbsp;)*$/.test(piece)) return
    // White space at the edges stays outside the marks: with "**" on both sides, `<i> Hi </i>`
    // becomes `<i> **Hi** </i>`.
    if (from < 0) from = end - piece.trimStart().length
    to = position + piece.trimEnd().length
  }
  for (const { 0: tag, index } of html.matchAll(TAG)) {
    addPiece(index)
    position = index + tag.length
  }
  addPiece(html.length)
  return from < 0 ? html : html.slice(0, from) + before + html.slice(from, to) + after + html.slice(to)
}

/** Marks the text of each element that `isMarked` picks, once when such elements are inside each other. */
export function markText(
  html: string,
  isMarked: (name: string, attributes: string) => boolean,
  marks: Marks,
): string {
  const open = new Map<string, { start: number; marked: boolean }[]>()
  const found: [start: number, end: number][] = []
  for (const { 0: tag, index } of html.matchAll(TAG)) {
    const [start = '', slash, name = ''] = TAG_NAME.exec(tag.toLowerCase()) ?? []
    if (!name || WITHOUT_CONTENT.test(name)) continue
    const same = open.get(name) ?? []
    open.set(name, same)
    if (!slash) same.push({ start: index + tag.length, marked: isMarked(name, tag.slice(start.length, -1)) })
    else {
      // A closing tag pairs with the latest open one of its own name, whatever other tags lie
      // between. A stray one finds nothing and is ignored.
      const opened = same.pop()
      if (opened?.marked) found.push([opened.start, index])
    }
  }
  let result = ''
  let position = 0
  for (const [start, end] of found.sort(([one], [other]) => one - other)) {
    // After sorting, an outer element comes before those inside it, so a start before `position`
    // means that the text is already marked.
    if (start < position) continue
    result += html.slice(position, start) + withMarks(html.slice(start, end), marks)
    position = end
  }
  return result + html.slice(position)
}
