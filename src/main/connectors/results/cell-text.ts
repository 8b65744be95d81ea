import { webAddress } from '../../../shared/answers/addresses.ts'
import { asObject } from '../../../shared/util/json.ts'
import { cleanText } from './clean-text.ts'
import { isRichText, titleOf } from './title.ts'

const MAX_CELL_CHARS = 60
const MAX_DEPTH = 3
const MAX_LIST_CELLS = 6
const VALUE_KEYS =
  `name title label displayName display_name value filename email plain_text content start dateTime date`.split(
    ' ',
  )

/** UUIDs, hashes and the keys that services give their records. */
const ID_VALUE = new RegExp(
  `^(?:${[
    String.raw`[\da-fA-F]{8}-(?:[\da-fA-F]{4}-){3}[\da-fA-F]{12}`,
    String.raw`[a-z]{2,8}_(?=[A-Za-z]*\d)[A-Za-z\d]{10,}`,
    String.raw`(?=[A-Za-z]*\d)(?=\d*[A-Za-z])[A-Za-z\d]{16,}`,
    String.raw`(?=[A-Z]*\d)(?=\d*[A-Z])[A-Z\d]{9,}`,
  ].join('|')})$`,
)
const DATE = /^\d{4}-\d\d-\d\d(?:([T ])\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:?\d\d)?)?$/
const DATE_FIELD = /(?:^|[_a-z])(?:at|date|time|on|created|updated|modified|timestamp|due|start|end)$/i
/** Seconds and milliseconds since 1970 that lie between 2001 and 2100. */
const EPOCH_SECONDS = { from: 1e9, to: 4.1e9 }

export const looksLikeId = (value: unknown): boolean =>
  typeof value === 'string' && ID_VALUE.test(value.trim())

/** A date as people write it, or "" when the text is none. */
function dateCell(text: string): string {
  const [isDate, timeMark] = DATE.exec(text) ?? []
  const date = new Date(isDate ? text.replace(' ', 'T') : Number.NaN)
  if (Number.isNaN(date.getTime())) return ''
  const day = { year: 'numeric', month: 'short', day: 'numeric' } as const
  // A date without a time is the same day everywhere.
  return timeMark
    ? date.toLocaleString('en-US', { ...day, hour: 'numeric', minute: '2-digit' })
    : date.toLocaleDateString('en-US', { ...day, timeZone: 'UTC' })
}

function numberCell(value: number, field: string): string {
  if (!Number.isFinite(value)) return ''
  const seconds = value > EPOCH_SECONDS.to ? value / 1000 : value
  if (DATE_FIELD.test(field) && seconds > EPOCH_SECONDS.from && seconds < EPOCH_SECONDS.to)
    return dateCell(new Date(seconds * 1000).toISOString())
  return value.toLocaleString('en-US', { maximumFractionDigits: 2 })
}

/** What a table shows of a value; "" for what tells people nothing, such as ids and addresses. */
export function cellText(value: unknown, field = '', depth = 0): string {
  if (typeof value === 'string') {
    const text = value.trim()
    if (looksLikeId(text) || webAddress(text)) return ''
    return dateCell(text) || cleanText(text, MAX_CELL_CHARS)
  }
  if (typeof value === 'number') return numberCell(value, field)
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (depth >= MAX_DEPTH) return ''
  if (Array.isArray(value)) {
    if (isRichText(value)) return cleanText(titleOf(value), MAX_CELL_CHARS)
    const cells = value.slice(0, MAX_LIST_CELLS).map((each) => cellText(each, field, depth + 1))
    return cleanText(cells.filter(Boolean).join(', '), MAX_CELL_CHARS)
  }
  const record = asObject(value)
  if (!record) return ''
  // A field of a page database holds its value under the name of its type.
  const { type } = record
  if (typeof type === 'string' && Object.hasOwn(record, type)) return cellText(record[type], field, depth + 1)
  for (const key of VALUE_KEYS) {
    const cell = cellText(record[key], field, depth + 1)
    if (cell) return cell
  }
  return ''
}
