/*
 * Rebuilds the list of a task's searches from stored data of unknown shape. Each row is checked
 * field by field, and a row that lacks something essential is dropped without failing the rest.
 */
import type { TaskSearch } from '../../../../shared/tasks/task.ts'
import { asObject, oneOf, textOr } from '../../../../shared/util/json.ts'
import { SEARCHES_MAX } from '../../manager/track-search.ts'
import { backgroundSearchPage, normalizeSearchResults } from './search-pages.ts'

const STATUSES = ['searching', 'completed', 'failed', 'canceled'] as const
const ID_MAX = 100
const ERROR_MAX = 240

/**
 * Brings a readable time into ISO form; anything else gives undefined, where `toISOString` would
 * throw on an invalid date.
 */
const timeOf = (value: unknown): string | undefined => {
  const at = typeof value === 'string' ? Date.parse(value) : Number.NaN
  return Number.isNaN(at) ? undefined : new Date(at).toISOString()
}

function restored(value: unknown): TaskSearch | undefined {
  const row = asObject(value) ?? {}
  // Query, engine and address are taken from this page when there is one, so they agree with each
  // other whatever the row says.
  const page = backgroundSearchPage(row.sourceUrl)
  const id = textOr(row.id, '').slice(0, ID_MAX)
  const status = oneOf(STATUSES, row.status)
  const startedAt = timeOf(row.startedAt)
  const completedAt = timeOf(row.completedAt)
  // A search by the service has no page.
  const query = page?.query ?? (row.sourceUrl === '' ? textOr(row.query, '') : '')
  // A row with a non-empty address that is no results page has an empty query by now and is
  // dropped too.
  if (!id || !status || !startedAt || !query) return undefined
  return {
    id,
    query,
    status,
    startedAt,
    engine: page?.engine ?? textOr(row.engine, ''),
    sourceUrl: page?.sourceUrl ?? '',
    results: normalizeSearchResults(row.results, page),
    ...(completedAt && { completedAt }),
    ...(typeof row.pageId === 'string' && { pageId: row.pageId.slice(0, ID_MAX) }),
    ...(row.resultsTruncated === true && { resultsTruncated: true }),
    ...(typeof row.error === 'string' && { error: row.error.slice(0, ERROR_MAX) }),
  }
}

/** Reads the searches of a stored task. Undefined when none of the rows is usable. */
export function restoreBackgroundSearches(stored: unknown): TaskSearch[] | undefined {
  // Keeps the last rows. The cut comes before the check, so unusable rows count towards the limit.
  const rows = Array.isArray(stored) ? stored.slice(-SEARCHES_MAX) : []
  const searches = rows.flatMap((row) => restored(row) ?? [])
  return searches.length > 0 ? searches : undefined
}
