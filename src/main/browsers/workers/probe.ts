/*
 * Picks one of two routes by the default browser's name: Accessibility for the Firefox family,
 * JavaScript through Apple Events for the rest. On both, what is already known (a setting or a
 * remembered refusal) is looked at first, then the process id, and the browser itself is asked
 * last. A refusal is returned as a value with a reason and a line of detail. No result is kept
 * here between calls.
 */
import type { BrowserFallback } from '../../../shared/crews/crew.ts'
import { canonicalBrowserApp } from '../../desktop/focus/browsers.ts'
import type { RunBrowserScript } from '../apple-events/osascript.ts'
import type { ScriptAccess } from '../apple-events/script-access.ts'
import { windowCountScript } from '../apple-events/scripts/windows.ts'
import { type BrowserJsTarget, browserJsTarget, isFirefoxFamily } from '../apple-events/targets.ts'
import { jsOffHint } from './apple-events/driver.ts'
import { deniedDetail } from './apple-events/open-session.ts'
import { browserPid, type RunningApps } from './apple-events/same-browser.ts'
import { errorOf, type FirefoxAx } from './firefox/helper.ts'

const SCRIPT_TIMEOUT_MS = 3000
const FIREFOX_TIMEOUT_MS = 4000

/** Whether a worker can have a window in the user's default browser, and how it is reached there. */
export type BrowserProbe =
  | { ok: true; app: string; pid: number; target?: BrowserJsTarget }
  | { ok: false; reason: BrowserFallback; app?: string; detail: string }

export interface ProbeDeps {
  defaultBrowser(): string
  access: Pick<ScriptAccess, 'offReason' | 'waitsForRetry'>
  runBrowserScript: RunBrowserScript
  firefoxAx: FirefoxAx
  runningApps: RunningApps
  axControlAllowed(): boolean
}

export function createBrowserProbe(deps: ProbeDeps) {
  const { defaultBrowser, access, runBrowserScript, firefoxAx, runningApps, axControlAllowed } = deps

  // Success carries no `target` here, since this family is not reached through Apple Events.
  async function probeFirefox(app: string): Promise<BrowserProbe> {
    const denied = (detail: string) => ({ ok: false, reason: 'automation-denied', app, detail }) as const
    if (!axControlAllowed()) {
      return denied(
        `Accessibility control is off in Jarn's Privacy settings, and ${app} is driven through Accessibility.`,
      )
    }
    // Without a process id there is nothing to send the request to, so this comes before the
    // helper is called.
    const pid = await browserPid(app, runningApps)
    if (!pid) return { ok: false, reason: 'no-browser', app, detail: `${app} is not open.` }
    // The listed windows are not used. The call only shows whether Accessibility reaches this
    // process.
    const reply = await firefoxAx('windows', { pid }, FIREFOX_TIMEOUT_MS)
    if (reply.ok) return { ok: true, app, pid }
    const error = errorOf(reply)
    if (error === 'accessibility-denied') {
      return denied(
        `Jarn is not allowed to use Accessibility (System Settings > Privacy & Security > Accessibility), and ${app} is driven through it.`,
      )
    }
    // Every other error ends as `unsupported-browser`, and its own code survives only in the
    // detail.
    const detail = `${app} could not be read through Accessibility (${error}).`
    return { ok: false, reason: 'unsupported-browser', app, detail }
  }

  return async (): Promise<BrowserProbe> => {
    const name = defaultBrowser()
    // A name without a canonical form is used as it stands; an empty one ends at the next check,
    // without `app`.
    const app = canonicalBrowserApp(name) || name
    if (!app) return { ok: false, reason: 'no-browser', detail: 'No default browser was found.' }
    if (isFirefoxFamily(app)) return probeFirefox(app)
    const target = browserJsTarget(app)
    if (!target) {
      const detail = `${app} cannot be driven with JavaScript from Apple Events.`
      return { ok: false, reason: 'unsupported-browser', app, detail }
    }
    // Built ahead because both a remembered refusal and a fresh one return it. The slice drops the
    // last character of the detail, so that the path in brackets comes before the full stop.
    const denied = {
      ok: false,
      reason: 'automation-denied',
      app,
      detail: `${deniedDetail(app).slice(0, -1)} (System Settings > Privacy & Security > Automation).`,
    } as const
    // The user may have changed the setting since, so an old refusal does not count.
    const off = access.waitsForRetry(app) ? access.offReason(app) : undefined
    if (off === 'automation-denied') return denied
    // Any other remembered reason is reported as page scripts being off.
    if (off) return { ok: false, reason: 'js-off', app, detail: jsOffHint(target) }
    const pid = await browserPid(app, runningApps)
    if (!pid) return { ok: false, reason: 'no-browser', app, detail: `${app} is not open.` }
    const count = await runBrowserScript(windowCountScript(target), { timeoutMs: SCRIPT_TIMEOUT_MS })
    // Only a denial counts here. After any other failure of the count the answer is still `ok:
    // true`.
    if (!count.ok && count.error === 'automation-denied') return denied
    return { ok: true, app, pid, target }
  }
}
