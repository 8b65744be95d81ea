/*
 * Puts a page's link lines under a heading that demands verbatim addresses; without lines, the
 * block is empty rather than a bare heading.
 */
import { linkLines, type PageLink } from '../../../../shared/page-text/link-lines.ts'

const HEAD = '[page_links (exact DOM hrefs — open these verbatim; NEVER guess or slugify URLs from titles):'

export function formatPageLinks(links: readonly PageLink[]): { block: string; count: number } {
  const lines = linkLines(links, { labelMax: 65, maxChars: 3200, maxLines: 55 })
  return { block: lines.length > 0 ? `${HEAD}\n${lines.join('\n')}]\n` : '', count: lines.length }
}
