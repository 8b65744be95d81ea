import type { SystemName } from '../../../platform/operating-system.ts'
import { exeBundle } from '../focus/windows-desktop.ts'

const SNAPSHOT_MAX_AGE_MS = 2000

interface RunningAppDeps {
  os: { name: SystemName }
  /** On a Mac. */
  runningAppsDetailed(options: {
    fresh: boolean
  }): Promise<readonly { name: string; pid: number; bundle?: string }[]>
  /** On Windows; the executables' names are without ".exe". */
  winDesktopSnapshot(
    maxAgeMs: number,
  ): Promise<{ apps: readonly { name: string; exe: string; pid: number }[] } | null>
}

/**
 * Returns a lookup of a process's app name and bundle id (on Windows the executable). Both are empty when
 * unknown.
 */
export function createRunningAppLookup({ os, runningAppsDetailed, winDesktopSnapshot }: RunningAppDeps) {
  const nobody = { name: '', bundle: '' }

  async function onMac(pid: number, fresh: boolean) {
    const app = (await runningAppsDetailed({ fresh })).find((each) => each.pid === pid)
    return app && { name: app.name, bundle: app.bundle ?? '' }
  }

  async function onWindows(pid: number) {
    const app = (await winDesktopSnapshot(SNAPSHOT_MAX_AGE_MS))?.apps.find((each) => each.pid === pid)
    return app && { name: app.name, bundle: exeBundle(app.exe) }
  }

  return async function appOf(pid: number): Promise<{ name: string; bundle: string }> {
    try {
      const app =
        os.name === 'win32' ? await onWindows(pid) : ((await onMac(pid, false)) ?? (await onMac(pid, true)))
      return app ?? nobody
    } catch {
      return nobody
    }
  }
}
