import { type FactDraft, firstOfEachId } from '../facts/fact.ts'
import { MINUTE_MS, type WorldReader } from '../readers/reader.ts'
import { pagesFromHistory } from './pages.ts'
import type { HistoryRow } from './rows.ts'
import { sitesFromHistory } from './sites.ts'

const TIMEOUT_MS = 8000
/** Leaves time to rank the pages of the browsers that have answered. */
const ROWS_WITHIN_MS = 6000

/** The sites, then the pages. A site and its root page are one fact. */
export async function historyFacts(rows: readonly HistoryRow[]): Promise<FactDraft[]> {
  const [sites, pages] = [await sitesFromHistory(rows), await pagesFromHistory(rows)]
  const titles = new Map(pages.map(({ id, attrs }) => [id, attrs.title]))
  const titled = sites.map((site) => ({
    ...site,
    attrs: { url: site.attrs.url, title: titles.get(site.id), ...site.attrs },
  }))
  return firstOfEachId([...titled, ...pages])
}

export const historyReader = (
  rowsOfAll: (timeoutMs: number) => Promise<HistoryRow[] | null>,
): WorldReader => ({
  source: 'browser-history',
  ttlMs: 5 * MINUTE_MS,
  timeoutMs: TIMEOUT_MS,
  async read() {
    const rows = await rowsOfAll(ROWS_WITHIN_MS)
    return rows && historyFacts(rows)
  },
})
