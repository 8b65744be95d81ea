import type { PageLink } from './link-lines.ts'
import { decodeEntities, elementsOf, replaceTags, visibleHtml } from './markup.ts'

export const attributePattern = (name: string) =>
  new RegExp(String.raw`(?:^|\s)(?:${name})\s*=\s*(?:"([^"]+)"|'([^']+)'|([^\s"'<>]+))`, 'i')
const HREF = attributePattern('href')
const NAME = attributePattern('aria-label|alt|title')

export function attributeOf(tags: string, attribute: RegExp): string {
  const [, quoted, apostrophed, bare] = attribute.exec(tags) ?? []
  return decodeEntities(quoted ?? apostrophed ?? bare ?? '').trim()
}

/** The address against which the page's relative links are resolved. */
export function baseAddress(html: string, pageUrl: string): string {
  const [base = ''] = /<base\s[^<>]*>/i.exec(html) ?? []
  return URL.parse(attributeOf(base, HREF), pageUrl)?.href ?? pageUrl
}

/** The links of a page, with absolute addresses. Those that only scroll within the page are left out. */
export function* pageLinks(html: string, baseUrl: string): Generator<PageLink> {
  for (const { attributes, inner } of elementsOf(visibleHtml(html), 'a')) {
    const href = attributeOf(attributes, HREF)
    const url = href && !href.startsWith('#') && URL.parse(href, baseUrl)?.href
    const text = decodeEntities(replaceTags(inner, ' ')).trim()
    if (url) yield { label: text || attributeOf(attributes + inner, NAME), url }
  }
}
