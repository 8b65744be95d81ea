import { AX_TEXT_TAGS } from '../../../shared/desktop/guide-element.ts'
import { mayKeepContent } from '../../../shared/safety/password-fields.ts'
import { asObject, numberOr, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { isId } from '../helper/system-id.ts'
import { type AxDumpRow, type AxDumpWindow, axRowUrl } from './row-fields.ts'

export interface AxDump {
  /** The enabled rows. */
  rows: AxDumpRow[]
  /** The helper stopped before it had seen everything. */
  partial: boolean
  ms: number | null
  visited: number | null
  /** The helper's reasons for missing rows. */
  incomplete?: unknown[]
  /** How many rows the helper left out, by kind. */
  omitted?: Record<string, unknown>
  /** The front window first. */
  windows?: AxDumpWindow[]
}

export function windowsOf(list: unknown): AxDumpWindow[] | undefined {
  if (!Array.isArray(list)) return undefined
  return list.filter(asObject).map(({ role, pid, rows, status, partial, modal, blocked, id, owned }) => ({
    role: textOr(role, ''),
    ...(isId(pid) && { pid }),
    rows: numberOr(rows, 0),
    status: textOr(status, ''),
    partial: partial === true,
    ...(modal === true && { modal }),
    ...(blocked === true && { blocked }),
    ...(numberOr(id, 0) > 0 && { id }),
    ...(typeof owned === 'boolean' && { owned }),
  }))
}

/** Matches what is not a single line of text: whitespace other than spaces, or only spaces. */
const NO_TEXT_LINE = /[^\S ]|^ *$/

/** Returns a name for a row whose label is not a line of text, or undefined. */
function axRowLabel(row: AxDumpRow): string | undefined {
  const label = typeof row.label === 'string' ? oneLine(row.label) : ''
  if (label || !mayKeepContent(row)) return label || undefined
  if (AX_TEXT_TAGS.has(row.tag ?? '') && typeof row.value === 'string') return oneLine(row.value) || undefined
  return row.tag === 'link' ? axRowUrl(row) : undefined
}

function withLabel(row: AxDumpRow): AxDumpRow {
  if (typeof row.label === 'string' && !NO_TEXT_LINE.test(row.label)) return row
  const label = axRowLabel(row)
  return label === undefined ? row : { ...row, label }
}

function rowsOf(list: unknown): AxDumpRow[] {
  if (!Array.isArray(list)) return []
  return list.filter((row) => asObject(row) && row.enabled !== false).map(withLabel)
}

/** Parses the helper's reply in either form. Throws when it is not JSON or reports a failure. */
export function parseAxDump(stdout: string): AxDump {
  const reply: unknown = JSON.parse(stdout.trim() || '[]')
  if (Array.isArray(reply)) return { rows: rowsOf(reply), partial: false, ms: null, visited: null }
  const { ok, error, elements, partial, ms, visited, incomplete, omitted, windows } = asObject(reply) ?? {}
  // A refusal must not be mistaken for an empty window.
  if (ok === false) throw new Error(typeof error === 'string' ? error : 'dump-failed')
  const counts = asObject(omitted)
  const listed = windowsOf(windows)
  return {
    rows: rowsOf(elements),
    partial: partial === true,
    ms: numberOr(ms, null),
    visited: numberOr(visited, null),
    ...(Array.isArray(incomplete) && { incomplete }),
    ...(counts && { omitted: counts }),
    ...(listed && { windows: listed }),
  }
}
