/*
 * Shrinks a page of a list so that the model reads short items instead of whole records. For a
 * single page, `compactListResult` finds the list, swaps in the shortened items and hands back the
 * full ones beside the text. `withCompactItems` does the swap, and `pageAll` uses it too for
 * merged pages.
 */
import type { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { isPlainObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'
import { wordSet } from '../../../shared/util/words.ts'
import { unwrap } from './fenced-text.ts'
import { hasMoreAfter, listAt, listPath } from './next-page.ts'

/** How many items of a list the model is shown. */
export const MODEL_ITEMS = 50
/**
 * Counts the closing ellipsis: a string of 201 characters becomes 199 and the ellipsis.
 */
export const MAX_FIELD_CHARS = 200
const MAX_NAMES = 5
const MAX_NAME_CHARS = 60

/**
 * Looked up for an item's own keys only, since a nested record is reduced to its name anyway.
 */
const BULKY_KEYS = wordSet(
  `description descriptionHtml descriptionText body body_html bodyHtml bodyText body_text html content contents markdown
  text_content raw raw_text blocks children history comments attachments reactions activities events changelog diff patch
  payload metadata avatarUrl avatar_url avatar icon image images thumbnail thumbnails gravatar_id permissions _links links
  embedding embeddings headers`,
)

/** The name of a nested record. */
const nameOf = (value: unknown): unknown =>
  isPlainObject(value)
    ? [value.name, value.title].find((each) => typeof each === 'string' && each)
    : undefined

/**
 * Gives undefined for what tells the model nothing, such as null or a record without a name, and
 * `compactItem` then drops the field.
 */
function compactValue(value: unknown): unknown {
  if (typeof value === 'number' || typeof value === 'boolean') return value
  if (typeof value === 'string')
    return value.length <= MAX_FIELD_CHARS ? value : `${cutCharsSafe(value, MAX_FIELD_CHARS - 1)}…`
  if (Array.isArray(value)) {
    // The cut comes before the filter, so a name in sixth place is not used even when the first
    // five entries have none.
    const names = value
      .slice(0, MAX_NAMES)
      .map((each) => (isPlainObject(each) ? each.name : each))
      .filter((name) => typeof name === 'string' && name !== '')
      .map((name) => cutCharsSafe(name as string, MAX_NAME_CHARS))
    return names.length > 0 ? names : undefined
  }
  const name = nameOf(value)
  return typeof name === 'string' ? cutCharsSafe(name, MAX_FIELD_CHARS) : undefined
}

/** Returns an item without its long and empty fields, and with the names of the records inside it. */
export function compactItem(item: unknown): unknown {
  if (!isPlainObject(item)) return item
  // Only undefined and the empty string are dropped here, so 0 and false stay.
  const fields = Object.entries(item)
    .filter(([key]) => !BULKY_KEYS.has(key))
    .map(([key, value]) => [key, compactValue(value)])
    .filter(([, value]) => value !== undefined && value !== '')
  return Object.fromEntries(fields)
}

/** Returns a copy of the page whose list holds the first items, each shortened. */
export function withCompactItems(
  page: JsonObject,
  path: readonly string[],
  items: readonly unknown[],
): JsonObject {
  // The list is replaced in place below, so without the copy the caller's page would lose its full
  // items.
  const copy = structuredClone(page)
  // `listPath` gives one or two keys, so the list sits in the page itself or one record below it.
  const holder = path.length > 1 ? (copy[path[0]!] as JsonObject) : copy
  holder[path.at(-1)!] = items.slice(0, MODEL_ITEMS).map(compactItem)
  return copy
}

/** Shortens a single page. Returns undefined when the body holds no list. */
export function compactListResult(
  first: string,
  firstBody: string,
  wrap?: typeof wrapUntrusted,
): { text: string; items: unknown[] } | undefined {
  const page = parseJson(firstBody)
  const path = listPath(page)
  const items = path && listAt(page, path)
  if (!items || !isPlainObject(page)) return undefined
  const compact = withCompactItems(page, path, items)
  if (items.length > MODEL_ITEMS) {
    // A page that says nothing of further ones gives undefined here, and so counts as complete.
    const complete = !hasMoreAfter(page, items)
    const more = complete ? '' : ` More exist. Say "at least ${items.length}".`
    compact.jarn_paging = {
      pages: 1,
      items: items.length,
      complete,
      note: `${items.length} items on this page, the first ${MODEL_ITEMS} listed here.${more}`,
    }
  }
  return { text: unwrap(first, wrap).rewrap(JSON.stringify(compact)), items }
}
