/*
 * Reads the result links from a search engine's page that is open in the browser. The address
 * decides which selectors apply, the links are collected inside the page, and
 * `normalizeSearchResults` turns them into clean results. Failures come back as a reading with an
 * error sentence, so callers need no catch.
 */
import type { Page } from 'playwright-core'
import {
  backgroundSearchPage,
  LINKS_MAX,
  MAX_RESULTS,
  normalizeSearchResults,
  type SearchResult,
} from './search-pages.ts'

/** What was read of a results page. */
type WebSearchReading =
  | { inspected: true; results: SearchResult[]; resultsTruncated: boolean }
  | { inspected: false; error: string }

export const NO_LINKS = 'No readable search result links are available yet.'
export const UNREADABLE = 'The search results could not be read.'

/** Returns null when there is no area with results. */
async function readLinks(page: Page, container: string, links: string) {
  const areas = page.locator(container)
  if ((await areas.count()) === 0) return null
  // The function runs inside the page and can't see this module's constants, so the limit is
  // passed as an argument.
  return areas.locator(links).evaluateAll(
    (found, max): { title: string; url: string }[] =>
      found.slice(0, max).map((link) => ({
        title: (link.querySelector('h3') ?? link).textContent ?? '',
        url: 'href' in link ? String(link.href) : '',
      })),
    LINKS_MAX,
  )
}

/** Reads the results of a search. Returns undefined for any other page, and never rejects. */
export async function inspectBackgroundSearch(page: Page): Promise<WebSearchReading | undefined> {
  const match = backgroundSearchPage(page.url())
  if (!match) return undefined
  try {
    const { container, links } = match
    const found = await readLinks(page, container, links)
    // The page may have moved on while its links were read. They could then belong to another
    // search, so they are dropped.
    if (URL.parse(page.url())?.href !== match.sourceUrl)
      return { inspected: false, error: 'The search page changed before its results could be read.' }
    if (!found) return { inspected: false, error: 'Search results are not available on this page yet.' }
    const results = normalizeSearchResults(found, match)
    if (results.length === 0) return { inspected: false, error: NO_LINKS }
    return { inspected: true, results, resultsTruncated: found.length > MAX_RESULTS }
  } catch {
    // A page that closes or navigates during the read ends here.
    return { inspected: false, error: UNREADABLE }
  }
}
