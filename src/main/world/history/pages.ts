/*
 * Turns raw history rows into link facts for the pages that matter most. Each row is cleaned and
 * filtered, rows that now share an address are merged, and the pages are ranked by visits, age and
 * kind. The limit for each host comes before the overall limit, so one busy site cannot fill the
 * list.
 */
import { REDACTED } from '../../../shared/redaction/redact.ts'
import { maskSecrets } from '../../../shared/redaction/scrub/shapes.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { dayOf, type FactDraft } from '../facts/fact.ts'
import { DAY_MS } from '../readers/reader.ts'
import { isExcludedPage, sanitizeHistoryUrl } from './addresses.ts'
import { type HistoryRow, mapRows, mergeByAddress } from './rows.ts'

const PAGES_MAX = 240
const PAGES_PER_HOST_MAX = 12
const TITLE_MAX = 120
const HALF_LIFE_MS = 14 * DAY_MS

/** Pages that users call by names which are in neither their address nor their title. */
const SEMANTIC_ALIASES: [RegExp, string][] = [
  [/^https?:\/\/(?:www\.)?x\.com\/i\/chat\/bots\//i, 'Grok bot, X Grok bot, X chat bot, X bot DM'],
  [/^https?:\/\/(?:www\.)?x\.com\/i\/grok\b/i, 'Grok, X Grok'],
  [/^https?:\/\/(?:www\.)?x\.com\/(?:messages|i\/chat)(?:\/|$)/i, 'X DMs, X chat, X messages'],
  [/^https?:\/\/portal\.anthropic\.com\//i, 'Anthropic portal, Mythos, CVP'],
]

/** Drops an unread count. A browser titles an untitled page with its whole address, which is not kept. */
function cleanTitle(raw: string): string {
  const title = oneLine(raw, 4 * TITLE_MAX).replace(/^\(\d+\+?\) /, '')
  // Empties "a.com/p?code=77" but keeps "Node.js", which has no slash, question mark or hash after
  // the dot.
  if (/^[^\s/]+\.[^\s/]+[/?#]\S*$|:\/\//.test(title)) return ''
  // Masking comes before the cut; otherwise a secret cut at the limit could lose its recognisable
  // shape and stay in part.
  return cutCharsSafe(maskSecrets(title, REDACTED), TITLE_MAX)
}

function pageRow(row: HistoryRow) {
  const address = sanitizeHistoryUrl(row.url)
  const title = address ? cleanTitle(row.title ?? '') : ''
  // Checks `parts` and not `url`, which may have lost a long query that marks a search.
  if (!address || isExcludedPage(address.parts, title)) return null
  const { url, parts } = address
  const aliases = SEMANTIC_ALIASES.find(([pattern]) => pattern.test(url))?.[1]
  const pathBoost = parts.pathname === '/' ? 0.85 : 1.25
  // An alias replaces the path's boost; the two are not multiplied.
  const boost = aliases ? 2.5 : pathBoost
  return { ...row, url, title, aliases, boost, host: parts.hostname, visits: Math.max(1, row.visits) }
}

/** One link for each of the pages that the user visits most, with a limit for each host. */
export async function pagesFromHistory(rows: readonly HistoryRow[]): Promise<FactDraft[]> {
  const pages = mergeByAddress(await mapRows(rows, pageRow), (a, b) => a + b)
  // Age counts from the newest page, not from the clock. The 0 keeps an empty list from giving
  // -Infinity.
  const newest = Math.max(0, ...pages.map(({ last }) => last))
  const ranked = await mapRows(pages, (page) => {
    const recency = 0.5 ** ((newest - page.last) / HALF_LIFE_MS)
    // A titled page with 3 visits, 14 days older than the newest, gets 2 × 0.5 × 1.25 × 1.15 ≈
    // 1.44.
    return { page, rank: Math.log2(1 + page.visits) * recency * page.boost * (page.title ? 1.15 : 1) }
  })
  ranked.sort((a, b) => b.rank - a.rank || a.page.url.localeCompare(b.page.url))
  // Grouping keeps the ranked order, so the sort must come first for each slice to hold a host's
  // best pages.
  const byHost = [...Map.groupBy(ranked, ({ page }) => page.host).values()]
  const kept = new Set(byHost.flatMap((ofHost) => ofHost.slice(0, PAGES_PER_HOST_MAX)))
  return ranked
    .filter((row) => kept.has(row))
    .slice(0, PAGES_MAX)
    .map(({ page: { url, title, aliases, host, browser, visits, last } }) => {
      const details = { browser, visits, last_visit: dayOf(last), last_ms: last || undefined }
      const attrs = { url, title, aliases, host, for: 'page the user visited', ...details }
      return { id: `link:${url}`, kind: 'link', attrs }
    })
}
