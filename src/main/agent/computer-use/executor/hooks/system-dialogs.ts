/*
 * Reads the system's modal state before an input and beside a capture, and decides whether a
 * dialog stops the run, is closed or is reported. noteInput feeds the shared state: the time of
 * the last input, a tracker of what the run itself opened, and a ledger of inputs that can be
 * undone. check and observe consult the tracker and may press Escape, while afterRefusal consults
 * the ledger. runStart empties tracker and ledger, so a new run does not answer for the panels of
 * the last one.
 */
import type { ExecActionResult, SystemDialogFacts } from '../../../../../shared/ipc/computer-acts.ts'
import type { AppRef } from '../../../../desktop/focus/same-app.ts'
import {
  lowMemoryBlind,
  type SystemFacts,
  systemScreenNote,
} from '../../../../desktop/guards/screen-notes.ts'
import {
  InputUndoLedger,
  SelfSurfaceTracker,
  systemDialogVerdict,
  undoForInput,
} from '../../../../desktop/guards/self-caused.ts'
import {
  classifySystemDialog,
  type SystemDialogInfo,
  systemDialogWaitLine,
} from '../../../../desktop/guards/system-dialogs.ts'
import type { RunState } from '../../focus/run-state.ts'
import type { Desktop } from '../deps.ts'

const TITLE_IN_LOG_MAX = 60

const describe = ({ kind, owner, bundle }: SystemDialogInfo) =>
  `kind=${kind} owner=${owner} bundle=${bundle || '?'}`
const withWaitLine = (dialog: SystemDialogInfo): SystemDialogInfo & SystemDialogFacts => ({
  ...dialog,
  waitLine: systemDialogWaitLine(dialog.kind, dialog.title),
})

/** Stops input while a system dialog is in front, and closes panels that the run's own input opened. */
export function createSystemDialogHooks({ guards, input, accessibility }: Desktop, run: RunState) {
  const selfSurface = new SelfSurfaceTracker()
  const inputUndo = new InputUndoLedger()
  // Milliseconds of the last noted input, 0 until there is one. check and observe pass it along
  // with their reads.
  let inputAt = 0
  const pressEscape = async () => (await input.pressKeyComboOpen('escape')).ok

  /** Returns whether the dialog was the run's own and is closed now. */
  async function dismissOwn(dialog: SystemDialogInfo, what: string, forInput: boolean): Promise<boolean> {
    if (!selfSurface.selfCaused(dialog)) return false
    // Noted before the key press, so a failed Escape counts as an attempt too.
    selfSurface.noteDismiss(dialog)
    const pressed = await pressEscape()
    // The read must be fresh, since a result from before Escape would still show the dialog. This
    // read decides the outcome, not the key press: if the press failed but nothing is left on
    // screen, the dialog counts as closed.
    const remains = classifySystemDialog(await guards.readSystemModal({ fresh: true }), { input: forInput })
    const { owner, bundle } = dialog
    const [id, tail] = forInput ? [` (bundle=${bundle || '?'})`, '; action not dispatched'] : ['', '']
    console.log(
      `[jarn-sysmodal] ${what}: ${owner || bundle}${id} opened by this run's own input; Escape ${pressed ? 'pressed' : 'FAILED'}, ${remains ? 'still on screen' : 'closed'}${tail}`,
    )
    if (!remains) selfSurface.noteClear()
    return !remains
  }

  return {
    /** `what` names the action in the log. Null lets the input go. */
    async check(what: string): Promise<ExecActionResult | null> {
      const dialog = classifySystemDialog(await guards.readSystemModal({ inputAt }), { input: true })
      if (!dialog) {
        selfSurface.noteClear()
        selfSurface.notePass()
        return null
      }
      const { owner, title, line } = dialog
      // The action is refused even when the dialog could be closed. selfDismissed marks this case,
      // and afterRefusal relies on it to avoid a second Escape.
      if (await dismissOwn(dialog, what, true)) {
        const guard = systemDialogVerdict(dialog, true)
        return { ok: false, error: `self-dismissed: ${owner}`, selfDismissed: { owner, title }, guard }
      }
      // The cut to 60 characters is for the log alone; withWaitLine gets the whole title.
      const titled = title && ` title="${title.slice(0, TITLE_IN_LOG_MAX)}"`
      console.log(
        `[jarn-sysmodal] ${what} REFUSED: a system dialog is on screen (${describe(dialog)}${titled}); no input dispatched`,
      )
      const guard = systemDialogVerdict(dialog, false)
      return { ok: false, error: `system-dialog: ${line}`, systemDialog: withWaitLine(dialog), guard }
    },

    /** Runs beside a capture. */
    async observe(): Promise<SystemFacts> {
      const snapshot = await guards.readSystemModal({ inputAt })
      const dialog = classifySystemDialog(snapshot, { input: false })
      if (dialog) {
        // Empty facts end the pass here, so neither memory pressure nor a screen note is reported
        // beside a panel that was just closed.
        if (await dismissOwn(dialog, 'capture', false)) return {}
        console.log(`[jarn-sysmodal] capture: a system dialog is on screen (${describe(dialog)})`)
        return { systemDialog: withWaitLine(dialog) }
      }
      selfSurface.noteClear()
      // Without a snapshot the pressure is -1, so the check and the log still have a number.
      const { pressure } = snapshot ?? { pressure: -1 }
      const axKills = accessibility.recentDumpKills()
      if (lowMemoryBlind({ pressure, axKills })) {
        console.log(`[jarn-sysmodal] capture: memory pressure ${pressure} with ${axKills} killed AX dump(s)`)
        return { lowMemoryBlind: true }
      }
      const systemNote = systemScreenNote(snapshot)
      return systemNote ? { systemNote } : {}
    },

    noteInput(action: string, text: string, { name, bundle }: AppRef): void {
      inputAt = Date.now()
      // The key is the bundle, or the name where the bundle is empty. afterRefusal must build it
      // the same way, or takeUndo would ask for another app's entry.
      inputUndo.note(action, text, bundle || name)
      selfSurface.noteInput(undoForInput(action, text) !== undefined, [bundle, name])
    },

    /** Closes the menu or panel that the previous input opened, now that the input meant for it was refused. */
    async afterRefusal(what: string, refusal: ExecActionResult): Promise<ExecActionResult> {
      const { systemDialog, selfDismissed, danger, error } = refusal
      // With a system dialog in front, Escape would go to that dialog, and after a self-dismissal
      // it has been pressed already. Of the refusals that carry a danger, just 'terminal' goes on
      // to the undo.
      if (systemDialog || selfDismissed || (danger && danger !== 'terminal') || error === 'aborted')
        return refusal
      const { name, bundle } = await run.readFront()
      const entry = inputUndo.takeUndo(bundle || name)
      if (!entry) return refusal
      const ok = await pressEscape()
      console.log(
        `[jarn-undo] ${what} refused right after ${entry.action}: pressed Escape to undo it (${ok ? 'ok' : 'FAILED'})`,
      )
      // undone.ok reports the key press alone; the action itself stays refused.
      return { ...refusal, undone: { action: entry.action, key: 'escape', ok } }
    },

    runStart(): void {
      selfSurface.reset()
      inputUndo.reset()
    },
  }
}
