/*
 * Builds the SQL that reads each kind of history database. The kinds differ in tables and clocks,
 * but their queries return the same column names with times in Unix milliseconds, so callers can
 * treat the results alike.
 */
import type { HistoryKind } from './files.ts'

export const HISTORY_WINDOW_DAYS = 60
const PAGES_PER_LIST = 1500
const VISITS_MAX = 8000

// Times are converted in SQL, because Chromium's are too large for a JavaScript number.
const firefoxMs = (column: string) => `${column} / 1000`
/**
 * Microseconds become milliseconds, then the zero moves to the Unix epoch: 11644473600001000 gives
 * 1.
 */
const chromiumMs = (column: string) => `${column} / 1000 - 11644473600000`
/**
 * Seconds with a fraction become whole milliseconds: 5.5 gives 978307205500.
 */
const safariMs = (column: string) => `CAST((${column} + 978307200) * 1000 AS INTEGER)`

const SAFARI_TABLES = 'history_items JOIN history_visits ON history_item = history_items.id'

/**
 * `pages` and `visits` end where more SQL can follow, and each list gets one `?`. Safari's `last`
 * is an aggregate, so it is filtered in HAVING and not in WHERE.
 */
const QUERIES: Record<HistoryKind, { pages: string; frequency: string; visits: string }> = {
  firefox: {
    pages: `SELECT url, title, visit_count AS visits, ${firefoxMs('last_visit_date')} AS last FROM moz_places
      WHERE visit_count > 0 AND last > ?`,
    frequency: 'frecency',
    visits: `SELECT url, ${firefoxMs('visit_date')} AS at
      FROM moz_historyvisits JOIN moz_places ON place_id = moz_places.id`,
  },
  chromium: {
    pages: `SELECT url, title, visit_count AS visits, ${chromiumMs('last_visit_time')} AS last FROM urls
      WHERE visit_count > 0 AND last > ?`,
    frequency: 'visit_count',
    visits: `SELECT urls.url, ${chromiumMs('visit_time')} AS at FROM visits JOIN urls ON visits.url = urls.id`,
  },
  safari: {
    pages: `SELECT url, max(title) AS title, visit_count AS visits, ${safariMs('max(visit_time)')} AS last
      FROM ${SAFARI_TABLES} GROUP BY history_items.id HAVING last > ?`,
    frequency: 'visit_count',
    visits: `SELECT url, ${safariMs('visit_time')} AS at FROM ${SAFARI_TABLES}`,
  },
}

/** The statements for the frequent pages, the recent pages and the visits. Each takes the earliest time. */
export function historyStatements(kind: HistoryKind): string[] {
  // A page can be in both the frequent and the recent list.
  const { pages, frequency, visits } = QUERIES[kind]
  return [
    `${pages} ORDER BY ${frequency} DESC, last DESC LIMIT ${PAGES_PER_LIST}`,
    `${pages} ORDER BY last DESC LIMIT ${PAGES_PER_LIST}`,
    `${visits} WHERE at > ? ORDER BY at DESC LIMIT ${VISITS_MAX}`,
  ]
}
