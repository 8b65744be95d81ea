import { trimmedText } from '../../util/cut-text.ts'
import { asObject, type JsonObject } from '../../util/json.ts'
import { listOf, presentFields } from '../../util/present.ts'
import { entryOf, fieldOf, withFields } from '../written-fields.ts'

/** For each kind that lists entries: the list's field, then the entries' fields in their usual order. */
const LISTS: Record<string, [list: string, ...fields: string[]]> = {
  spec: ['rows', 'label', 'value'],
  records: ['items', 'title', 'meta'],
  compare: ['nodes', 'label', 'sub'],
  chart: ['bars', 'label', 'value', 'sub'],
  timeline: ['events', 'time', 'title', 'detail'],
  steps: ['items', 'label', 'sub'],
  flow: ['nodes', 'label', 'sub'],
  hub: ['nodes', 'label', 'sub'],
  layers: ['items', 'label', 'sub'],
  outline: ['items', 'label', 'sub'],
  chips: ['items', 'label', 'sub'],
  frame: ['items', 'label', 'sub'],
  sources: ['items', 'domain', 'title'],
  snippet: ['lines', 'text', 'note'],
}
const OTHER_KINDS = ['table', 'math', 'show', 'code', 'diff']

/** The traits of two options that list their own, in the order of a comparison's nodes. */
function ownTraits(options: unknown[]): unknown[] {
  const traits = options.map((option) => Object.values(asObject(option) ?? {}).find(Array.isArray) ?? [])
  const rows = Math.max(0, ...traits.map(({ length }) => length))
  return Array.from({ length: rows }, (_, row) => traits.map((each) => each[row] ?? '–')).flat()
}

function tableOf(visual: JsonObject): JsonObject {
  const rows = listOf(visual.rows)
  const headers = [visual.columns, visual.headers, visual.header, Object.keys(asObject(rows[0]) ?? {})]
  const columns = (headers.find(Array.isArray) ?? []).map((column) => {
    const fields = asObject(column)
    return fields ? fieldOf(fields, 'label') : column
  })
  const cellsOf = (row: JsonObject) =>
    columns.every((column) => Object.hasOwn(row, `${column}`))
      ? columns.map((column) => row[`${column}`])
      : Object.values(row).flat()
  const sign = (cell: unknown) => (typeof cell === 'boolean' ? (cell ? '✓' : '✗') : cell)
  return {
    ...visual,
    columns,
    rows: rows.map((row) => (Array.isArray(row) ? row : cellsOf(asObject(row) ?? {})).map(sign)),
  }
}

/** A visual of an unknown kind that lists something is drawn as a chart of its amounts, or as a plain list. */
function knownKind(kind: string, entries: unknown[]): string {
  if (Object.hasOwn(LISTS, kind) || OTHER_KINDS.includes(kind) || entries.length === 0) return kind
  return entries.every((entry) => typeof asObject(entry)?.value === 'number') ? 'chart' : 'outline'
}

/** Gives a visual that a model wrote the kind and the field names that its reader knows. */
export function writtenVisual(visual: JsonObject): JsonObject & { kind: string } {
  let written = trimmedText(visual.kind ?? visual.type).toLowerCase()
  if (written === 'comparison') written = 'compare'
  if (written === 'sketch') written = trimmedText(visual.ui) ? 'show' : 'flow'
  const listed = Object.entries(visual).flatMap(([name, value]) =>
    Array.isArray(value) && name !== 'edges' ? [value] : [],
  )
  const kind = written && knownKind(written, listed[0] ?? [])
  const [list, ...names] = LISTS[kind] ?? []
  if (list) {
    const given = Array.isArray(visual[list]) ? visual[list] : (listed[0] ?? [visual.text].filter(Boolean))
    const entries = kind === 'compare' ? [...given, ...ownTraits(given)] : given
    return {
      ...visual,
      kind,
      ...presentFields({
        [list]: entries.map((entry) => entryOf(entry, names)),
        edges: listOf(visual.edges).map((edge) => entryOf(edge, ['from', 'to', 'label'])),
      }),
    }
  }
  if (kind === 'table') return { ...tableOf(visual), kind }
  const own = { math: ['expr'], code: ['code', 'language'], show: ['ui'] }[kind] ?? []
  return { ...withFields(visual, own), kind }
}
