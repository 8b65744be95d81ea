import type { RunningApp } from '../../../desktop/focus/running-apps.ts'
import type { BrowserWindow } from '../contract.ts'

const CHECK_MS = 1000

export type RunningApps = (options: { fresh: true }) => Promise<readonly RunningApp[]>

/** Returns the browser's process id, or 0 while it does not run. */
export async function browserPid(app: string, runningApps: RunningApps): Promise<number> {
  const apps = await runningApps({ fresh: true }).catch(() => [])
  return apps.find(({ name }) => name === app)?.pid ?? 0
}

/**
 * Returns a check whether the browser is still the process that opened the window. After a restart the window's id may
 * name one of the user's.
 */
export function createSameBrowserCheck({ app, pid }: BrowserWindow, runningApps: RunningApps) {
  let seenAt = Number.NEGATIVE_INFINITY
  return async (): Promise<boolean> => {
    if (Date.now() - seenAt < CHECK_MS) return true
    if (!(pid > 0 && (await browserPid(app, runningApps)) === pid)) return false
    seenAt = Date.now()
    return true
  }
}
