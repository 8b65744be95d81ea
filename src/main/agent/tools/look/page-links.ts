import { oneLine } from '../../../../shared/util/one-line.ts'
import { isHttpUrl } from './target.ts'

const LABEL_MAX = 65
const MAX_LINES = 55
const MAX_CHARS = 3200
const HEAD = '[page_links (exact DOM hrefs — open these verbatim; NEVER guess or slugify URLs from titles):'

export interface PageLink {
  label: string
  url: string
}

export function formatPageLinks(links: readonly PageLink[]): { block: string; count: number } {
  const lines = new Map<string, string>()
  let chars = 0
  for (const link of links) {
    const [url, label] = [link.url.trim(), oneLine(link.label, LABEL_MAX)]
    if (!isHttpUrl(url) || lines.has(url) || label.length < 2) continue
    const line = `- ${label} -> ${url}`
    chars += line.length + 1
    if (chars > MAX_CHARS || lines.size === MAX_LINES) break
    lines.set(url, line)
  }
  return { block: lines.size > 0 ? `${HEAD}\n${[...lines.values()].join('\n')}]\n` : '', count: lines.size }
}
