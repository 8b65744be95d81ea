import type { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import { isPlainObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'
import { MODEL_ITEMS, withCompactItems } from './compact-list.ts'
import { unwrap } from './fenced-text.ts'
import { closePaging, listAt, listPath, nextPage, pagingArg } from './next-page.ts'

export const MAX_PAGES = 20
export const MAX_ITEMS = 2000
export const MAX_PAGING_MS = 8000

export interface PagingStats {
  tool: string
  pages: number
  items: number
  /** The whole list was read. */
  complete: boolean
  ms: number
}

export interface PageAllOptions {
  tool: string
  /** The arguments of the first call. */
  input: JsonObject
  schema: JsonObject | undefined
  /** The first page, as the model would see it. */
  first: string
  /** Its whole text, when `first` had to be cut. */
  firstBody?: string | undefined
  signal?: AbortSignal
  now?: () => number
  wrap?: typeof wrapUntrusted
  /** Fetches another page. */
  call(input: JsonObject): Promise<string>
}

export interface WholeList {
  text: string
  stats: PagingStats
  items: unknown[]
}

function noteOf({ pages, items, complete }: Omit<PagingStats, 'tool' | 'ms'>): string {
  const listed = items > MODEL_ITEMS ? `, the first ${MODEL_ITEMS} listed here` : ''
  return complete
    ? `Jarn fetched all ${pages} pages: ${items} items in all${listed}. This is the whole set; do not fetch more pages.`
    : `Jarn fetched ${pages} pages (${items} items${listed}) and stopped at its limit; more exist. Say "at least ${items}". Do not fetch more pages.`
}

/**
 * Fetches the further pages of a list and merges them into the first. Returns undefined when there are none, or when
 * the tool can't be asked for them. A page that fails ends the list, which is then incomplete.
 */
export async function pageAll(options: PageAllOptions): Promise<WholeList | undefined> {
  const { tool, input, schema, signal, wrap, call, now = Date.now } = options
  const startedAt = now()
  const { body, rewrap } = unwrap(options.first.trim(), wrap)
  const first = parseJson(options.firstBody ?? body)
  const path = listPath(first)
  const firstItems = path && listAt(first, path)
  if (!firstItems || !isPlainObject(first)) return undefined
  let next = nextPage(first, firstItems)
  const argument = next && pagingArg(next, schema)
  if (!next || !argument) return undefined

  const items = [...firstItems]
  const seen = new Set([String(next.value)])
  let pages = 1
  let hasStalled = false
  while (
    next &&
    pages < MAX_PAGES &&
    items.length < MAX_ITEMS &&
    now() - startedAt < MAX_PAGING_MS &&
    !signal?.aborted
  ) {
    const reply = await call({ ...input, [argument]: next.value }).catch(() => '')
    const page = parseJson(unwrap(reply.trim()).body)
    const more = listAt(page, path)
    if (!more) break
    pages++
    const room = MAX_ITEMS - items.length
    items.push(...more.slice(0, room))
    next = nextPage(page, more)
    hasStalled = more.length > room || (next !== undefined && seen.has(String(next.value)))
    if (hasStalled) break
    if (next) seen.add(String(next.value))
  }

  const complete = !next && !hasStalled
  const merged = withCompactItems(first, path, items)
  closePaging(merged)
  const counts = { pages, items: items.length, complete }
  merged.jarn_paging = { ...counts, note: noteOf(counts) }
  return {
    text: rewrap(JSON.stringify(merged)),
    stats: { tool, ...counts, ms: Math.max(0, Math.round(now() - startedAt)) },
    items,
  }
}
