/** Windows has no call that drives a file dialog, so its controls are found in an accessibility dump. */
import { oneLine } from '../../../../shared/util/one-line.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import { parseAxDump } from '../../../desktop/accessibility/dump.ts'
import { elementCenter } from '../../../desktop/accessibility/observed-element.ts'
import type { AxDumpRow, AxDumpWindow } from '../../../desktop/accessibility/row-fields.ts'
import type { RunHelper } from '../../../desktop/helper/run-result.ts'
import { isId } from '../../../desktop/helper/system-id.ts'
import type { DialogError, DialogFileRequest, DialogOp } from './request.ts'

/**
 * The helper may spend 1200 ms on a dump, and the call that waits for it allows 1200 + 800 = 2000
 * ms. The surplus lets a helper that uses its whole budget still deliver its output.
 */
const DUMP_BUDGET_MS = 1200
const DUMP_GRACE_MS = 800
const POLL_MS = 200

const OPEN_LABEL = /^(?:open|choose|ok)$/i
/**
 * The entry for `cancel` only helps to recognise the dialog, since `answer` then presses the
 * Cancel button.
 */
const CONFIRM_LABELS: Record<DialogOp, RegExp> = {
  save: /^(?:save|export|ok)$/i,
  select_folder: /^(?:select\s*folder|choose|open|ok)$/i,
  open: OPEN_LABEL,
  cancel: OPEN_LABEL,
}
/**
 * Second choice when the label expected for the operation is absent. For `open`, a button "Save"
 * misses `OPEN_LABEL` but is found here.
 */
const ACTION_LABEL = /^(?:open|save|select\s*folder|choose)$/i
const NAME_LABEL = /^(?:file\s*name|folder|save\s*as):?$/i

interface WinFileDialog {
  cancelBtn: AxDumpRow
  confirmBtn?: AxDumpRow
  confirmLabel: string
  nameField?: AxDumpRow
  hwnd: number | null
  pid: number | null
}

export interface WindowsDialogDeps {
  runHelper: RunHelper
  /** Runs an input command of the helper, which a stop cancels. */
  runAx(args: string[]): Promise<{ ok: boolean }>
}

const labelOf = (row?: AxDumpRow) => oneLine(String(row?.label ?? ''))

function detectWinFileDialog(
  rows: readonly AxDumpRow[],
  op: DialogOp,
  windows: readonly AxDumpWindow[] = [],
  pid?: number,
): WinFileDialog | null {
  const tagged = (...tags: string[]) => rows.filter(({ tag = '' }) => tags.includes(tag.toLowerCase()))
  const button = (pattern: RegExp) => tagged('button').find((row) => pattern.test(labelOf(row)))
  const fields = tagged('textfield', 'combobox')
  const named = fields.find((row) => NAME_LABEL.test(labelOf(row)))
  const cancelBtn = button(/^cancel$/i)
  const confirmBtn = button(CONFIRM_LABELS[op]) ?? button(ACTION_LABEL)
  // A Cancel button alone proves nothing. There must also be a confirm button or a field with a
  // known name label; an unlabelled text field does not count here.
  if (!cancelBtn || !(confirmBtn ?? named)) return null

  const anchor = confirmBtn ?? cancelBtn
  // `win` is used as an index into the dumped windows. Without a match there, a modal window is
  // preferred to the first one.
  const window = windows[anchor.win ?? 0] ?? windows.find(({ modal }) => modal) ?? windows[0]
  // An unlabelled field may serve as the name field, but one labelled as address or search may
  // not, or the path would be typed there. For `pid`, the first valid id wins: the window's, then
  // the button's, then the request's.
  return {
    cancelBtn,
    confirmBtn,
    confirmLabel: labelOf(confirmBtn) || (op === 'save' ? 'Save' : 'Open'),
    nameField: named ?? fields.find((row) => !/address|search/i.test(labelOf(row))),
    hwnd: isId(window?.id) ? window.id : null,
    pid: [window?.pid, anchor.target?.pid, pid].find(isId) ?? null,
  }
}

/** Whether the system asks if the file may be replaced, in a window over the dialog. */
const asksToReplace = (rows: readonly AxDumpRow[]): boolean =>
  [/^yes$/i, /^no$/i].every((answer) =>
    rows.some((row) => row.tag?.toLowerCase() === 'button' && answer.test(labelOf(row))),
  )

/** Fills in the dialog and waits until it closes. Resolves to the error, or to null on success. */
export async function driveWindowsDialog(
  { op, path = '', pid, timeoutMs }: DialogFileRequest & { timeoutMs: number },
  { runHelper, runAx }: WindowsDialogDeps,
  signal?: AbortSignal,
): Promise<DialogError | null> {
  /** Undefined when the dump failed or shows a question over the dialog, which is not gone then. */
  async function dumpDialog(): Promise<WinFileDialog | null | undefined> {
    try {
      const options = { timeout: DUMP_BUDGET_MS + DUMP_GRACE_MS, signal }
      const { rows, windows } = parseAxDump(
        (await runHelper(['dump', `--total-ms=${DUMP_BUDGET_MS}`], options)).stdout,
      )
      // Null is kept for a readable dump with neither dialog nor question, because the polling
      // loop takes null as proof that the dialog has closed.
      return detectWinFileDialog(rows, op, windows, pid) ?? (asksToReplace(rows) ? undefined : null)
    } catch {
      return undefined
    }
  }

  // False without any input when the row is missing, has no centre or the signal is aborted.
  async function runAt(command: string, row: AxDumpRow | undefined, ...rest: string[]): Promise<boolean> {
    const point = row && elementCenter({ x: row.x, y: row.y, w: row.w, h: row.h })
    return !!point && !signal?.aborted && (await runAx([command, `${point.x}`, `${point.y}`, ...rest])).ok
  }

  /** Replaces the name that the dialog suggests. */
  async function fill(field: AxDumpRow | undefined): Promise<boolean> {
    // The click puts the focus in the field and ctrl+a selects the suggested name, so this must
    // come before the typing. Otherwise the path would be mixed with the old name.
    if (!(await runAt('clickat', field, 'left')) || !(await runAx(['keys', 'ctrl+a'])).ok) return false
    return !signal?.aborted && (await runAx(['typefocus', path])).ok
  }

  async function answer({ cancelBtn, confirmBtn, nameField }: WinFileDialog): Promise<boolean> {
    // Cancelling comes first because it needs no name field, while every other operation fails
    // without one.
    if (op === 'cancel') return runAt('pressat', cancelBtn)
    if (!(await fill(nameField)) || signal?.aborted) return false
    return confirmBtn ? runAt('pressat', confirmBtn) : (await runAx(['keys', 'enter'])).ok
  }

  // Null and undefined both end here, so no input is sent unless a dialog was recognised.
  const dialog = await dumpDialog()
  if (!dialog) return 'no_dialog'
  if (!(await answer(dialog))) return 'failed'
  // The loop sleeps before it looks, and looks before it compares the deadline, so even a
  // `timeoutMs` of 0 gets one dump after 200 ms. A dump that starts just before the deadline can
  // overrun it by its own duration. Only a sleep that reports false leaves the loop, and that
  // counts as cancelled.
  for (const deadline = Date.now() + timeoutMs; await sleepAbortable(POLL_MS, signal); ) {
    if ((await dumpDialog()) === null) return null
    if (Date.now() >= deadline) return 'dismiss_timeout'
  }
  return 'cancelled'
}
