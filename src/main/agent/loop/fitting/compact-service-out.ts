import { cutWithNote, ellipsize } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, parseJson } from '../../../../shared/util/json.ts'

const FIELD_MAX = 200
const NAMES_MAX = 5
const FENCED_BODY_MIN = 200
const ID_KEYS = ['id', 'identifier', 'key', 'number']
const CORE_KEYS = [
  ...ID_KEYS,
  'title name subject summary state status priority assignee from start end date due location',
  // Messages, mails, tasks and contacts say nothing without these.
  'text snippet user at received to group dueDateTime names phoneNumbers emailAddresses',
  // An appointment that the user has declined, or that is marked as free, takes no time.
  'availability my_status',
].flatMap((keys) => keys.split(' '))
const KEEP_KEYS = [...CORE_KEYS, 'url', 'updatedAt', 'labels']
const DROP_KEYS = /^(?:__typename|node_id|etag|cursor)$|avatar|icon|thumbnail/i
/** Calendars put the time of an event into "dateTime" or "date", and may have only the address of a guest. */
const NAMING_KEYS = ['name', 'displayName', 'label', 'title', 'value', 'dateTime', 'date', 'email']

type Scalar = string | number | boolean | undefined

/** Separates the tags of an untrusted-data block from its body. A text without them is all body. */
export function splitFence(text: string): { open: string; body: string; close: string } {
  const open = /^\s*<untrusted_data-[a-z\d]+[^>]*>\s*/i.exec(text)?.[0]
  const closeAt = text.lastIndexOf('</untrusted_data-')
  if (!open || closeAt < open.length || !/^<\/untrusted_data-[a-z\d]+>\s*$/i.test(text.slice(closeAt)))
    return { open: '', body: text, close: '' }
  const body = text.slice(open.length, closeAt).trimEnd()
  return { open, body, close: text.slice(open.length + body.length) }
}

const isShown = (value: Scalar) => value !== undefined && value !== ''

function scalarOf(value: unknown): Scalar {
  if (typeof value === 'number' || typeof value === 'boolean') return value
  if (typeof value === 'string') return ellipsize(value, FIELD_MAX)
  if (Array.isArray(value)) {
    // A text that is partly bold or a link comes in parts.
    const parts = value.flatMap((each) => asObject(each)?.plain_text ?? [])
    if (parts.length > 0) return scalarOf(parts.join(''))
    const names = value.map(scalarOf).filter(isShown)
    const shown = names.length > NAMES_MAX ? [...names.slice(0, NAMES_MAX), '…'] : names
    return ellipsize(shown.join(', '), FIELD_MAX) || undefined
  }
  const fields = asObject(value)
  if (!fields) return undefined
  // Some calendars write a time without its offset, and name the zone beside it.
  if (typeof fields.timeZone === 'string' && /T[\d:.]+$/.test(String(fields.dateTime)))
    return `${fields.dateTime} ${fields.timeZone}`
  const name = NAMING_KEYS.map((key) => fields[key]).find((each) =>
    ['string', 'number'].includes(typeof each),
  )
  if (name !== undefined) return scalarOf(name)
  const { type, start, end, nodes } = fields
  if (typeof start === 'string') return scalarOf(typeof end === 'string' ? `${start} – ${end}` : start)
  // As in { type: 'number', number: 5 }.
  const typed = typeof type === 'string' ? fields[type] : undefined
  return scalarOf(typed ?? (Array.isArray(nodes) ? nodes : undefined))
}

const saysMoreThanIds = (fields: JsonObject) =>
  CORE_KEYS.some((key) => key in fields && !ID_KEYS.includes(key))

/** Some services keep the data of a record apart from its id. */
function withLiftedData(item: unknown): unknown {
  const entry = asObject(item)
  if (!entry || saysMoreThanIds(entry)) return item
  return ['fields', 'properties'].reduce((lifted, key) => {
    const { [key]: data, ...own } = lifted
    return asObject(data) ? { ...asObject(data), ...own } : lifted
  }, entry)
}

function slimItem(item: unknown, keys?: readonly string[]): unknown {
  // A row of a table, whose columns have no other names than their places.
  if (Array.isArray(item)) return item.map((cell) => scalarOf(cell) ?? '')
  const fields = asObject(item)
  if (!fields) return scalarOf(item)
  // The rows of a table may have none of the known names, or only an id.
  const known = keys && saysMoreThanIds(fields) ? keys : [...KEEP_KEYS, ...Object.keys(fields)]
  const kept = known.filter((key) => !DROP_KEYS.test(key))
  return Object.fromEntries(
    kept.map((key) => [key, scalarOf(fields[key])] as const).filter(([, value]) => isShown(value)),
  )
}

/** An entry with other fields may keep what this one has lost, so each is compared with itself. */
function lostFields(item: unknown, slimmed: unknown): string[] {
  const kept = asObject(slimmed) ?? {}
  return Object.keys(asObject(slimItem(item)) ?? {}).filter((name) => !(name in kept))
}

function mainList(value: unknown): unknown[] {
  if (Array.isArray(value)) return value
  return Object.values(asObject(value) ?? {})
    .map(mainList)
    .reduce((longest, list) => (list.length > longest.length ? list : longest), [])
}

/** The length of the texts that are in no list. */
function textLength(value: unknown): number {
  if (typeof value === 'string') return value.length
  if (Array.isArray(value)) return 0
  return Object.values(asObject(value) ?? {}).reduce<number>((sum, each) => sum + textLength(each), 0)
}

/** The plain values and the paging facts that stand beside the list. */
function extrasOf(value: unknown): JsonObject {
  const extras = Object.entries(asObject(value) ?? {}).flatMap(([key, entry]): [string, unknown][] => {
    if (typeof entry !== 'object') return [[key, scalarOf(entry)]]
    const { hasNextPage, endCursor } = asObject(entry) ?? {}
    return hasNextPage === undefined && endCursor === undefined ? [] : [[key, { hasNextPage, endCursor }]]
  })
  return Object.fromEntries(extras)
}

/** Returns the largest number from `least` to `most` that fits. `least` is returned without a try. */
function largestFitting(least: number, most: number, isFitting: (size: number) => boolean): number {
  let [fits, highest] = [least, most]
  while (fits < highest) {
    const middle = Math.ceil((fits + highest) / 2)
    if (isFitting(middle)) fits = middle
    else highest = middle - 1
  }
  return fits
}

function compactJson(text: string, limit: number): string | undefined {
  const value = parseJson(text)
  if (value === undefined) return undefined
  const withTexts = (max: number) =>
    JSON.stringify(value, (_key, each: unknown) => (typeof each === 'string' ? cutWithNote(each, max) : each))
  // Where shorter texts are enough, as in a thread of long mails, everything else stays.
  if (withTexts(FIELD_MAX).length <= limit)
    return withTexts(largestFitting(FIELD_MAX, limit, (max) => withTexts(max).length <= limit))

  const found = mainList(value)
  if (found.length === 0) return undefined
  // A short list inside a long item, such as the recipients of a mail, is not the result.
  if (JSON.stringify(found).length < textLength(value)) return undefined
  const list = found.map(withLiftedData)
  // The text may have been shortened here before.
  const { total_in_result, shown: _shown, not_shown: _notShown, fields_left_out, ...extras } = extrasOf(value)
  const total = typeof total_in_result === 'number' ? total_in_result : list.length
  let items: unknown[] = []
  let leftOut = ''
  const render = (entries: unknown[]) =>
    JSON.stringify({
      total_in_result: total,
      shown: entries.length,
      not_shown: total - entries.length || undefined,
      ...extras,
      fields_left_out: leftOut || undefined,
      items: entries,
    })

  for (const keys of [undefined, KEEP_KEYS, CORE_KEYS]) {
    items = list.map((item) => slimItem(item, keys))
    const missing = new Set(list.flatMap((item, at) => lostFields(item, items[at])))
    leftOut = ellipsize([fields_left_out, ...missing].filter(Boolean).join(', '), FIELD_MAX)
    const whole = render(items)
    if (whole.length <= limit) return whole
  }
  const renderFirst = (count: number) => render(items.slice(0, count))
  return renderFirst(largestFitting(0, list.length, (count) => renderFirst(count).length <= limit))
}

/** Shortens a service's reply to the limit: long texts in it with a note at their end, and a list by whole entries. */
export function compactServiceOut(text: string, limit: number): string {
  if (text.length <= limit) return text
  const { open, body, close } = splitFence(text)
  const room = Math.max(FENCED_BODY_MIN, limit - open.length - close.length)
  // Cut inside the fence: without its closing tag, what follows would read as outside data too.
  return open + cutWithNote(compactJson(body, room) ?? body, room) + close
}
