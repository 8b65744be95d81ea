/*
 * Takes the windows of named macOS applications out of full screen through the native helper.
 * Names are first resolved to processes, from the window list or else from the running
 * applications, and then the helper is asked for one process after another. A process that reports
 * no windows may be brought to the front and asked once more. The result adds up the windows that
 * left, and the remembered window list is dropped if there were any.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { DesktopWindow, WindowList } from '../../../shared/ipc/windows.ts'
import { pause } from '../../../shared/util/pause.ts'
import { isSameName } from '../apps/app-names.ts'
import type { AskHelper } from './ask-helper.ts'
import { namesOf } from './visible-windows.ts'

/** For several windows, each with its animation. */
const LEAVE_FULLSCREEN_TIMEOUT_MS = 8000
/** Until the desktop of an application that comes forward has slid in. */
const LEAVE_FULLSCREEN_ACTIVATE_MS = 800
const ACTIVATE_TIMEOUT_MS = 3000

export interface FullScreenDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  askHelper: AskHelper
  axBinaryPath(): string | null
  axControlAllowed(): boolean
  isLiveSetupActive(): boolean
  listWindows(options: { fresh: true; quiet: true }): Promise<WindowList>
  runningAppsDetailed(): Promise<readonly { name: string; pid: number }[]>
  forgetWindows(): void
  sleep?(ms: number): Promise<unknown>
}

interface FullscreenLeaveResult {
  /** How many windows left full screen, and of which applications. */
  left: number
  /**
   * In the caller's spelling as `namesOf` returns it, not the name the system reports, and without
   * repeats.
   */
  apps: string[]
}

/** Returns the applications' processes under the requested names. One without windows is included if it runs. */
function pidsForApps(
  names: readonly string[],
  windows: readonly Pick<DesktopWindow, 'app' | 'pid'>[],
  running: readonly { name: string; pid: number }[],
): Map<number, string> {
  // Keyed by process, so an application with several windows is asked only once.
  const pids = new Map<number, string>()
  const owners = windows.map(({ app, pid }) => ({ name: app, pid }))
  for (const name of namesOf(names)) {
    // Leaves out this program's own process and entries without a valid process id.
    const fits = (app: { name: string; pid: number }) =>
      app.pid > 0 && app.pid !== process.pid && isSameName(app.name, name)
    const shown = owners.filter(fits)
    // Running applications are consulted only for a name without listed windows. If two names fit
    // the same process, the first one keeps it.
    for (const { pid } of shown.length > 0 ? shown : running.filter(fits))
      if (!pids.has(pid)) pids.set(pid, name)
  }
  return pids
}

/** Takes the Mac's applications out of full screen. */
export function createFullScreen(deps: FullScreenDeps) {
  const { os, askHelper, axBinaryPath, axControlAllowed, isLiveSetupActive } = deps
  const { listWindows, runningAppsDetailed, forgetWindows, sleep = pause } = deps

  const leave = (pid: number) => askHelper(['leavefullscreen', `--pid=${pid}`], LEAVE_FULLSCREEN_TIMEOUT_MS)
  // A failure to activate is swallowed, as the second request to the helper shows whether it
  // worked.
  const activateAppByName = (name: string) =>
    os.run('/usr/bin/open', ['-a', name], { timeoutMs: ACTIVATE_TIMEOUT_MS }).catch(() => undefined)

  return async function leaveFullscreen(
    apps: readonly string[],
    { activate = true } = {},
  ): Promise<FullscreenLeaveResult> {
    const result: FullscreenLeaveResult = { left: 0, apps: [] }
    const names = namesOf(apps)
    // Live setup, missing permission, a missing helper or another system all give the empty
    // result, not an error.
    const may = os.name === 'darwin' && !isLiveSetupActive() && axControlAllowed() && axBinaryPath()
    if (names.length === 0 || !may) return result
    // If the running applications can't be read, the window owners alone still serve.
    const [{ windows }, running] = await Promise.all([
      listWindows({ fresh: true, quiet: true }),
      runningAppsDetailed().catch(() => []),
    ])
    const targets = pidsForApps(names, windows, running)
    if (targets.size === 0) return result

    // One at a time, because activating an application changes which one is in front, and the next
    // would disturb the wait.
    for (const [pid, name] of targets) {
      let reply = await leave(pid)
      // Windows on a desktop that isn't shown can't be seen until their application is in front.
      if (reply?.ok !== true && reply?.error === 'no-windows' && activate) {
        // Brings the application forward, which the user sees; callers prevent this with
        // `activate: false`.
        await activateAppByName(name)
        await sleep(LEAVE_FULLSCREEN_ACTIVATE_MS)
        reply = await leave(pid)
      }
      // No reply, a refusal and a count that isn't a positive number all add nothing, and the loop
      // goes on to the next process.
      const left = reply?.ok === true ? reply.left : 0
      if (typeof left !== 'number' || left <= 0) continue
      result.left += left
      // Several processes can belong to one name, which is listed once while their counts add up.
      if (!result.apps.includes(name)) result.apps.push(name)
    }
    // Windows that left full screen have new frames, so a list read earlier no longer holds.
    if (result.left > 0) forgetWindows()
    const told =
      result.left > 0
        ? `${result.left} window(s) across ${result.apps.length} app(s) (${result.apps.join(', ')})`
        : `none (${names.join(', ')})`
    console.log(`[jarn-windows] left fullscreen: ${told}`)
    return result
  }
}
