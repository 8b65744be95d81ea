import { oneLine } from '../util/one-line.ts'
import { decodeEntities, elementsOf, replaceTags, withoutComments } from './markup.ts'

const LABEL_MAX = 80
const LINKS_MAX_CHARS = 2500

/** The links from a page to other pages, one on each line as "- label -> address". */
export function pageLinks(html: string, pageUrl: string): string {
  const lines = new Map<string, string>()
  let chars = 0
  for (const { attributes, inner } of elementsOf(withoutComments(html), 'a')) {
    const [, quoted, apostrophed, bare] =
      /(?:^|\s)href\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"']+))/i.exec(attributes) ?? []
    const href = decodeEntities(quoted ?? apostrophed ?? bare ?? '').trim()
    const url = URL.parse(href, pageUrl)
    const label = oneLine(decodeEntities(replaceTags(inner, ' ')), LABEL_MAX)
    if (!href || href.startsWith('#') || !label || !/^https?:$/.test(url?.protocol ?? '')) continue
    if (lines.has(url!.href)) continue
    const line = `- ${label} -> ${url!.href}`
    chars += line.length + 1
    if (chars > LINKS_MAX_CHARS) break
    lines.set(url!.href, line)
  }
  return [...lines.values()].join('\n')
}
