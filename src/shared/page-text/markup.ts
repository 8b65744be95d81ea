// Pages come from outside, so every scan here takes time in proportion to the page, however its tags are broken.

import { decodeHTMLStrict } from 'entities'

/** A quoted attribute value may hold ">". The second form takes the tags whose quotes do not pair up. */
export const ATTRIBUTES = `[^<>"']*(?:(?:"[^"<]*"|'[^'<]*')[^<>"']*)*|[^<>]*`
export const TAG = new RegExp(`<[a-z/!?](?:${ATTRIBUTES})>`, 'gi')
const ENTITY = /&(?:#x([\da-f]+)|#(\d+)|[a-z][a-z\d]*);/gi

export const replaceTags = (html: string, replacement: string): string => html.replace(TAG, replacement)

/** Leaves single spaces alone, which saves most of the time on a long text. */
export const cleanInline = (text: string): string => text.replace(/\s{2,}|[^\S ]/g, ' ').trim()

/** An unknown name stays as written; a number that is no character becomes `invalid`. */
export function decodeEntities(text: string, invalid = ''): string {
  return text.replace(ENTITY, (entity, hex?: string, decimal?: string) => {
    if (hex || decimal) {
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
      return code > 0 && code < 0x110000 ? String.fromCodePoint(code) : invalid
    }
    const known = [entity, entity.toLowerCase()].find((form) => decodeHTMLStrict(form) !== form)
    return known ? decodeHTMLStrict(known).replace('\u00a0', ' ') : entity
  })
}

export function withoutComments(html: string): string {
  const end = html.lastIndexOf('-->') + 3
  return end < 3 ? html : html.slice(0, end).replace(/<!--[\s\S]*?-->/g, ' ') + html.slice(end)
}

export interface HtmlElement {
  name: string
  attributes: string
  inner: string
  start: number
  end: number
}

/** The elements with one of the names ("a|b"), each up to its first closing tag. Unclosed ones are skipped. */
export function* elementsOf(html: string, names: string): Generator<HtmlElement> {
  const opening = new RegExp(`<(${names})(?=[\\s>])(${ATTRIBUTES})>`, 'gi')
  const unclosed = new Set<string>()
  const closings = new Map<string, RegExp>()
  for (let tag = opening.exec(html); tag; tag = opening.exec(html)) {
    const name = tag[1]!.toLowerCase()
    if (unclosed.has(name)) continue
    const closing = closings.get(name) ?? new RegExp(`</${name}\\s*>`, 'gi')
    closings.set(name, closing)
    closing.lastIndex = opening.lastIndex
    const close = closing.exec(html)
    if (!close) {
      unclosed.add(name)
      continue
    }
    const inner = html.slice(opening.lastIndex, close.index)
    opening.lastIndex = closing.lastIndex
    yield { name, attributes: tag[2]!, inner, start: tag.index, end: closing.lastIndex }
  }
}

export function replaceElements(
  html: string,
  names: string,
  replace: (element: HtmlElement) => string,
  max = Number.POSITIVE_INFINITY,
): string {
  const parts: string[] = []
  let position = 0
  for (const element of elementsOf(html, names)) {
    if (parts.length >= 2 * max) break
    parts.push(html.slice(position, element.start), replace(element))
    position = element.end
  }
  return parts.length > 0 ? parts.join('') + html.slice(position) : html
}

/** The markup without comments and without the elements that a browser does not show as text. */
export function visibleHtml(html: string): string {
  const visible = replaceElements(withoutComments(html), 'script|style|noscript|template|svg|head', () => ' ')
  // A long page is cut, often inside its data.
  const closed = Math.max(visible.lastIndexOf('</script'), visible.lastIndexOf('</style'), 0)
  return visible.slice(0, closed) + visible.slice(closed).replace(/<(?:script|style)[\s>][\s\S]*/i, '')
}
