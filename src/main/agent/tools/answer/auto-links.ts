import { ANSWER_LINKS_MAX } from '../../../../shared/answers/extras.ts'
import type { AnswerLink, ResultCard } from '../../../../shared/answers/records.ts'
import { LINK_LINE_RE } from '../../../../shared/page-text/link-lines.ts'
import { ADDRESS_REST } from '../../../../shared/util/address-pattern.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { FETCHED_PAGE_NOTE } from '../search/docs-fetch.ts'
import { cleanMatchedUrl } from './matched-url.ts'

const PICTURE_MARKER = /\[(?:image|favicon):\s*https?:\/\/[^\s\]]+\]/gi
const LABELLED_ADDRESS = new RegExp(String.raw`URL:\s*(https://${ADDRESS_REST})`, 'gi')
const LABELLED_LINE = new RegExp(String.raw`^URL:\s*(https://${ADDRESS_REST})`, 'gim')
const ADDRESS = new RegExp(`(https://${ADDRESS_REST})`, 'gi')

/** The addresses after "URL:" come first, and appear again among the others. */
function extractHttpsUrlsFromText(text: string): string[] {
  // Nothing shows that the pages behind a page's links were read too.
  const prose = text.replace(PICTURE_MARKER, '').replace(LINK_LINE_RE, '')
  return [...prose.matchAll(LABELLED_ADDRESS), ...prose.matchAll(ADDRESS)].map(([, address]) =>
    cleanMatchedUrl(address!),
  )
}

/** An address in the text of a page or of a search result may be anybody's, and its page was not read. */
function sourcesOf(output: string): string[] {
  if (output.startsWith(FETCHED_PAGE_NOTE)) return output.split('\n').slice(1, 2)
  const labelled = [...output.matchAll(LABELLED_LINE)].map(([, address]) => cleanMatchedUrl(address!))
  return labelled.length > 0 ? labelled : extractHttpsUrlsFromText(output)
}

/**
 * Fills the answer's links with the addresses of its cards, its text and its sources, in that order. A site is added
 * once, because the links that it would get have the same label.
 */
export function mergeAutoLinks(
  existing: readonly AnswerLink[],
  cards: readonly ResultCard[],
  text: string,
  usesTexts: readonly string[],
): AnswerLink[] {
  const links = existing.slice(0, ANSWER_LINKS_MAX)
  const offered = [
    ...cards.map(({ url }) => url),
    ...extractHttpsUrlsFromText(text),
    ...usesTexts.flatMap(sourcesOf),
  ]
  for (const url of offered) {
    if (links.length === ANSWER_LINKS_MAX) break
    const label = siteHost(url)
    if (URL.parse(url)?.protocol === 'https:' && !links.some((link) => siteHost(link.url) === label))
      links.push({ label, url })
  }
  return links
}
