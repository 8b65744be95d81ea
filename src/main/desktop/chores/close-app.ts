import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { axControlAllowed } from '../../storage/privacy-gate.ts'
import { APP_NAME_MAX } from '../apps/app-identity.ts'
import { appCalled, isSameName } from '../apps/app-names.ts'
import type { Apps } from '../apps/install.ts'
import { osascriptOnStdin } from '../guards/osascript.ts'
import type { Windows } from '../windows/install.ts'
import { MAC_ACTIVATE_RUNNING_SCRIPT, MAC_CLOSE_SCRIPT, MAC_SAVE_PROMPT_SCRIPT } from './close-scripts.ts'
import { macSavePromptReply, type SavePromptReply } from './save-prompt.ts'

/** Well beyond the close script's own wait, so that "needs-you" comes back as an answer. */
const SCRIPT_TIMEOUT_MS = 8000
const ACTIVATE_TIMEOUT_MS = 4000
const PRINTED_OUTCOMES = ['closed', 'quit', 'not-running', 'no-window', 'needs-you'] as const

export type CloseMode = 'quit' | 'window'
export type SaveChoice = 'save' | 'discard' | 'cancel'

export interface CloseAppResult {
  /** "needs-you" means that the app shows a prompt, such as the one about unsaved changes. */
  outcome: (typeof PRINTED_OUTCOMES)[number] | 'refused' | 'error'
  error?: string
}

export interface SavePromptResult extends SavePromptReply {
  error?: string
}

interface CloserDeps {
  os: Pick<OperatingSystem, 'name' | 'spawn'>
  apps: Pick<Apps, 'runningAppsDetailed' | 'isJarnApp' | 'invalidateInventory'> & {
    focusGuard: Pick<Apps['focusGuard'], 'intendedRaise'>
  }
  windows: Pick<Windows, 'winCloseAppWindows' | 'winAnswerSavePrompt'>
}

export type AppCloser = ReturnType<typeof createAppCloser>

/** Closes an app or its window. A prompt that the app shows is left to the user, or answered with their choice. */
export function createAppCloser({ os, apps, windows }: CloserDeps) {
  const runScript = (script: string, args: string[]) => osascriptOnStdin(os, script, args, SCRIPT_TIMEOUT_MS)

  /** When the running apps can't be read, the scripts find the process by the name. */
  async function findOnMac(app: string): Promise<{ name: string; pid: string; bundle?: string } | undefined> {
    const running = await apps.runningAppsDetailed({ fresh: true })
    if (running.length === 0) return { name: app, pid: '' }
    const found = appCalled(running, app)
    return found && { ...found, pid: String(found.pid) }
  }

  async function closeOnMac(app: string, mode: CloseMode): Promise<CloseAppResult> {
    const found = await findOnMac(app)
    if (!found) return { outcome: 'not-running' }
    const { name, pid, bundle } = found
    const keep = bundle === 'com.apple.finder' || isSameName(name, 'Finder') ? 'keep' : 'go'
    const { out } = await runScript(MAC_CLOSE_SCRIPT, [name, mode, keep, pid])
    const outcome = PRINTED_OUTCOMES.find((word) => word === out.trim())
    if (outcome === 'needs-you') {
      apps.focusGuard.intendedRaise()
      void osascriptOnStdin(os, MAC_ACTIVATE_RUNNING_SCRIPT, [name], ACTIVATE_TIMEOUT_MS)
    }
    return outcome ? { outcome } : { outcome: 'error', error: 'script-failed' }
  }

  /** Answers the app's prompt about unsaved changes, or looks whether there is one. */
  async function promptOnMac(app: string, choice: SaveChoice | 'look'): Promise<string> {
    const found = await findOnMac(app)
    return found
      ? (await runScript(MAC_SAVE_PROMPT_SCRIPT, [found.name, choice, found.pid])).out
      : 'no-prompt'
  }

  async function close(app: string, mode: CloseMode): Promise<CloseAppResult> {
    if (!app) return { outcome: 'error', error: 'empty' }
    if (apps.isJarnApp(app, '')) return { outcome: 'refused', error: 'self' }
    if (os.name === 'win32') return { outcome: await windows.winCloseAppWindows(app, mode) }
    return os.name === 'darwin' ? closeOnMac(app, mode) : { outcome: 'error', error: 'unsupported-platform' }
  }

  return {
    async closeApp(given: string, mode: CloseMode): Promise<CloseAppResult> {
      const app = trimmedText(given, APP_NAME_MAX)
      const result = await close(app, mode)
      console.log(`[jarn-desktop] closeApp "${app}" ${mode} → ${result.outcome}`)
      apps.invalidateInventory()
      return result
    },

    /** Whether the prompt after "needs-you" is about unsaved changes. On Windows only an answer can tell. */
    async asksToSave(app: string): Promise<boolean> {
      if (os.name !== 'darwin') return true
      return axControlAllowed() && (await promptOnMac(app, 'look')).trim() === 'prompt'
    },

    async answerSavePrompt(given: string, choice: SaveChoice): Promise<SavePromptResult> {
      const app = trimmedText(given, APP_NAME_MAX)
      const failed = (error: string) => ({ ok: false, outcome: 'error', error }) as const
      if (!app) return failed('usage')
      if (apps.isJarnApp(app, '')) return failed('self')
      if (!axControlAllowed()) return failed('ax-control-off')
      if (os.name === 'linux') return failed('unsupported-platform')
      const result: SavePromptResult =
        os.name === 'win32'
          ? await windows.winAnswerSavePrompt(app, choice)
          : macSavePromptReply(await promptOnMac(app, choice))
      console.log(
        `[jarn-desktop] answerSavePrompt "${app}" ${choice} → ${result.outcome}${result.closed ? ' closed' : ''}`,
      )
      return result
    },
  }
}
