/*
 * Turns the raw input of the dialog tool into a request, and the result of the operator into a
 * receipt for the planner. The parser settles the operation and the types of the fields; whether
 * the path may be used is decided later by the operator.
 */
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { ToolReceipt } from '../../loop/tool-contract.ts'

const DIALOG_OPS = ['open', 'save', 'select_folder', 'cancel'] as const
export type DialogOp = (typeof DIALOG_OPS)[number]

export interface DialogFileRequest {
  op: DialogOp
  /** May start with a tilde. */
  path?: string
  /** For a save whose `path` is the folder. */
  filename?: string
  pid?: number
  timeoutMs?: number
}

export type DialogError =
  'no_dialog' | 'dismiss_timeout' | 'invalid_path' | 'permission_denied' | 'cancelled' | 'failed'

export interface DialogFileResult {
  ok: boolean
  op: DialogOp
  path?: string
  dismissed: boolean
  method?: string
  error?: DialogError
  /** A line for the planner. */
  message?: string
}

/**
 * Null means that the operation is unknown. Capitals and outer spaces do not matter, so "Save " is
 * read as save.
 */
export function parseDialogFileInput(raw: unknown): DialogFileRequest | null {
  const given = asObject(raw) ?? {}
  const op = DIALOG_OPS.find((known) => known === trimmedText(given.op).toLowerCase())
  if (!op) return null
  // Drops the fraction, so 12.9 becomes 12. A value that is not accepted as a number becomes NaN.
  const whole = (value: unknown) => Math.trunc(numberOr(value, Number.NaN))
  return {
    op,
    ...presentFields({
      path: textOr(given.path, ''),
      filename: textOr(given.filename, ''),
      pid: whole(given.pid),
      timeoutMs: whole(given.timeoutMs),
    }),
  }
}

/**
 * For a failure, the message of the operator is preferred, and the error code is put into a
 * general line when there is none. A save to /a/b.txt that worked reads "dialog_file save
 * (/a/b.txt): dismissed".
 */
export function dialogFileToReceipt(result: DialogFileResult): ToolReceipt {
  const { ok, op, path, dismissed, method, error = 'failed', message } = result
  const data = { op, dismissed, ...presentFields({ path, method }) }
  return ok
    ? { ok, out: `dialog_file ${op}${path ? ` (${path})` : ''}: dismissed`, data }
    : { ok, error, out: message || `dialog_file ${op} failed (${error})`, data }
}
