import { isPlainObject, type JsonObject } from '../../../shared/util/json.ts'

const names = (list: string): readonly string[] => list.split(/\s+/)

export const MORE_FLAG = names(
  `has_more hasMore hasNextPage has_next_page has_next hasNext more_results moreResults more_available moreAvailable
  has_more_results hasMoreResults incomplete_results incompleteResults truncated is_truncated isTruncated more`,
)
/** A reply holds one of these only when there is a next page. */
const NEXT_ONLY = names(
  `next_cursor nextCursor next_page_token nextPageToken next_token nextToken next_page_cursor nextPageCursor
  next_start_cursor nextStartCursor next_url nextUrl nextPageUrl next_page_url nextLink next_link @odata.nextLink
  continuation_token continuationToken`,
)
/** Others hold the cursor of the last item, also on the last page. */
export const CURSOR_KEYS = [
  ...NEXT_ONLY,
  ...names('endCursor end_cursor cursor next after page_token pageToken'),
]

const NEXT_OFFSET = ['next_offset', 'nextOffset'] as const
const NEXT_NUMBER = ['next_page', 'nextPage'] as const

const ARGS = {
  cursor: names(
    `cursor after start_cursor startCursor page_token pageToken next_cursor nextCursor next_token nextToken
    next_page_token nextPageToken page_cursor pageCursor after_cursor afterCursor continuation_token continuationToken
    starting_after startingAfter`,
  ),
  after_id: names('starting_after startingAfter after_id afterId after last_id lastId since_id'),
  offset: names('offset skip start start_at startAt start_index startIndex from'),
  page: names('page page_number pageNumber page_num pageNum pageno'),
}

export interface NextPage {
  kind: keyof typeof ARGS
  value: string | number
}

const MAX_CURSOR_CHARS = 2000

/** The list's place in the page, or undefined when it has none: the longest list of objects, at most two keys deep. */
export function listPath(page: unknown): string[] | undefined {
  if (!isPlainObject(page)) return undefined
  const candidates = Object.entries(page).flatMap(([key, value]) => [
    { path: [key], value },
    ...(isPlainObject(value)
      ? Object.entries(value).map(([inner, each]) => ({ path: [key, inner], value: each }))
      : []),
  ])
  let longest: { path: string[]; length: number } | undefined
  for (const { path, value } of candidates) {
    if (!Array.isArray(value) || value.length === 0 || !value.every(isPlainObject)) continue
    if (value.length > (longest?.length ?? 0)) longest = { path, length: value.length }
  }
  if (longest) return longest.path
  const direct = Object.keys(page).find((key) => Array.isArray(page[key]))
  return direct === undefined ? undefined : [direct]
}

export function listAt(page: unknown, path: readonly string[]): unknown[] | undefined {
  const value = path.reduce<unknown>((each, key) => (isPlainObject(each) ? each[key] : undefined), page)
  return Array.isArray(value) ? value : undefined
}

function lastId(items: readonly unknown[]): string {
  const last = items.at(-1)
  return isPlainObject(last) && typeof last.id === 'string' ? last.id : ''
}

/** What a page says of the next one. `items` is the page's list. */
export function nextPage(page: unknown, items: readonly unknown[]): NextPage | undefined {
  if (!isPlainObject(page)) return undefined
  for (const place of [page, ...Object.values(page).filter(isPlainObject)]) {
    const flag = MORE_FLAG.map((key) => place[key]).find((value) => typeof value === 'boolean')
    if (flag === false) return undefined
    const cursorKey = CURSOR_KEYS.find((key) => {
      const value = place[key]
      return typeof value === 'string' && value !== '' && value.length <= MAX_CURSOR_CHARS
    })
    if (cursorKey && (flag || NEXT_ONLY.includes(cursorKey)))
      return { kind: 'cursor', value: place[cursorKey] as string }
    if (flag && lastId(items)) return { kind: 'after_id', value: lastId(items) }
    const numberIn = (keys: readonly string[]) => keys.map((key) => place[key]).find(Number.isFinite)
    const offset = numberIn(NEXT_OFFSET)
    if (offset !== undefined) return { kind: 'offset', value: offset as number }
    const number = numberIn(NEXT_NUMBER)
    if (number !== undefined) return { kind: 'page', value: number as number }
  }
  return undefined
}

/**
 * Whether more items exist after the page, also when it doesn't say how to ask for them. Undefined when the page says
 * nothing about it.
 */
export function hasMoreAfter(page: unknown, items: readonly unknown[]): boolean | undefined {
  if (nextPage(page, items)) return true
  if (!isPlainObject(page)) return undefined
  const places = [page, ...Object.values(page).filter(isPlainObject)]
  const flags = places.flatMap((place) =>
    MORE_FLAG.map((key) => place[key]).filter((value) => typeof value === 'boolean'),
  )
  if (flags.length > 0) return flags[0] === true
  return places.some((place) => NEXT_ONLY.some((key) => place[key] === null)) ? false : undefined
}

/** The argument with which a tool is asked for the next page. */
export function pagingArg({ kind }: NextPage, schema: JsonObject | undefined): string | undefined {
  const properties = schema?.properties
  return isPlainObject(properties) ? ARGS[kind].find((name) => Object.hasOwn(properties, name)) : undefined
}

/** Removes every sign of a further page, after the pages were merged. */
export function closePaging(page: JsonObject): void {
  for (const place of [page, ...Object.values(page).filter(isPlainObject)]) {
    for (const key of MORE_FLAG) if (typeof place[key] === 'boolean') place[key] = false
    for (const key of CURSOR_KEYS) if (typeof place[key] === 'string') place[key] = null
    for (const key of [...NEXT_OFFSET, ...NEXT_NUMBER]) if (typeof place[key] === 'number') place[key] = null
  }
}
