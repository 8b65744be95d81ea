import { toolSucceeds } from '../../../../platform/tool-output.ts'
import { cleanName, isSameName } from '../../../desktop/apps/app-names.ts'
import { winLaunchNames } from '../../../desktop/apps/windows-apps.ts'
import type { OpenResult } from '../../tools/open/deps.ts'
import type { OpenerDeps } from './deps.ts'

const LAUNCH_TIMEOUT_MS = 8000
const REOPEN_TIMEOUT_MS = 4000
/** How long an app may take to show its first window. */
const WINDOW_WAIT_MS = 5000
const NOT_FOUND: OpenResult = { ok: false, error: 'not_found' }
const LAUNCH_FAILED: OpenResult = { ok: false, error: 'launch_failed' }

/** Raises an app that has a window: Windows would start another copy of it. */
async function openOnWindows({ apps, windows }: OpenerDeps, name: string): Promise<OpenResult> {
  const target = await apps.resolveWindowsApp(name)
  if (!target) return NOT_FOUND
  const names = winLaunchNames(name, target)
  if ((await windows.winRaiseAppWindow({ names }, 0)).ok) return { ok: true }
  if (!(await apps.launchWindowsTarget(target)).ok) return LAUNCH_FAILED
  await windows.winRaiseAppWindow({ names }, WINDOW_WAIT_MS)
  return { ok: true }
}

async function launch({ os }: OpenerDeps, name: string): Promise<OpenResult> {
  const run = await os.run('/usr/bin/open', ['-a', name], { timeoutMs: LAUNCH_TIMEOUT_MS }).catch(() => null)
  if (run?.code === 0) return { ok: true }
  return /unable to find/i.test(run?.stderr ?? '') ? NOT_FOUND : LAUNCH_FAILED
}

/** Starts an app, or finds it running, and brings it to the front. */
export async function launchAndActivate(deps: OpenerDeps, given: string): Promise<OpenResult> {
  const { os, loopOs, apps } = deps
  const name = cleanName(given)
  // With a path, the system would run any program on the disk.
  if (!name || /[/\\]/.test(name)) return NOT_FOUND
  if (os.name === 'win32') return openOnWindows(deps, name)
  const launched = await launch(deps, name)
  if (!launched.ok) {
    // The system opens apps by their own names only.
    const own = launched === NOT_FOUND ? await apps.appNameOf(name) : name
    return own === name ? launched : { ...(await launchAndActivate(deps, own)), app: own }
  }
  const running = (await apps.runningAppsDetailed({ fresh: true })).find((app) => isSameName(app.name, name))
  if (running && !(await loopOs.activate(running.pid, running.name)))
    await toolSucceeds(os, '/usr/bin/open', ['-a', running.name], { timeoutMs: REOPEN_TIMEOUT_MS })
  return launched
}
