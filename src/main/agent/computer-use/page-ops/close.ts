/*
 * Closes an app or its window, and answers the save prompt that a close may bring up. On macOS
 * both go through scripts run by osascript, on Windows through the window operations, and on Linux
 * both end in an error. The two handlers are steps of one exchange: a close that ends in
 * "needs-you" leaves the prompt on the screen, and a later answer carries the user's choice. Each
 * handler trims the app's name and turns away an empty one, and Jarn itself, before a script or a
 * window operation starts.
 */
import type { CloseAppResult, SavePromptResult } from '../../../../shared/ipc/computer-acts.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { APP_NAME_MAX } from '../../../desktop/apps/app-identity.ts'
import { isSameName } from '../../../desktop/apps/app-names.ts'
import { macSavePromptReply } from '../../../desktop/chores/save-prompt.ts'
import { osascriptOnStdin } from '../../../desktop/guards/osascript.ts'
import { axControlAllowed } from '../../../storage/privacy-gate.ts'
import type { Desktop } from '../executor/deps.ts'
import { MAC_ACTIVATE_RUNNING_SCRIPT, MAC_CLOSE_SCRIPT, MAC_SAVE_PROMPT_SCRIPT } from './scripts.ts'

/** Well beyond the close script's own wait, so that "needs-you" comes back as an answer. */
const SCRIPT_TIMEOUT_MS = 8000
const ACTIVATE_TIMEOUT_MS = 4000
/**
 * The words accepted from the close script. The whole trimmed output must equal one of them, so
 * empty or other output ends as "script-failed".
 */
const PRINTED_OUTCOMES = ['closed', 'quit', 'not-running', 'no-window', 'needs-you'] as const
const CHOICES = ['save', 'discard', 'cancel'] as const

type Closing = Pick<CloseAppResult, 'outcome' | 'error'>

/** Closes an app or its window. A prompt that the app shows is left to the user, or answered with their choice. */
export function createCloseOps({
  platform: { os },
  apps,
  windows,
}: Pick<Desktop, 'platform' | 'apps' | 'windows'>) {
  async function closeOnMac(app: string, mode: CloseAppResult['mode']): Promise<Closing> {
    const running = await apps.runningAppsDetailed({ fresh: true })
    const row = running.find(({ name }) => isSameName(name, app))
    // An empty list does not prove that the app is not running, so the script is still asked. When
    // the list holds only Notes, a request for Chat ends here without a script.
    if (running.length > 0 && !row) return { outcome: 'not-running' }
    // The bundle id finds Finder under whatever name the list gives it. The name serves when the
    // list has no row for it.
    const keep = row?.bundle === 'com.apple.finder' || isSameName(app, 'Finder') ? 'keep' : 'go'
    const { out } = await osascriptOnStdin(os, MAC_CLOSE_SCRIPT, [app, mode, keep], SCRIPT_TIMEOUT_MS)
    const outcome = PRINTED_OUTCOMES.find((word) => word === out.trim())
    if (outcome === 'needs-you') {
      // The raise is announced before the app comes forward. The activation is not awaited, so the
      // answer does not wait up to four more seconds for it.
      apps.focusGuard.intendedRaise()
      void osascriptOnStdin(os, MAC_ACTIVATE_RUNNING_SCRIPT, [app], ACTIVATE_TIMEOUT_MS)
    }
    return outcome ? { outcome } : { outcome: 'error', error: 'script-failed' }
  }

  async function close(app: string, mode: CloseAppResult['mode']): Promise<Closing> {
    if (!app) return { outcome: 'error', error: 'empty' }
    if (apps.isJarnApp(app, '')) return { outcome: 'refused', error: 'self' }
    if (os.name === 'win32') return { outcome: await windows.winCloseAppWindows(app, mode) }
    return os.name === 'darwin' ? closeOnMac(app, mode) : { outcome: 'error', error: 'unsupported-platform' }
  }

  return {
    async handleCloseApp(given: unknown): Promise<CloseAppResult> {
      const request = asObject(given) ?? {}
      const app = trimmedText(request.app, APP_NAME_MAX)
      // Anything but the exact word "quit" means "window", so a malformed request does not quit a
      // whole app.
      const mode = request.mode === 'quit' ? 'quit' : 'window'
      const closing = await close(app, mode)
      console.log(`[jarn-desktop] closeApp "${app}" ${mode} → ${closing.outcome}`)
      // Runs after refusals and errors too, so that no later lookup relies on a list from before
      // the attempt.
      apps.invalidateInventory()
      // "not-running" and "no-window" count as ok, since nothing was left to close. "needs-you"
      // gives `ok: false` without an error text, so callers must look at the outcome.
      return { ok: !['error', 'needs-you', 'refused'].includes(closing.outcome), app, mode, ...closing }
    },

    async handleAnswerSavePrompt(given: unknown): Promise<SavePromptResult> {
      const request = asObject(given) ?? {}
      const app = trimmedText(request.app, APP_NAME_MAX)
      // An unknown choice becomes undefined and ends as "usage". It is not replaced by a default,
      // as "discard" would lose the user's work.
      const choice = CHOICES.find((each) => each === request.choice)
      const failed = (error: string) => ({ ok: false, outcome: 'error', error }) as const
      if (!app || !choice) return failed('usage')
      if (apps.isJarnApp(app, '')) return failed('self')
      if (!axControlAllowed()) return failed('ax-control-off')
      if (os.name === 'linux') return failed('unsupported-platform')
      const result: SavePromptResult =
        os.name === 'win32'
          ? await windows.winAnswerSavePrompt(app, choice)
          : macSavePromptReply(
              (await osascriptOnStdin(os, MAC_SAVE_PROMPT_SCRIPT, [app, choice], SCRIPT_TIMEOUT_MS)).out,
            )
      console.log(
        `[jarn-desktop] answerSavePrompt "${app}" ${choice} → ${result.outcome}${result.closed ? ' closed' : ''}`,
      )
      return result
    },
  }
}
