import { setTimeout as wait } from 'node:timers/promises'
import type { RunBrowserScript } from '../apple-events/osascript.ts'
import { windowCountScript } from '../apple-events/scripts/windows.ts'
import { browserJsTarget } from '../apple-events/targets.ts'
import type { HiddenApps } from './hidden-apps.ts'

const START_TIMEOUT_MS = 15_000
const RETRY_MS = 250
/** A browser opens its first windows a moment after it has started. */
const SETTLE_MS = 1500

interface AppleEventsBrowserDeps {
  hidden: HiddenApps
  runBrowserScript: RunBrowserScript
  isRunning(app: string): Promise<boolean>
  settleMs?: number
}

interface Launch {
  holders: Set<string>
  /** How many windows it began with. Undefined when they could not be counted. */
  baseline: number | undefined
}

/** Starts the user's closed Safari or Chromium browser for tasks, and quits it unless the user uses it. */
export function createAppleEventsBrowsers(deps: AppleEventsBrowserDeps) {
  const { hidden, runBrowserScript, isRunning, settleMs = SETTLE_MS } = deps
  const launches = new Map<string, Promise<Launch>>()

  async function windowCount(app: string): Promise<number | undefined> {
    const target = browserJsTarget(app)
    const counted = target && (await runBrowserScript(windowCountScript(target)))
    return counted?.ok ? Number(counted.out) : undefined
  }

  async function launchAppleScriptApp(app: string): Promise<Launch> {
    await hidden.start(app)
    const deadline = Date.now() + START_TIMEOUT_MS
    while (!(await isRunning(app).catch(() => false))) {
      if (Date.now() >= deadline) {
        hidden.leave(app)
        throw new Error(`${app} did not start in time`)
      }
      await wait(RETRY_MS)
    }
    await wait(settleMs)
    const baseline = await windowCount(app)
    console.log(
      `[jarn-user-browser] launched the user's ${app} hidden, with their own profile and no remote-debugging port`,
    )
    return { holders: new Set(), baseline }
  }

  return {
    isLaunched: (app: string): boolean => launches.has(app),

    /** Starts it, or joins the running one. Rejects with a clause for the worker. */
    async launchUserAppleScriptBrowser(holder: string, app: string): Promise<void> {
      const running = launches.get(app) ?? launchAppleScriptApp(app)
      launches.set(app, running)
      try {
        ;(await running).holders.add(holder)
      } catch (error) {
        launches.delete(app)
        throw error
      }
    },

    /** Joins a browser that runs for other tasks. Returns whether there is one. */
    async join(holder: string, app: string): Promise<boolean> {
      const running = await launches.get(app)?.catch(() => undefined)
      running?.holders.add(holder)
      return running !== undefined
    },

    /** Call it after the task has closed its own windows: any further ones are the user's. */
    async releaseUserAppleScriptBrowser(holder: string): Promise<void> {
      for (const [app, launching] of launches) {
        const running = await launching.catch(() => undefined)
        if (!running?.holders.delete(holder) || running.holders.size > 0) continue
        launches.delete(app)
        const { baseline } = running
        const now = await windowCount(app)
        const isUnchanged = baseline !== undefined && now !== undefined && now <= baseline
        if (!isUnchanged) hidden.leave(app)
        else if (await hidden.quitUnlessTaken(app))
          console.log(
            `[jarn-user-browser] quit the ${app} Jarn launched hidden (the user never brought it up)`,
          )
      }
    },
  }
}
