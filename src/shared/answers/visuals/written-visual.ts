import { trimmedText } from '../../util/cut-text.ts'
import { asObject, type JsonObject } from '../../util/json.ts'
import { listOf, objectsOf, presentFields } from '../../util/present.ts'
import { capitalised } from '../../util/words.ts'
import { entryOf, fieldOf, withFields } from '../written-fields.ts'
import { cellText } from './fields.ts'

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

/** Options that list their own traits, such as pros and cons, as a table with a column for each option. */
function optionTable(options: JsonObject[]) {
  const lists = new Set(
    options.flatMap((option) => Object.keys(option).filter((name) => Array.isArray(option[name]))),
  )
  function cellOf(traits: unknown): string {
    const texts = listOf(traits)
      .map((trait) => cellText(entryOf(trait, ['label']).label))
      .filter(Boolean)
    return texts.length > 1 ? texts.map((text) => `• ${text}`).join('\n') : texts.join()
  }
  return lists.size === 0
    ? undefined
    : {
        kind: 'table',
        columns: ['', ...options.map((option) => fieldOf(option, 'label'))],
        rows: [...lists].map((name) => [capitalised(name), ...options.map((option) => cellOf(option[name]))]),
      }
}

function tableOf(visual: JsonObject): JsonObject {
  const rows = listOf(visual.rows)
  const names = new Set(rows.flatMap((row) => Object.keys(asObject(row) ?? {})))
  const headers = [visual.columns, visual.headers, visual.header, [...names]]
  const columns = (headers.find(Array.isArray) ?? []).map((column) => {
    const fields = asObject(column)
    return fields ? fieldOf(fields, 'label') : column
  })
  const cellsOf = (row: JsonObject) => {
    const cells = Object.values(row).flat()
    const named = columns.filter((column) => Object.hasOwn(row, `${column}`))
    // A row may leave out a cell. With as many cells as columns, they stand in the order of the columns.
    const isNamed = named.length === columns.length || (named.length > 0 && cells.length < columns.length)
    return isNamed ? columns.map((column) => row[`${column}`]) : cells
  }
  const sign = (cell: unknown) => (typeof cell === 'boolean' ? (cell ? '✓' : '✗') : cell)
  return {
    ...visual,
    columns,
    rows: rows.map((row) => (Array.isArray(row) ? row : cellsOf(asObject(row) ?? {})).map(sign)),
  }
}

/**
 * A visual of an unknown kind that has one list is drawn as a chart of its amounts, or as a plain list. Of several lists,
 * such as pros and cons, one alone would mislead.
 */
function knownKind(kind: string, [entries = [], ...others]: unknown[][]): string {
  if (Object.hasOwn(LISTS, kind) || OTHER_KINDS.includes(kind)) return kind
  if (entries.length === 0 || others.length > 0) return kind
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
  const kind = written && knownKind(written, listed)
  const [list, ...names] = LISTS[kind] ?? []
  if (list) {
    const given = Array.isArray(visual[list]) ? visual[list] : (listed[0] ?? [visual.text].filter(Boolean))
    const table = kind === 'compare' && optionTable(objectsOf(given))
    if (table) return { ...visual, ...table }
    return {
      ...visual,
      kind,
      ...presentFields({
        [list]: given.map((entry) => entryOf(entry, names)),
        edges: listOf(visual.edges).map((edge) => entryOf(edge, ['from', 'to', 'label'])),
      }),
    }
  }
  if (kind === 'table') return { ...tableOf(visual), kind }
  const own = { math: ['expr'], code: ['code', 'language'], show: ['ui'] }[kind] ?? []
  return { ...withFields(visual, own), kind }
}
