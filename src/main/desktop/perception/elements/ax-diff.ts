import { clamp } from '../../../../shared/util/clamp.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'

interface RowState {
  selected?: boolean
  expanded?: boolean
}

/** A numbered element or a raw row. A numbered element keeps its state under `ax`. */
interface DiffRow extends RowState {
  id?: string
  rowId?: string
  nodeId?: string
  target?: { id?: string; pid?: number }
  tag?: string
  role?: string
  label?: string
  value?: string
  bbox?: { x: number; y: number }
  x?: number
  y?: number
  index?: number
  enabled?: boolean
  ax?: RowState
}

export interface AxDiff {
  added: string[]
  changed: string[]
  removed: string[]
  /** Counts the differences that are not listed, too. */
  totalChanges: number
  truncated?: true
}

/** A row without an id keeps its key while it moves within a cell of this size. */
const CELL_PT = 8

const stateOf = ({ ax, selected = ax?.selected, expanded = ax?.expanded }: DiffRow) => ({
  selected,
  expanded,
})

function axRowKey(row: DiffRow, position: number): string {
  if (row.id) return `id:${row.id}`
  if (row.rowId) return `row:${row.rowId}`
  if (row.nodeId) return `node:${row.nodeId}`
  // Two processes may use the same id.
  if (row.target?.id) return `t:${row.target.pid ?? ''}:${row.target.id}`
  const tag = (row.tag || row.role || 'node').toLowerCase()
  const label = (row.label ?? '').trim().slice(0, 32)
  const { x = Number.NaN, y = Number.NaN } = row.bbox ?? row
  if (Number.isFinite(x) && Number.isFinite(y))
    return `geo:${tag}:${Math.round(x / CELL_PT)}:${Math.round(y / CELL_PT)}:${label}`
  return `idx:${Number.isFinite(row.index) ? row.index : position}:${tag}:${label}`
}

function formatAxRowTag(prefix: string, row: DiffRow): string {
  const label = oneLine(row.label ?? '', 48)
  const value = oneLine(row.value ?? '', 32)
  const { selected, expanded } = stateOf(row)
  const states = [selected && 'sel', expanded && 'exp', row.enabled === false && 'disabled'].filter(Boolean)
  return [
    prefix,
    Number.isFinite(row.index) ? `[${row.index}] ` : '',
    (row.tag || row.role || 'el').toLowerCase().replace(/^ax/, ''),
    label && ` "${label}"`,
    value && ` ="${value}"`,
    states.length > 0 ? ` (${states.join(',')})` : '',
  ].join('')
}

const keyed = (rows: readonly DiffRow[]) => new Map(rows.map((row, at) => [axRowKey(row, at), row]))

const contentOf = (row: DiffRow) =>
  JSON.stringify([row.label ?? '', row.value ?? '', stateOf(row), row.enabled])

/** Lists what appeared, changed and went away, in that order, up to `maxEntries` lines in all. */
export function computeAxDiff(
  beforeRows: readonly DiffRow[] = [],
  afterRows: readonly DiffRow[] = [],
  { maxEntries = 12 } = {},
): AxDiff {
  const [before, after] = [keyed(beforeRows), keyed(afterRows)]
  const added = [...after].filter(([key]) => !before.has(key))
  const changed = [...after].filter(
    ([key, row]) => before.has(key) && contentOf(before.get(key)!) !== contentOf(row),
  )
  const removed = [...before].filter(([key]) => !after.has(key))
  const totalChanges = added.length + changed.length + removed.length

  const max = clamp(maxEntries, 1, 32)
  const lines = (prefix: string, rows: [string, DiffRow][], taken: number) =>
    rows.slice(0, Math.max(0, max - taken)).map(([, row]) => formatAxRowTag(prefix, row))
  return {
    added: lines('+', added, 0),
    changed: lines('~', changed, added.length),
    removed: lines('-', removed, added.length + changed.length),
    totalChanges,
    ...(totalChanges > max && { truncated: true }),
  }
}
