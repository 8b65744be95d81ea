import { domainToUnicode } from 'node:url'
import { capitalised } from '../../../shared/util/words.ts'
import { dayOf, type FactDraft } from '../facts/fact.ts'
import { DAY_MS } from '../readers/reader.ts'
import { isWebPage } from './addresses.ts'
import { isExcludedHost, siteIdentity } from './hosts.ts'
import { type HistoryRow, mapRows } from './rows.ts'

const VISITS_MIN = 3
const SITES_MAX = 80
const TITLES_MAX = 40
const HALF_LIFE_MS = 30 * DAY_MS

/** The value with the greatest sum of weights; the first one seen on a tie. */
export function heaviest<Item, Value>(
  items: readonly Item[],
  pick: (item: Item) => Value | undefined,
  weightOf: (item: Item) => number = () => 1,
): Value | undefined {
  const sums = new Map<Value, number>()
  for (const item of items) {
    const value = pick(item)
    if (value !== undefined) sums.set(value, (sums.get(value) ?? 0) + weightOf(item))
  }
  return [...sums].sort(([, a], [, b]) => b - a)[0]?.[0]
}

/** The label as the titles write it: "GitHub" for "github". */
function spell(label: string, titles: readonly string[]): string {
  const words = titles.flatMap((title) => title.slice(0, 200).match(/[a-z\d-]+/gi) ?? [])
  const spelling = (word: string) => (word !== label && word.toLowerCase() === label ? word : undefined)
  return heaviest(words, spelling) ?? capitalised(domainToUnicode(label))
}

function siteRow(row: HistoryRow) {
  const url = URL.parse(row.url)
  const site = url && isWebPage(url) && !isExcludedHost(url.hostname) && siteIdentity(url.hostname)
  return site ? { ...row, ...site, host: url.hostname, visits: Math.max(1, row.visits) } : null
}

/** One link for each site that the user visits often. Recency counts from the newest visit, not from now. */
export async function sitesFromHistory(rows: readonly HistoryRow[]): Promise<FactDraft[]> {
  const sites = [...Map.groupBy(await mapRows(rows, siteRow), ({ key }) => key)].map(([key, pages]) => ({
    key,
    pages,
    visits: pages.reduce((sum, page) => sum + page.visits, 0),
    last: Math.max(...pages.map(({ last }) => last)),
  }))
  const newest = Math.max(0, ...sites.map(({ last }) => last))
  const ranked = sites
    .filter(({ visits }) => visits >= VISITS_MIN)
    .map((site) => ({
      ...site,
      rank: Math.log2(1 + site.visits) * 0.5 ** ((newest - site.last) / HALF_LIFE_MS),
    }))
    .sort((a, b) => b.rank - a.rank || a.key.localeCompare(b.key))
  return ranked.slice(0, SITES_MAX).map(({ key, pages, visits, last }) => {
    const mostVisited = (field: 'host' | 'browser') =>
      heaviest(
        pages,
        (page) => page[field],
        (page) => page.visits,
      )
    const url = `https://${mostVisited('host')}`
    const name = pages[0]?.name ?? spell(key, pages.flatMap(({ title }) => title || []).slice(0, TITLES_MAX))
    const details = { browser: mostVisited('browser'), visits, last_visit: dayOf(last) }
    return { id: `link:${url}`, kind: 'link', attrs: { url, name, for: 'site the user visits', ...details } }
  })
}
