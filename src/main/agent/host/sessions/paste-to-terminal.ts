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
  terminals: Pick<Terminals, 'terminalShellTabs' | 'termTabsNow'>,
  apps: Pick<Apps, 'getFrontmostAppInfo'>,
  input: Pick<Input, 'pasteText' | 'pressKeyComboOpen'>,
): SessionToolDeps['pasteToTerminal'] {
  const isInFront = async (app: string) =>
    sameAppName((await apps.getFrontmostAppInfo({ quiet: true })).name, app)

  /** A tab was raised by its position, where the user may have put another one since it was read. */
  async function isTabInFront(app: string, cwd: string): Promise<boolean> {
    const rows = (await terminals.termTabsNow().catch(() => null)) ?? []
    const tab = rows.find((row) => sameAppName(row.app, app) && row.window === 0 && row.selected)
    return normPath(tab?.cwd ?? '') === normPath(cwd) && (await isInFront(app))
  }

  return async ({ app, cwd }, line, signal) => {
    // Which of these shells is the tab's own is unknown, so all of them must be waiting for a line.
    const shells = (await terminals.terminalShellTabs().catch(() => [])).filter(
      (shell) => sameAppName(shell.app, app) && normPath(shell.cwd) === normPath(cwd),
    )
    if (shells.length === 0) return 'missing'
    if (shells.some(({ idle }) => !idle)) return 'busy'
    if (!(await sleepAbortable(FOCUS_SETTLE_MS, signal)) || !(await isTabInFront(app, cwd))) return 'missing'
    if (!(await input.pasteText(line)).ok) return 'missing'
    const mayRun = (await sleepAbortable(PASTE_SETTLE_MS, signal)) && (await isInFront(app))
    return mayRun && (await input.pressKeyComboOpen('return')).ok ? 'ok' : 'unsent'
  }
}
