import type { Clipboard, Clips } from '../../../platform/clipboard.ts'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { toolSucceeds } from '../../../platform/tool-output.ts'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { pause } from '../../../shared/util/pause.ts'
import type { ErrorContext } from '../../logging/error-reports.ts'
import { withClipboardBorrow } from '../input/clipboard-borrow.ts'
import { axExitFacts, isHelperMissing, type ReadHelper } from './helper-reads.ts'

const SELECTION_KILL_MS = 1200
const SELECTION_MAX_BYTES = 4 * 1024 * 1024
/** How long an application may take to copy, and the polling interval. */
const SELECTION_COPY_SETTLE_MS = 300
const COPY_LOOK_MS = 20
const SELECTION_ACTIVATE_SETTLE_MS = 150
const ACTIVATE_TIMEOUT_MS = 4000
const OSASCRIPT = '/usr/bin/osascript'

/** Brings the process with the id given as the first argument to the front. */
export const BRING_TO_FRONT_SCRIPT = `on run argv
  tell application "System Events"
    set frontmost of (first process whose unix id is ((item 1 of argv) as integer)) to true
  end tell
end run`

interface App {
  name: string
  bundle: string
}

interface SelectedTextDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  /** The operation of the macOS helper daemon. */
  selection(): Promise<AxRpcReply>
  readHelper: ReadHelper
  axControlAllowed(): boolean
  clipboard: Clipboard
  /** Presses the copy shortcut. Returns false when it wasn't sent. */
  synthCopyKeystroke(): Promise<boolean>
  getFrontmostAppInfo(): Promise<App>
  isJarnApp(name: string, bundle: string): boolean
  /** The last application of the user's own that was in front. */
  getLastUserFrontmostApp(): App | null
  pidOfRunningApp(name: string): Promise<number | null>
  reportError(error: string, context: ErrorContext): void
  now?(): number
}

interface SelectedTextOptions {
  /** False disables the fallback through the clipboard. */
  clipboardFallback?: boolean
  /** Lets the copy bring the user's application back to the front. */
  allowActivate?: boolean
}

export function createSelectedTextReader(deps: SelectedTextDeps) {
  const { os, readHelper, clipboard, now = Date.now } = deps

  async function getSelectedTextViaAX(): Promise<string> {
    const served = os.name === 'darwin' ? await deps.selection() : undefined
    if (served?.ok) return textOr(served.result.text, '')
    if (served?.error.reason === 'permission_denied') return ''
    const started = now()
    try {
      const options = { timeout: SELECTION_KILL_MS, maxBuffer: SELECTION_MAX_BYTES }
      const reply = asObject(JSON.parse((await readHelper(['selection'], options)).trim() || '{}'))
      return typeof reply?.text === 'string' && !reply.error ? reply.text : ''
    } catch (error) {
      if (!isHelperMissing(error) && deps.axControlAllowed()) {
        deps.reportError('jarn-ax helper exited abnormally on a selection read', {
          where: 'ax.selection.helper_exit',
          level: 'warning',
          data: axExitFacts(error, 'selection', now() - started, { killMs: SELECTION_KILL_MS }),
        })
      }
      return ''
    }
  }

  /** Returns false when the copy would come from Jarn's own window. */
  async function ensureUserAppFrontmost(allowActivate: boolean): Promise<boolean> {
    try {
      const front = await deps.getFrontmostAppInfo()
      if (!front.name || !deps.isJarnApp(front.name, front.bundle)) return true
      const app = allowActivate ? deps.getLastUserFrontmostApp() : null
      if (!app) return false
      const pid = await deps.pidOfRunningApp(app.name)
      if (!pid) {
        console.log(
          `[jarn-a11y] selection copy skipped — "${app.name}" is no longer running (never launching it to read a selection)`,
        )
        return false
      }
      const options = { timeoutMs: ACTIVATE_TIMEOUT_MS }
      const brought = await toolSucceeds(os, OSASCRIPT, ['-e', BRING_TO_FRONT_SCRIPT, String(pid)], options)
      console.log(
        `[jarn-a11y] selection copy — re-activated "${app.name}" (pid ${pid}) → ${brought ? 'ok' : 'FAILED'}`,
      )
      if (brought) await pause(SELECTION_ACTIVATE_SETTLE_MS)
      return brought
    } catch {
      return true
    }
  }

  async function putBack(kept: Clips, ours: string): Promise<void> {
    try {
      // Anything that the user has copied since then is kept.
      if ((await clipboard.readText()) === ours) await clipboard.write(kept)
    } catch {
      // The selection is returned even if restoring failed.
    }
  }

  async function copySelection(): Promise<string> {
    const { lossy, ...kept } = await clipboard.read()
    // Clipboard content that can't be restored takes priority over the selection.
    if (lossy) return ''
    const sentinel = `__jarn_sel_${now()}_${Math.random().toString(36).slice(2)}__`
    /** The last value that this copy is known to have put on the clipboard. */
    let ours = sentinel
    try {
      await clipboard.writeText(sentinel)
      if (!(await deps.synthCopyKeystroke())) return ''
      for (let waited = 0; waited < SELECTION_COPY_SETTLE_MS && (!ours || ours === sentinel); ) {
        await pause(COPY_LOOK_MS)
        waited += COPY_LOOK_MS
        ours = await clipboard.readText()
      }
      return ours === sentinel ? '' : ours
    } finally {
      await putBack(kept, ours)
    }
  }

  /** Copies the selection and then restores the user's clipboard. */
  async function captureSelectionViaClipboard(allowActivate: boolean): Promise<string> {
    if (!(await ensureUserAppFrontmost(allowActivate))) return ''
    return withClipboardBorrow(copySelection).catch(() => '')
  }

  return {
    getSelectedTextViaAX,
    ensureUserAppFrontmost,
    captureSelectionViaClipboard,
    /** The text that the user has selected; empty when there is none, or it can't be read. */
    async getSelectedText({ clipboardFallback, allowActivate }: SelectedTextOptions = {}): Promise<string> {
      if (!deps.axControlAllowed()) return ''
      const text = await getSelectedTextViaAX()
      if (text || os.name !== 'darwin' || clipboardFallback === false) return text
      return captureSelectionViaClipboard(allowActivate === true)
    },
  }
}
