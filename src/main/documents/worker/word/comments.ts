import { attribute, byId, elementsOf, type XmlElement } from './xml.ts'

export const LONG_QUOTE = /^(.{200}).+/su
/** A comment can be about the whole text. */
const QUOTED_MAX_CHARS = 1000
const CHANGES = ['ins', 'del', 'moveFrom', 'moveTo']
/** What parts words, as the end of a paragraph does. */
const GAPS = ['p', 'tab', 'ptab', 'br', 'cr']

export const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim()
const authorOf = (element: XmlElement) => attribute(element, 'author')?.trim() || 'Somebody'

/** Reads the words of parts as if all suggested changes were accepted, and who has suggested them. */
function readWords(parts: readonly XmlElement[]) {
  const starts = new Map<string | undefined, number>()
  const ends = new Map<string | undefined, number>()
  const editors = new Set<string>()
  let text = ''

  function visit(element: XmlElement): void {
    const { name, children } = element
    if (CHANGES.includes(name)) editors.add(authorOf(element))
    if (name === 'del' || name === 'moveFrom') return
    if (name === 'commentRangeStart') starts.set(attribute(element, 'id'), text.length)
    if (name === 'commentRangeEnd') ends.set(attribute(element, 'id'), text.length)
    for (const node of children)
      if (typeof node !== 'string') visit(node)
      else if (name !== 'instrText') text += node
    if (GAPS.includes(name)) text += ' '
  }
  for (const part of parts) visit(part)
  return { text, starts, ends, editors: [...editors] }
}

/**
 * Returns a line for each comment on the parts, and one that names who has suggested changes. `extended` says which
 * comments are resolved.
 */
export function readComments(
  parts: readonly XmlElement[],
  comments: XmlElement | undefined,
  extended: XmlElement | undefined,
): string[] {
  const { text, starts, ends, editors } = readWords(parts)
  const entries = byId(elementsOf(extended), 'paraId')

  function quoteOf(id: string | undefined): string {
    const start = starts.get(id) ?? text.length
    const words = oneLine(text.slice(start, Math.min(ends.get(id) ?? start, start + QUOTED_MAX_CHARS)))
    return words.replace(LONG_QUOTE, '$1…')
  }
  /** A reply is resolved with the comment that it answers. */
  function isResolved(comment: XmlElement): boolean {
    const entry = entries.get(attribute(elementsOf(comment, 'p').at(-1), 'paraId'))
    const answered = entry && entries.get(attribute(entry, 'paraIdParent'))
    return [entry, answered].some((entry) => /^(?:1|true|on)$/.test(attribute(entry, 'done') ?? ''))
  }
  const lines = elementsOf(comments, 'comment').flatMap((comment) => {
    const said = oneLine(readWords([comment]).text)
    const quote = quoteOf(attribute(comment, 'id'))
    const about = (quote && ` on "${quote}"`) + (isResolved(comment) ? ' (resolved)' : '')
    return said ? [`${authorOf(comment)}${about}: ${said}`] : []
  })
  if (editors.length > 0)
    lines.push(`Changes that ${editors.join(', ')} suggested are read as if they were accepted.`)
  return lines
}
