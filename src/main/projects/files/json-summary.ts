import { ellipsize } from '../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'

const FIELDS_MAX = 6
const FIELDS_MIN = 2
const ROWS_FOR_NAMES = 50
const ROWS_FOR_REPEATS = 20
const HEADER_ROOM = 300
const END_ROOM = 200
const VALUE_MAX = 120

interface Row {
  key: string
  fields: JsonObject
}

const isNested = (value: unknown): value is object => typeof value === 'object' && value !== null

function rowsOf(value: unknown): Row[] {
  if (Array.isArray(value))
    return value.map((each, index) => ({
      key: String(index + 1),
      fields: isNested(each) ? { ...each } : { value: each },
    }))
  return Object.entries(asObject(value) ?? {}).map(([key, each]) => ({
    key,
    fields: asObject(each) ?? { value: each },
  }))
}

function scalar(value: unknown): string {
  if (value === undefined) return ''
  if (Array.isArray(value)) return `[${value.length}]`
  if (isNested(value)) return '{…}'
  return ellipsize(String(value).replace(/\s+/g, ' '), VALUE_MAX)
}

function fieldsOf(rows: readonly Row[]): string[] {
  const names = new Set(rows.slice(0, ROWS_FOR_NAMES).flatMap(({ fields }) => Object.keys(fields)))
  const repeatsKey = ({ key, fields }: Row, name: string): boolean => {
    const value = fields[name]
    return typeof value === 'string' && value !== key && value.includes(key)
  }
  return [...names]
    .filter((name) => !rows.every(({ fields }) => isNested(fields[name])))
    .filter((name) => !rows.slice(0, ROWS_FOR_REPEATS).every((row) => repeatsKey(row, name)))
    .slice(0, FIELDS_MAX)
}

/** One line for each entry of a long JSON output. Undefined for a text that fits, or that is no JSON. */
export function summarizeJsonOutput(text: string, limit: number): string | undefined {
  const json = text.trim()
  if (json.length <= limit || !/^[[{]/.test(json)) return undefined
  const value = parseJson(json)
  const rows = rowsOf(value)
  if (rows.length === 0) return undefined

  const fields = fieldsOf(rows)
  const render = () =>
    rows.map((row) => `${row.key}: ${fields.map((name) => `${name}=${scalar(row.fields[name])}`).join(', ')}`)
  let lines = render()
  const length = () => lines.reduce((sum, line) => sum + line.length + 1, HEADER_ROOM)
  while (fields.length > FIELDS_MIN && length() > limit) {
    fields.pop()
    lines = render()
  }

  let body = ''
  let taken = 0
  for (const line of lines) {
    if (body.length + line.length + 1 + END_ROOM > limit) break
    body += `${line}\n`
    taken++
  }
  const kind = Array.isArray(value) ? 'items' : 'entries'
  const end =
    taken === rows.length
      ? ''
      : ` up to ${taken}; ${rows.length - taken} more were cut for length. Rerun with a filter for the rest`
  return `[JSON output with ${rows.length} ${kind}, shown as one line each (fields: ${fields.join(', ') || 'value'}). Every entry is listed${end}.]\n${body.trimEnd()}`
}
