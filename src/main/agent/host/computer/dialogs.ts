/*
 * Connects the file dialog operator to this computer and offers three ways to use it: directly, as
 * a gated step, and as the answer to a dialog that a key press is opening. A gated step runs the
 * operator once the gate, or the user when the gate asks, has agreed. The key press route works
 * out whether a save or an open dialog is showing and retries while it may still be appearing.
 * Waiting for a download uses the same path rules and the same look at the save dialog's title.
 */
import { realpath, stat } from 'node:fs/promises'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import type { Helper } from '../../../desktop/helper/install.ts'
import type { Input } from '../../../desktop/input/install.ts'
import type { LoopGate } from '../../../safety/gate/loop-gate.ts'
import { type DownloadOptions, waitForDownload } from '../../computer-use/file-dialogs/downloads.ts'
import {
  createDialogFileOperator,
  type DialogDeps,
  isForbiddenPath,
} from '../../computer-use/file-dialogs/operator.ts'
import { type DialogFileRequest, dialogFileToReceipt } from '../../computer-use/file-dialogs/request.ts'
import type { KeysReply } from '../../computer-use/keys/deps.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'

const DIALOG_ATTEMPTS = 5
/**
 * Five attempts have four pauses between them, so a dialog gets at least 1.6 seconds to appear.
 */
const DIALOG_RETRY_MS = 400
const INSPECT_TIMEOUT_MS = 1200

interface DialogWiringDeps {
  os: OperatingSystem
  helper: Pick<Helper, 'getMacDaemonStack' | 'runHelper'>
  input: Pick<Input, 'runAx'>
  loopGate: LoopGate
  isBlocked(path: string): boolean
}

export type LiveDialogs = ReturnType<typeof createLiveDialogs>

export function createLiveDialogs({ os, helper, input, loopGate, isBlocked }: DialogWiringDeps) {
  // Looked up at each use, so creating the dialogs does not ask for the Mac daemon, which other
  // platforms never reach through the title check.
  const macBackend = () => helper.getMacDaemonStack().backend.ax
  const deps: DialogDeps = {
    platform: os.name,
    home: os.homeFolder,
    isBlocked,
    // A failed lookup becomes null, so the operator sees a missing path and an unreadable one
    // alike and need not catch anything.
    stat: (path) => stat(path).catch(() => null),
    realpath: (path) => realpath(path).catch(() => null),
    macDialogFile: (request, signal) => macBackend().dialogFile(request, signal),
    runHelper: helper.runHelper,
    runAx: input.runAx,
  }
  const operate = createDialogFileOperator(deps)

  /** The title of the save dialog on screen, which may be empty; null when there is none. */
  async function saveDialogTitle(signal: AbortSignal): Promise<string | null> {
    // On other platforms the answer is null, so answerDialog picks "open" there.
    if (os.name !== 'darwin') return null
    const reply = await macBackend().dialogFile({ op: 'inspect', timeoutMs: INSPECT_TIMEOUT_MS }, signal)
    const { present, hasSaveField, title: given } = reply.ok ? reply.result : {}
    const title = trimmedText(given)
    // A title such as "Export as PDF" counts even without a save field, while "Pictures" without
    // one gives null. A save field with an empty title gives an empty string, so callers must
    // compare with null and not test for truth.
    return present && (hasSaveField || /save|export/i.test(title)) ? title : null
  }

  /** Confirming a dialog can upload or overwrite a file, so the gate judges it by its step's effect. */
  async function gateRefusal(
    { op }: DialogFileRequest,
    confirm: ToolRunContext['confirm'],
  ): Promise<ToolReceipt | undefined> {
    // Cancelling confirms nothing, so it skips the gate.
    const verdict = op === 'cancel' ? null : await loopGate.judge({ act: 'step', site: 'dialog_file' })
    if (!verdict || verdict.decision === 'allow') return undefined
    if (verdict.decision === 'deny')
      return {
        ok: false,
        error: 'gate_denied',
        out: `the safety gate refused this step (${verdict.why}); nothing was done`,
      }
    // Where the context has no confirm function the result is undefined, which counts as no
    // answer. Anything but a plain true holds the step.
    if ((await confirm?.(verdict.question ?? '')) !== true)
      return { ok: false, error: 'held', out: 'the dialog was not answered' }
    // The gate learns of the user's yes before the dialog is touched. A verdict of "allow" has
    // returned earlier and does not come here.
    loopGate.passed()
    return undefined
  }

  return {
    operate,

    async dialogStep(request: DialogFileRequest, { confirm, signal }: ToolRunContext): Promise<ToolReceipt> {
      return (await gateRefusal(request, confirm)) ?? dialogFileToReceipt(await operate(request, signal))
    },

    /** For a keys step, whose previous key may still be opening the dialog. */
    async answerDialog(path: string, signal: AbortSignal): Promise<KeysReply> {
      for (let attempt = 1; ; attempt++) {
        // Read again at each attempt, because the save dialog may appear between two attempts and
        // turn an "open" into a "save".
        const op = (await saveDialogTitle(signal)) === null ? 'open' : 'save'
        const { ok, error = 'dialog_file_failed', message } = await operate({ op, path }, signal)
        if (ok) return { ok }
        // A file to be saved does not exist yet, which an "open" takes for a bad path.
        const mayBeEarly = error === 'no_dialog' || (error === 'invalid_path' && op === 'open')
        // Any other error is final and returned at once. The fifth attempt returns here too,
        // without a last pause.
        if (!mayBeEarly || attempt === DIALOG_ATTEMPTS) return { ok, error: message ?? error }
        if (!(await sleepAbortable(DIALOG_RETRY_MS, signal))) return { ok, error: 'cancelled' }
      }
    },

    waitDownload: (options: DownloadOptions) =>
      waitForDownload(options, {
        platform: os.name,
        home: os.homeFolder,
        // Uses the operator's own deps, so a download is held to the same blocked folders as a
        // dialog file.
        isForbidden: (path) => isForbiddenPath(path, deps),
        saveDialogTitle,
      }),
  }
}
