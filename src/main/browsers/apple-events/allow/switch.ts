import type { PageJsState } from '../../../../shared/ipc/browser-page.ts'
import { pause } from '../../../../shared/util/pause.ts'
import type { OsaRunResult, RunBrowserScript } from '../osascript.ts'
import { revealScript, toggleScript } from '../scripts/menu.ts'
import { frontTabScript } from '../scripts/page.ts'
import { windowCountScript } from '../scripts/windows.ts'
import type { BrowserJsTarget } from '../targets.ts'

/** These scripts wait for the user's answer to a prompt. */
const PROMPT_TIMEOUT_MS = 60_000
const REVEAL_TIMEOUT_MS = 5000
const REVEAL_WAIT_MS = 30_000
const REVEAL_POLL_MS = 750

const DENIED = /-1743|not authorized|not allowed assistive|-25211|-1719/i
const STATES = new Map<string, PageJsState>([
  ['on', 'on'],
  ['off', 'off'],
  ['not-running', 'not-running'],
  ['missing', 'needs-develop-menu'],
  ['disabled', 'no-window'],
])

function parseToggleAnswer(result: OsaRunResult): PageJsState {
  if (result.ok) return STATES.get(result.out.trim()) ?? 'unknown'
  return DENIED.test(result.detail) ? 'denied' : 'unknown'
}

export type PageJsSwitch = ReturnType<typeof createPageJsSwitch>

interface SwitchDeps {
  runBrowserScript: RunBrowserScript
  /** False while a script for the browser would make the system ask the user. */
  isAutomationDecided(app: string): Promise<boolean>
  sleep?: (ms: number) => Promise<unknown>
}

/** Reads a browser's setting "Allow JavaScript from Apple Events", and turns it on where a menu has it. */
export function createPageJsSwitch({ runBrowserScript, isAutomationDecided, sleep = pause }: SwitchDeps) {
  const runsPageScripts = async (browser: BrowserJsTarget) =>
    (await runBrowserScript(frontTabScript(browser), { argv: ['1'] })).ok

  /** Newer versions of Safari have the setting in no menu, and a browser in another language names its menus otherwise. */
  async function readState(browser: BrowserJsTarget): Promise<PageJsState> {
    const state = parseToggleAnswer(await runBrowserScript(toggleScript(browser, false)))
    if (state !== 'needs-develop-menu' || !(await isAutomationDecided(browser.app))) return state
    return (await runsPageScripts(browser)) ? 'on' : state
  }

  /** Some browsers ignore a scripted click on this item, so the menu is opened for the user. */
  async function revealAndWait(browser: BrowserJsTarget): Promise<PageJsState> {
    const shown = await runBrowserScript(revealScript(browser), { timeoutMs: REVEAL_TIMEOUT_MS })
    if (!shown.ok || shown.out.trim() !== 'shown') return 'off'
    for (let waitedMs = 0; waitedMs < REVEAL_WAIT_MS; waitedMs += REVEAL_POLL_MS) {
      await sleep(REVEAL_POLL_MS)
      const state = await readState(browser)
      if (state === 'on' || state === 'not-running' || state === 'denied') return state
    }
    return 'off'
  }

  return {
    readState,
    async enablePageJs(browser: BrowserJsTarget): Promise<PageJsState> {
      const before = await readState(browser)
      if (before !== 'off' && before !== 'needs-develop-menu') return before
      // Any Apple Event to the browser makes the system ask for the Automation permission.
      const consent = await runBrowserScript(windowCountScript(browser), { timeoutMs: PROMPT_TIMEOUT_MS })
      if (!consent.ok && consent.error === 'automation-denied') return 'denied'
      if (before === 'needs-develop-menu') return (await runsPageScripts(browser)) ? 'on' : before
      const after = parseToggleAnswer(
        await runBrowserScript(toggleScript(browser, true), { timeoutMs: PROMPT_TIMEOUT_MS }),
      )
      return after === 'off' ? revealAndWait(browser) : after
    },
  }
}
