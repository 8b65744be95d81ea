import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { appCalled } from '../apps/app-names.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { isId } from '../helper/system-id.ts'
import { canonicalBrowserApp } from './browsers.ts'
import type { WindowsDesktop } from './windows-desktop.ts'

const CACHE_MS = 5000
const CACHE_MS_WIN = 3000
const HELPER_TIMEOUT_MS = 2000
const SCRIPT_TIMEOUT_MS = 3000
const BUNDLE_MAX = 120

/** Prints a line for each application that isn't only in the background: its process id, a colon and its name. */
export const OSA_RUNNING_DETAIL = `set found to ""
tell application "System Events"
  repeat with anApp in (application processes whose background only is false)
    set found to found & (unix id of anApp) & ":" & (displayed name of anApp) & linefeed
  end repeat
end tell
return found`

export interface RunningApp {
  name: string
  /** What the system shows, where that is another name. */
  shownName?: string
  pid: number
  /** Set when the macOS helper reported it. */
  bundle?: string
}

function parseHelperApps(stdout: string): RunningApp[] {
  const rows = parseJson(stdout)
  return (Array.isArray(rows) ? rows : []).flatMap((row) => {
    const { name, shownName, pid, bundle } = asObject(row) ?? {}
    const app = { name: textOr(name, '').trim(), pid: Number(pid) }
    const shown = textOr(shownName, '').trim()
    const id = textOr(bundle, '').trim().slice(0, BUNDLE_MAX)
    return app.name && isId(app.pid)
      ? [{ ...app, ...(shown && { shownName: shown }), ...(id && { bundle: id }) }]
      : []
  })
}

function parseScriptApps(stdout: string): RunningApp[] {
  return stdout.split('\n').flatMap((line) => {
    const [, digits, name = ''] = /^\s*(\d+)\s*:(.*)$/.exec(line) ?? []
    const app = { name: name.trim(), pid: Number(digits) }
    return app.name && isId(app.pid) ? [app] : []
  })
}

interface RunningAppsDeps extends Pick<WindowsDesktop, 'winDesktopSnapshot'> {
  os: Pick<OperatingSystem, 'name' | 'run'>
  runHelper: RunHelper
  now(): number
}

/** Lists the applications that a person could switch to. Never rejects: a failed read returns an empty list. */
export function createRunningApps({ os, runHelper, winDesktopSnapshot, now }: RunningAppsDeps) {
  let kept: { at: number; apps: RunningApp[] } | undefined
  let reading: Promise<RunningApp[]> | undefined

  async function onWindows(fresh: boolean): Promise<RunningApp[]> {
    const snapshot = await winDesktopSnapshot(fresh ? 0 : CACHE_MS_WIN)
    const apps = new Map<string, RunningApp>()
    for (const { name, pid } of snapshot?.apps ?? [])
      if (!apps.has(name.toLowerCase())) apps.set(name.toLowerCase(), { name, pid })
    return [...apps.values()]
  }

  async function onMac(): Promise<RunningApp[] | null> {
    const { stdout } = await runHelper(['runningapps'], { timeout: HELPER_TIMEOUT_MS }).catch(() => ({
      stdout: '',
    }))
    const apps = parseHelperApps(stdout)
    if (apps.length > 0) return apps
    const script = await os
      .run('/usr/bin/osascript', ['-e', OSA_RUNNING_DETAIL], { timeoutMs: SCRIPT_TIMEOUT_MS })
      .catch(() => null)
    return script?.code === 0 ? parseScriptApps(script.stdout) : null
  }

  function readAndKeep(): Promise<RunningApp[]> {
    const started: Promise<RunningApp[]> = onMac()
      .then((apps) => {
        // A slow read may end after one that began later.
        if (apps && reading === started) kept = { at: now(), apps }
        return apps ?? []
      })
      .finally(() => {
        if (reading === started) reading = undefined
      })
    reading = started
    return started
  }

  async function runningAppsDetailed({ fresh = false } = {}): Promise<RunningApp[]> {
    if (os.name === 'win32') return onWindows(fresh)
    if (os.name !== 'darwin') return []
    if (!fresh && kept && now() - kept.at < CACHE_MS) return kept.apps
    // A fresh list must not come from a read that began before it was asked for.
    return (!fresh && reading) || readAndKeep()
  }

  /** Returns a running application's own name for one that the system shows, such as "Notizen", and others as they are. */
  async function appNameOf(shown: string): Promise<string> {
    return appCalled(await runningAppsDetailed(), shown)?.name ?? shown
  }

  const runningApps = async (): Promise<string[]> => (await runningAppsDetailed()).map(({ name }) => name)

  return {
    runningAppsDetailed,
    runningApps,
    appNameOf,
    /** Call with the application in front. One that has just started is missing in an older list. */
    noteFrontIsRunning(name: string): void {
      if (!kept?.apps.some((app) => app.name === name)) kept = undefined
    },
    async runningBrowsers(): Promise<string[]> {
      return [...new Set((await runningApps()).map(canonicalBrowserApp).filter(Boolean))]
    },
  }
}
