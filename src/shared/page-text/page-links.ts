import type { PageLink } from './link-lines.ts'
import { decodeEntities, elementsOf, replaceTags, visibleHtml } from './markup.ts'

const HREF_RE = /(?:^|\s)href\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"']+))/i

/** The links of a page, with absolute addresses. Those that only scroll within the page are left out. */
export function* pageLinks(html: string, pageUrl: string): Generator<PageLink> {
  for (const { attributes, inner } of elementsOf(visibleHtml(html), 'a')) {
    const [, quoted, apostrophed, bare] = HREF_RE.exec(attributes) ?? []
    const href = decodeEntities(quoted ?? apostrophed ?? bare ?? '').trim()
    const url = href && !href.startsWith('#') && URL.parse(href, pageUrl)?.href
    if (url) yield { label: decodeEntities(replaceTags(inner, ' ')), url }
  }
}
