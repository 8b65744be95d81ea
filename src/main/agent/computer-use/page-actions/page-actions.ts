import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import type { PageActionResult } from '../../../../shared/ipc/apps.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import type { Guards } from '../../../desktop/guards/install.ts'
import { classifySystemDialog } from '../../../desktop/guards/system-dialogs.ts'
import type { Input } from '../../../desktop/input/install.ts'
import { pasteNeverDispatched } from '../../../desktop/input/paste-receipt.ts'

const APP_NAME_MAX = 120
const TEXT_MAX = 900
const CHORD_MAX = 40
const OPEN_TIMEOUT_MS = 5000
const EMPTY: PageActionResult = { ok: false, error: 'empty' }

export interface PageActionsDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  apps: Pick<Apps, 'resolveWindowsApp' | 'launchWindowsTarget' | 'invalidateInventory'> & {
    focusGuard: Pick<Apps['focusGuard'], 'intendedRaise'>
  }
  input: Pick<Input, 'pasteText' | 'typeText' | 'pressKeyCombo' | 'rearmSynthInput'>
  guards: Pick<Guards, 'readSystemModal'>
}

/** What a page may do on the desktop outside the agent loop, for example to restore a workspace. */
export function createPageActions({ os, apps, input, guards }: PageActionsDeps) {
  async function launch(name: string): Promise<PageActionResult> {
    if (os.name === 'win32') {
      const target = await apps.resolveWindowsApp(name)
      return target
        ? apps.launchWindowsTarget(target)
        : { ok: false, error: `no Windows app named "${name}"` }
    }
    apps.focusGuard.intendedRaise()
    const { code, stderr } = await os.run('/usr/bin/open', ['-a', name], { timeoutMs: OPEN_TIMEOUT_MS })
    return code === 0 ? { ok: true } : { ok: false, error: stderr.trim() || 'open-failed' }
  }

  async function sendInput(send: () => Promise<PageActionResult>): Promise<PageActionResult> {
    // The stop of an earlier ask leaves input cancelled. A stop during the check below still holds.
    input.rearmSynthInput()
    const dialog = classifySystemDialog(await guards.readSystemModal(), { input: true })
    const { ok, error } = dialog ? { ok: false, error: dialog.line } : await send()
    return { ok, error }
  }

  return {
    async handleOpenApp(app: unknown): Promise<PageActionResult> {
      const name = textOr(app, '').trim().slice(0, APP_NAME_MAX)
      if (!name) return EMPTY
      const result = await launch(name).catch((error) => ({ ok: false, error: messageOf(error) }))
      console.log(`[jarn-desktop] openApp "${name}" → ${result.ok ? 'ok' : `FAILED: ${result.error}`}`)
      apps.invalidateInventory()
      return result
    },

    async handleInputType(typed: unknown): Promise<PageActionResult> {
      const text = textOr(typed, '').slice(0, TEXT_MAX)
      if (!text) return EMPTY
      return sendInput(async () => {
        const pasted = await input.pasteText(text)
        return pasteNeverDispatched(pasted) ? input.typeText(text) : pasted
      })
    },

    async handleInputKey(combination: unknown): Promise<PageActionResult> {
      const chord = textOr(combination, '').trim().slice(0, CHORD_MAX)
      return chord ? sendInput(() => input.pressKeyCombo(chord)) : EMPTY
    },
  }
}
