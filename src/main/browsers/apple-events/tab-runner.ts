import type { TabIdentity } from '../page-scripts/contract.ts'
import { identityGuardJs } from '../page-scripts/tab-scripts.ts'
import type { OsaError, OsaFailure, RunBrowserScript } from './osascript.ts'
import { parseTabReply, withoutLastNewline } from './replies.ts'
import { frontTabScript, pinnedTabScript } from './scripts/page.ts'
import type { BrowserJsTarget, BrowserTabRef } from './targets.ts'

const FRONT_TAB_TIMEOUT_MS = 2000

export type TabRunResult = { ok: true; value: string; tab: BrowserTabRef } | OsaFailure
export type TabRunner = ReturnType<typeof createTabRunner>

/**
 * Runs page scripts in tabs. `onResult` learns of each run, with its error if it failed. `workerWindows` returns the ids of
 * a browser's windows that are not the user's.
 */
export function createTabRunner(
  runBrowserScript: RunBrowserScript,
  onResult: (app: string, error?: OsaError) => void,
  workerWindows: (app: string) => readonly number[] = () => [],
) {
  async function run({ app }: BrowserJsTarget, script: string, js: string, timeoutMs?: number) {
    const result = await runBrowserScript(script, { argv: [js], timeoutMs })
    onResult(app, result.ok ? undefined : result.error)
    return result
  }

  return {
    /** The tab in the result pins later runs, whichever tab comes to the front meanwhile. */
    async runInFrontTab(
      target: BrowserJsTarget,
      js: string,
      timeoutMs = FRONT_TAB_TIMEOUT_MS,
    ): Promise<TabRunResult> {
      const result = await run(target, frontTabScript(target, workerWindows(target.app)), js, timeoutMs)
      if (!result.ok) return result
      const reply = parseTabReply(result.out)
      if (!reply) return { ok: false, error: 'failed', detail: 'no tab in the reply' }
      const { value, ...ids } = reply
      return { ok: true, value, tab: { ...target, ...ids } }
    },

    /** With an identity, a tab that shows another page runs nothing, and the value is the guard's refusal. */
    async runInTab(
      tab: BrowserTabRef,
      js: string,
      { identity, timeoutMs }: { identity?: TabIdentity; timeoutMs?: number } = {},
    ): Promise<TabRunResult> {
      let script: string
      try {
        script = pinnedTabScript(tab)
      } catch {
        return { ok: false, error: 'no-tab', detail: 'invalid tab' }
      }
      const result = await run(tab, script, identity ? identityGuardJs(identity, js) : js, timeoutMs)
      if (!result.ok) return result
      return { ok: true, value: parseTabReply(result.out)?.value ?? withoutLastNewline(result.out), tab }
    },
  }
}
