/*
 * Joins four stateful parts, the front store, the Windows desktop, the running apps and the user's
 * app, behind one object. A read of the front tries its sources in order of cost, names the one
 * that answered and tells the other parts what it saw. The user's app and the list of running apps
 * are thus kept up to date by ordinary front reads, including quiet ones. The functions that serve
 * this exchange are held back from the returned object.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import type { FrontmostAppInfo } from '../../../shared/ipc/apps.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { mapToAppKey } from './app-keys.ts'
import { canonicalBrowserApp } from './browsers.ts'
import { createFrontStore } from './front-store.ts'
import { createRunningApps } from './running-apps.ts'
import { type AppRef, namedIn } from './same-app.ts'
import { createUserApp, type UserAppDeps } from './user-app.ts'
import { createWindowsDesktop, exeBundle } from './windows-desktop.ts'

const FRONTAPP_TIMEOUT_MS = 1500
const SCRIPT_TIMEOUT_MS = 2000

/** Prints the name and the bundle id of the application in front, with a comma between them. */
export const OSA_SCRIPT = `tell application "System Events"
  set frontProcess to first application process whose frontmost is true
  set bundleId to bundle identifier of frontProcess
  if bundleId is missing value then set bundleId to ""
  return (displayed name of frontProcess) & ", " & bundleId
end tell`

/**
 * `appNameOf` is not for the caller to give, since the running apps supply it below.
 */
interface FrontAppsDeps extends Omit<UserAppDeps, 'now' | 'appNameOf'> {
  os: Pick<OperatingSystem, 'name' | 'run'>
  runHelper: RunHelper
  /** The installed version of an application; empty while it isn't known. */
  cachedAppVersion(bundle: string): string
  now?(): number
}

/**
 * The source that answered. It goes into the log line and decides whether a version is looked up.
 */
type Via = 'ax' | 'store' | 'osascript' | 'win-desktop'

export type FrontApps = ReturnType<typeof createFrontApps>

/** Reads the front application, the user's application and the running ones. */
export function createFrontApps(given: FrontAppsDeps) {
  const deps = { now: Date.now, ...given }
  const { os, runHelper, cachedAppVersion } = deps
  // The order of these four matters, as later parts are built from functions of earlier ones.
  const { frontAppViaStore, ...store } = createFrontStore(deps.now)
  const { winFrontAppViaHelper, ...windowsDesktop } = createWindowsDesktop(deps)
  const { noteFrontIsRunning, ...running } = createRunningApps({ ...deps, ...windowsDesktop })
  const { noteFront, ...userApp } = createUserApp({ ...deps, ...running })

  async function onWindows(): Promise<AppRef | null> {
    const snapshot = await windowsDesktop.winDesktopSnapshot()
    // A snapshot can lack a front, for example when the helper sent a bare list of apps. Then a
    // separate command asks for the front alone.
    const front = snapshot?.front.name ? snapshot.front : await winFrontAppViaHelper(FRONTAPP_TIMEOUT_MS)
    return front && { name: front.name, bundle: exeBundle(front.exe) }
  }

  async function viaHelper(): Promise<AppRef | null> {
    // A failed or timed-out command counts as empty output, so the caller goes on to the script.
    const { stdout } = await runHelper(['frontapp'], { timeout: FRONTAPP_TIMEOUT_MS }).catch(() => ({
      stdout: '',
    }))
    const reply = asObject(parseJson(stdout))
    return reply?.ok === true ? namedIn(reply) : null
  }

  async function viaScript(): Promise<AppRef | null> {
    const options = { timeoutMs: SCRIPT_TIMEOUT_MS }
    const printed = await toolOutput(os, '/usr/bin/osascript', ['-e', OSA_SCRIPT], options)
    if (!printed) return null
    // A name may hold a comma, a bundle id never does.
    const [, name, bundle] = /^(.*),([^,]*)$/s.exec(printed) ?? ['', printed, '']
    // The first group is greedy and runs to the last comma: "Nuts, Bolts & Co, org.nuts" gives
    // "Nuts, Bolts & Co" and "org.nuts". Text without a comma becomes the name, with an empty
    // bundle.
    return { name: name!.trim(), bundle: bundle!.trim() }
  }

  async function readFront(fromStore: boolean): Promise<[AppRef | null, Via]> {
    if (os.name === 'win32') return [await onWindows(), 'win-desktop']
    if (os.name !== 'darwin') return [null, 'ax']
    // The store is used only when the caller allows it, since it may lag behind the screen.
    const stored = fromStore ? frontAppViaStore() : null
    if (stored) return [stored, 'store']
    const front = await viaHelper()
    return front ? [front, 'ax'] : [await viaScript(), 'osascript']
  }

  /** Never rejects: all fields are empty when no source answers. */
  async function getFrontmostAppInfo({ quiet = false, fromStore = false } = {}): Promise<FrontmostAppInfo> {
    const [front, via] = await readFront(fromStore)
    // Returns before anything is noted, so a failed read doesn't wipe out the last known front.
    if (!front) return { name: '', bundle: '', appKey: '' }
    const { name, bundle } = front
    const app = { name, bundle, appKey: mapToAppKey(name, bundle) }
    if (!quiet) {
      // On Windows the bundle is the name of a program file, for which no version is looked up.
      const version = bundle && via !== 'win-desktop' ? cachedAppVersion(bundle) : ''
      console.log(
        `[jarn-frontmost] name="${name}" bundle="${bundle}" appKey="${app.appKey}" via=${via} version="${version}"`,
      )
    }
    noteFront(app)
    // Jarn is left out, so that its own coming forward doesn't make the running apps be read
    // again.
    if (!deps.isJarnApp(name, bundle)) noteFrontIsRunning(name)
    return app
  }

  return {
    ...store,
    ...windowsDesktop,
    ...running,
    ...userApp,
    getFrontmostAppInfo,
    /** The browser to open a link in; empty when none is open. */
    async resolveOpenBrowser(): Promise<string> {
      // A browser in front wins over others that are open. This reads the live front, not the
      // store.
      const front = canonicalBrowserApp((await getFrontmostAppInfo()).name)
      return front || ((await running.runningBrowsers())[0] ?? '')
    },
  }
}
