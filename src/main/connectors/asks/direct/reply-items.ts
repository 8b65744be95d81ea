import { isPlainObject, numberOr, parseJson } from '../../../../shared/util/json.ts'
import { unfenced } from '../../paging/fenced-text.ts'
import { hasMoreAfter, listAt, listPath } from '../../paging/next-page.ts'

export interface ReplyItems {
  items: unknown[]
  /** Whether the list goes on, when the reply says so. */
  more?: boolean | undefined
}

/** A service that doesn't say whether its list goes on often gives 10, 20, 50 or 100 items of a longer one. */
export function isWholeList({ items, more }: ReplyItems, limit: unknown): boolean {
  if (more !== undefined) return !more
  return typeof limit === 'number' ? items.length < limit : items.length === 0 || items.length % 10 !== 0
}

const TOTAL_KEYS = ['total_count', 'totalCount', 'total_results', 'totalResults', 'total_items', 'totalItems']

/** GitHub tells only by the total that a search has more results than its page. */
const countsMore = (page: unknown, items: readonly unknown[]): boolean =>
  isPlainObject(page) && TOTAL_KEYS.some((key) => numberOr(page[key], 0) > items.length)

/** Reads the list that a reply holds. */
export function pageItems(text: string): ReplyItems | undefined {
  const page = parseJson(unfenced(text))
  if (Array.isArray(page)) return { items: page }
  const path = listPath(page)
  const items = path && listAt(page, path)
  return items && { items, more: countsMore(page, items) || hasMoreAfter(page, items) }
}
