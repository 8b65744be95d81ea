/*
 * Turns the raw output of a command-line tool into short text, and picks project ids out of it.
 * Both exported functions parse the output as JSON and go through its rows: one prints them as
 * key=value fields, the other searches them, nested records included, for a string that fits a
 * pattern. Output that isn't JSON is kept as text with its spaces collapsed, and yields no ids.
 */
import { isSecretName } from '../../../shared/redaction/scrub/shapes.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'

const MAX_ROWS = 60
const MAX_FIELD_CHARS = 60
const MAX_PLAIN_CHARS = 80
const UUID = /^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/i
/**
 * The order is the priority: a row whose slug and name both fit the pattern yields its slug. Keys
 * are compared in lower case, so nameWithOwner counts.
 */
const ID_KEYS = ['ref', 'namewithowner', 'slug', 'name', 'id']

/** The name of a nested record, as "owner=Ann". */
function nestedField(key: string, value: JsonObject): string | undefined {
  const [, name] =
    Object.entries(value).find(([each, text]) => /name/i.test(each) && typeof text === 'string') ?? []
  return name === undefined ? undefined : `${key}=${String(name).slice(0, MAX_FIELD_CHARS)}`
}

function rowLine(row: unknown): string {
  const record = asObject(row)
  if (!record) return String(row).slice(0, MAX_PLAIN_CHARS)
  return Object.entries(record)
    .flatMap(([key, value]) => {
      if (isSecretName(key) || value === null || value === undefined || Array.isArray(value)) return []
      const nested = asObject(value)
      if (nested) return nestedField(key, nested) ?? []
      return UUID.test(String(value)) ? [] : `${key}=${String(value).slice(0, MAX_FIELD_CHARS)}`
    })
    .join(' ')
}

/** The output of a tool in a short form: a line for each record, without ids, secrets and lists. */
export function compactOutput(output: string, limit = 1600): string {
  const text = output.trim()
  const value = parseJson(text)
  if (value === undefined) return cutCharsSafe(text.replace(/[^\S\n]+/g, ' '), limit)
  const rows = Array.isArray(value) ? value : [value]
  const lines = rows.slice(0, MAX_ROWS).map(rowLine).filter(Boolean).join('\n')
  // The note comes after the cut, so the result can be longer than the limit.
  const isCut = lines.length > limit || rows.length > MAX_ROWS
  return isCut ? `${cutCharsSafe(lines, limit)}\n(more rows not shown)` : lines
}

function projectIn(row: JsonObject, pattern: RegExp): string | undefined {
  const fields = Object.entries(row)
  for (const wanted of ID_KEYS) {
    const [, id] = fields.find(([key]) => key.toLowerCase() === wanted) ?? []
    if (typeof id === 'string' && pattern.test(id)) return id
  }
  // A row is searched deeper only when none of its own fields gave an id.
  for (const [, value] of fields) {
    const nested = asObject(value)
    const id = nested && projectIn(nested, pattern)
    if (id) return id
  }
  return undefined
}

/** The ids of the projects that a tool listed. */
export function projectIdsFrom(output: string, pattern: RegExp | undefined): string[] {
  const value = parseJson(output)
  // For an object such as { "items": [...] }, the first value that is an array supplies the rows.
  const rows = Array.isArray(value) ? value : Object.values(asObject(value) ?? {}).find(Array.isArray)
  if (!pattern || !rows) return []
  const ids = rows.flatMap((row) => projectIn(asObject(row) ?? {}, pattern) ?? [])
  return [...new Set(ids)]
}
