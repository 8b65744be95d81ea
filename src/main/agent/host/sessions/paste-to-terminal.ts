import { sleepAbortable } from '../../../../shared/util/sleep-abortable.ts'
import type { Apps } from '../../../desktop/apps/install.ts'
import type { Input } from '../../../desktop/input/install.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import { sameAppName } from '../../loop/checks/probe/matching.ts'
import { normPath } from '../../names/path-key.ts'
import type { SessionToolDeps } from '../../tools/session/deps.ts'

/** A raised terminal needs this long to take the keyboard, and then to take the paste. */
const FOCUS_SETTLE_MS = 80
const PASTE_SETTLE_MS = 120

export function createPasteToTerminal(
  terminals: Pick<Terminals, 'terminalShellTabs'>,
  apps: Pick<Apps, 'getFrontmostAppInfo'>,
  input: Pick<Input, 'pasteText' | 'pressKeyComboOpen'>,
): SessionToolDeps['pasteToTerminal'] {
  const isInFront = async (app: string) =>
    sameAppName((await apps.getFrontmostAppInfo({ quiet: true })).name, app)

  return async ({ app, cwd }, line, signal) => {
    // Which of these shells is the tab's own is unknown, so all of them must be waiting for a line.
    const shells = (await terminals.terminalShellTabs().catch(() => [])).filter(
      (shell) => sameAppName(shell.app, app) && normPath(shell.cwd) === normPath(cwd),
    )
    if (shells.length === 0) return 'missing'
    if (shells.some(({ idle }) => !idle)) return 'busy'
    if (!(await sleepAbortable(FOCUS_SETTLE_MS, signal)) || !(await isInFront(app))) return 'missing'
    if (!(await input.pasteText(line)).ok) return 'missing'
    const mayRun = (await sleepAbortable(PASTE_SETTLE_MS, signal)) && (await isInFront(app))
    return mayRun && (await input.pressKeyComboOpen('return')).ok ? 'ok' : 'unsent'
  }
}
