/*
 * Builds a small table from records whose fields are not known beforehand. Each record is first
 * reduced to a set of fields and a link, then every field name becomes a candidate column with one
 * cell per record. Columns that are mostly empty or tell people little fall away, one column is
 * chosen as the title, and the best of the rest follow it. Cells and rows are matched by position,
 * so the order of the shapes must not change in between.
 */
import type { ResultTable } from '../../../shared/connectors/result-card.ts'
import { asObject, isPlainObject, type JsonObject } from '../../../shared/util/json.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { capitalised, wordSet } from '../../../shared/util/words.ts'
import { cellText, looksLikeId } from './cell-text.ts'
import { linkOf, URL_KEYS } from './items.ts'
import { MAX_WALK_ITEMS } from './limits.ts'

const MAX_TABLE_COLUMNS = 3
const MAX_TABLE_ROWS = 5
const MAX_SHORT_CELL = 32
const MAX_DEPTH = 3
const MAX_COLUMN_NAME = 24

const SKIP_FIELD =
  /^(?:object|kind|type|etag|avatar|icon|cover|colou?r|locale|version|parent|permissions|archived|in_?trash|livemode|__typename|description|body|snippet|metadata)$|avatar|cents$|_?url$/i
const ID_FIELD = /(?:^|_)(?:u?u?id|guid|gid|hash|sha|cursor|token)s?$|[a-z](?:I[dD]|Guid|Token)s?$/
const TITLE_FIELDS = wordSet(
  'title name subject summary task issue displayname fullname product productname filename customer email useremail',
)
const PREFERRED_FIELDS =
  `status state stage priority assignee owner due duedate due_date start starttime date amount total price
  formatted_total_price total_formatted quantity email customer updatedat updated_at createdat created_at`.split(
    /\s+/,
  )

interface RecordShape {
  fields: JsonObject
  url: string
  /** The fields come from a container that holds nothing else. */
  isTyped: boolean
  /**
   * Name of the property that is declared as the title, where the container has one.
   */
  titleKey?: string
}

function recordShape(record: JsonObject): RecordShape | undefined {
  const url = linkOf(record)
  const { fields, cellValuesByFieldId, cellValuesByFieldName } = record
  // The first container present wins, and the fields around it, such as the record's own id, are
  // ignored.
  const typed = [fields, cellValuesByFieldId, cellValuesByFieldName].find(isPlainObject)
  if (typed) return { fields: typed, url, isTyped: true }
  const properties = asObject(record.properties)
  if (properties) {
    const titleKey = Object.keys(properties).find((key) => asObject(properties[key])?.type === 'title')
    return { fields: properties, url, isTyped: true, ...presentFields({ titleKey }) }
  }
  // Link fields are taken out because the row carries the link itself. A record that holds nothing
  // else gives no shape.
  const own = Object.entries(record).filter(([key]) => !URL_KEYS.includes(key))
  return own.length > 0 ? { fields: Object.fromEntries(own), url, isTyped: false } : undefined
}

/** Finds the longest list of records in a value. */
export function recordArray(value: unknown, depth = 0): JsonObject[] {
  // A list with even one entry that is not a plain object counts as empty. This check comes before
  // the depth limit, so a list found exactly at that depth is still used.
  if (Array.isArray(value)) return value.every(isPlainObject) ? value : []
  if (depth >= MAX_DEPTH) return []
  // Of two lists with the same length the earlier one stays, because only a longer one replaces
  // it.
  return Object.values(asObject(value) ?? {})
    .map((each) => recordArray(each, depth + 1))
    .reduce((longest: JsonObject[], list) => (list.length > longest.length ? list : longest), [])
}

/** "Due date" for "due_date" and "dueDate". */
const columnName = (field: string): string =>
  capitalised(
    field
      .replace(/([a-z])([A-Z])/g, '$1 $2')
      .replace(/_?formatted_?/i, ' ')
      .replace(/[_-]+/g, ' ')
      .trim()
      .toLowerCase(),
  ).slice(0, MAX_COLUMN_NAME)

/** Shows records as a table, where enough of them share short fields. */
export function recordTable(records: readonly JsonObject[]): ResultTable | undefined {
  const shapes = records.slice(0, MAX_WALK_ITEMS).flatMap((record) => recordShape(record) ?? [])
  if (shapes.length === 0) return undefined
  // The first record speaks for all: a title property under another name in later records is not
  // looked for.
  const titleKey = shapes[0]!.titleKey
  const names = [...new Set(shapes.flatMap(({ fields }) => Object.keys(fields)))]
  // When `price` and `formatted_price` both exist, the raw `price` is dropped and the formatted
  // one is shown, with "Price" as its heading.
  const isFormatted = (name: string) =>
    names.includes(`${name}_formatted`) || names.includes(`formatted_${name}`)
  const columns = names
    .filter(
      (name) =>
        name === titleKey ||
        !(
          SKIP_FIELD.test(name) ||
          ID_FIELD.test(name) ||
          looksLikeId(name) ||
          URL_KEYS.includes(name) ||
          isFormatted(name)
        ),
    )
    .map((name) => {
      const cells = shapes.map(({ fields }) => cellText(fields[name], name))
      const filled = cells.filter(Boolean)
      // Numbers do not count as text here, so a column of plain numbers can't become the title
      // through the last fallback below.
      const hasText = shapes.some(
        ({ fields }) => typeof fields[name] !== 'number' && cellText(fields[name], name),
      )
      return { name, cells, filled, hasText }
    })
  // A column must be filled in at least half of the records, rounded up: 4 of 7, or 1 of 2. The
  // minimum of 1 also means that a common column has a filled cell, so the average length below
  // never divides by zero.
  const half = Math.max(1, Math.ceil(shapes.length / 2))
  const common = columns.filter(({ filled }) => filled.length >= half)
  // A declared title is looked up among all columns, even if it is mostly empty; the two fallbacks
  // need a common column.
  const title =
    columns.find(({ name }) => name === titleKey) ??
    common.find(({ name }) => TITLE_FIELDS.has(name.toLowerCase().replace(/[ _]/g, ''))) ??
    common.find(({ hasText }) => hasText)
  if (!title) return undefined

  const place = (name: string) => {
    const index = PREFERRED_FIELDS.indexOf(name.toLowerCase().replaceAll(' ', ''))
    // Names that are not preferred share the last place, and the stable sort leaves them in the
    // order in which the records gave them.
    return index < 0 ? PREFERRED_FIELDS.length : index
  }
  // The average over the filled cells decides, so one long cell does not exclude a column of short
  // ones.
  const isShort = (cells: readonly string[]) => cells.join('').length / cells.length <= MAX_SHORT_CELL
  const others = common
    .filter((column) => column !== title && isShort(column.filled))
    .sort((a, b) => place(a.name) - place(b.name))
    .slice(0, MAX_TABLE_COLUMNS - 1)
  const isTyped = shapes.every((shape) => shape.isTyped)
  // Loose JSON needs a title and two more columns to count as a table. Fields from a typed
  // container are shown even with the title alone.
  if (!isTyped && others.length < MAX_TABLE_COLUMNS - 1) return undefined

  const shown = [title, ...others]
  const rows = shapes.slice(0, MAX_TABLE_ROWS).map(({ url }, row) => ({
    cells: shown.map(({ cells }, column) => cells[row] || (column === 0 ? 'Untitled' : '')),
    ...presentFields({ url }),
  }))
  // The remainder is counted from all records given, not from the shapes: 30 records with 5 rows
  // give 25 more.
  return {
    columns: shown.map(({ name }) => columnName(name)),
    rows,
    more: Math.max(0, records.length - rows.length),
  }
}
