/*
 * Turns JSON of unknown shape into the lines of a card. The search goes down through lists and
 * records until it meets a record with a title and something to identify it by; that record
 * becomes an item, and its inside is not searched. The lists of field names are tried in order, so
 * moving a name changes which field wins. Repetitions are left in by the search and dropped by a
 * separate step that callers run afterwards.
 */
import { secureAddress } from '../../../shared/answers/addresses.ts'
import type { ResultItem } from '../../../shared/connectors/result-card.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { cellText } from './cell-text.ts'
import { cleanText } from './clean-text.ts'
import { titleOf } from './title.ts'

const MAX_SUBTITLE_CHARS = 80
const MAX_DEPTH = 4
const MAX_LIST = 50

const keys = (list: string) => list.split(/\s+/)

/** Addresses of pages come before those of interfaces. */
export const URL_KEYS: readonly string[] = keys(
  `html_url web_url webUrl webViewLink htmlLink permalink public_url app_url hosted_invoice_url short_url link url href
  uri`,
)
const TITLE_KEYS = keys(
  `title subject name summary displayName display_name full_name fullName headline label product_name filename fileName
  file_name content text email user_email`,
)
const STATUS_KEYS = keys('status state stage payment_status dealstage')
const WHEN_KEYS = keys(
  `due dueDate due_date due_on start startTime start_time date closeDate closedate receivedDateTime updatedAt updated_at
  modifiedTime last_edited_time createdAt created_at created createdTime timestamp`,
)
const KEY_KEYS = keys('identifier key number short_id shortId order_number reference id')
/** "LIN-42", "INV-0007". */
const HUMAN_KEY = /^#?[A-Z][A-Z\d]{0,9}-\d{1,7}$/i
const MAX_KEY_NUMBER = 1e7

/** The first safe link of a record. */
export const linkOf = (record: JsonObject): string =>
  URL_KEYS.map((key) => secureAddress(record[key])).find(Boolean) ?? ''

/** The identifier by which people know a record, such as "LIN-42" or "#17". */
function humanKey(record: JsonObject): string {
  for (const key of KEY_KEYS) {
    const value = record[key]
    if (typeof value === 'string' && HUMAN_KEY.test(value)) return value
    // A number under `id` is skipped, while a text there counts if it looks like "LIN-42". So
    // `number: 17` gives "#17", and `id: 17` gives nothing.
    if (key !== 'id' && Number.isInteger(value) && Number(value) > 0 && Number(value) < MAX_KEY_NUMBER)
      return `#${value}`
  }
  return ''
}

function recordTitle(record: JsonObject): string {
  const named = TITLE_KEYS.map((key) => titleOf(record[key])).find(Boolean)
  if (named) return named
  const properties = Object.values(asObject(record.properties) ?? {})
  // Pages of a database keep their title in a property of any name, so the property is found by
  // its `title` list.
  return titleOf(properties.find((property) => Array.isArray(asObject(property)?.title)))
}

const firstCell = (record: JsonObject, fields: readonly string[]) =>
  fields.map((field) => cellText(record[field], field)).find(Boolean) ?? ''

/** Reads a record as a line of a card, when it is one. */
export function itemFrom(record: JsonObject): ResultItem | undefined {
  const url = linkOf(record)
  const key = humanKey(record)
  // The key stands in for a missing title just where there is a link; a bare key makes no item.
  const title = recordTitle(record) || (url && key)
  if (!title || !(url || key || record.id)) return undefined
  // A key that already serves as the title is not repeated in the subtitle.
  const facts = [key === title ? '' : key, firstCell(record, STATUS_KEYS), firstCell(record, WHEN_KEYS)]
  return {
    title,
    ...presentFields({ subtitle: cleanText(facts.filter(Boolean).join(' · '), MAX_SUBTITLE_CHARS), url }),
  }
}

/** Collects the records that a value holds, without looking into them. */
export function collectRecords(value: unknown, depth = 0): { record: JsonObject; item: ResultItem }[] {
  // Each list or record entered costs one level, and each list is cut to its first 50 entries,
  // which bounds the work on large results.
  if (Array.isArray(value) && depth <= MAX_DEPTH)
    return value.slice(0, MAX_LIST).flatMap((each) => collectRecords(each, depth + 1))
  const record = asObject(value)
  if (!record || depth > MAX_DEPTH) return []
  const item = itemFrom(record)
  // Stopping at an item keeps its nested records, such as an assignee with a name and an id, from
  // becoming items of their own.
  return item ? [{ record, item }] : Object.values(record).flatMap((each) => collectRecords(each, depth + 1))
}

export const collectItems = (value: unknown): ResultItem[] => collectRecords(value).map(({ item }) => item)

/** The items without repetitions: two with the same link, or the same title where they have none, are one record. */
export function distinctItems(items: readonly ResultItem[]): ResultItem[] {
  const byIdentity = new Map<string, ResultItem>()
  for (const item of items) {
    // The first item of an identity stays, so callers put the items they prefer first.
    const identity = item.url ?? item.title
    if (!byIdentity.has(identity)) byIdentity.set(identity, item)
  }
  return [...byIdentity.values()]
}
