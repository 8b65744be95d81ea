import { AX_STATE_VALUE_MAX, axViewOf, renderAxView } from '../../../shared/desktop/accessibility-view.ts'
import type { HelperElement } from '../../../shared/desktop/helper/commands.ts'
import { SENSITIVE_VALUE_SHAPE } from '../../../shared/redaction/redact.ts'
import { axWinRowFields } from '../../desktop/accessibility/row-fields.ts'
import { axRowStateOf } from '../../desktop/accessibility/row-state.ts'

/** The helper cuts longer values. */
const READ_MAX = 20_000

export type WindowRow = HelperElement & { index: number }

const stateOf = (row: WindowRow) => axRowStateOf({ tag: row.tag, label: row.label, ...axWinRowFields(row) })

const mayShow = (row: WindowRow) =>
  stateOf(row)?.value !== undefined && !SENSITIVE_VALUE_SHAPE.test(row.value ?? '')

/** Whether the worker knows all that the field holds, and so what it would replace. */
export const isReadWhole = (row: WindowRow): boolean => {
  const { value = '', label } = row
  return value.length < READ_MAX && (!value.trim() || value.trim() === label.trim() || mayShow(row))
}

/** The text of a field whose line shows only its beginning, or not its line breaks. */
function longText(row: WindowRow): string {
  const { value = '' } = row
  const fitsLine = value.length <= AX_STATE_VALUE_MAX && !value.trim().includes('\n')
  return fitsLine || !mayShow(row) ? '' : value
}

/** A window's rows as the worker reads them: without their places and ids, and without what Jarn never reads. */
export function windowText(rows: readonly WindowRow[]): string {
  const elements = rows.map((row) => ({
    index: row.index,
    tag: row.tag,
    label: row.label,
    enabled: row.enabled,
    state: stateOf(row),
  }))
  const texts = rows.flatMap((row) => {
    const text = longText(row)
    return text ? `TEXT OF [${row.index}]:\n${text}` : []
  })
  return [renderAxView(axViewOf(elements)), ...texts].join('\n\n')
}
