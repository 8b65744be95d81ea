/*
 * Finds an app that can take the front from Jarn and activates it. The candidates are the app that
 * the ask names, the app the user was in and the recent focus history; they go to
 * `handOffFromJarn` as callbacks, together with the checks and the activation. The result has
 * three meanings: the app that took the front, null when none took it, or `NO_KNOWN_USER_APP` when
 * nothing was activated because the user's app is not known.
 */
import { pause } from '../../../../shared/util/pause.ts'
import { agentNameMeansLiveSession } from '../../../desktop/apps/named-app.ts'
import { NO_KNOWN_USER_APP } from '../../../desktop/focus/focus-state.ts'
import { handOffFromJarn } from '../../../desktop/focus/hand-off.ts'
import { type AppRef, sameApp } from '../../../desktop/focus/same-app.ts'
import { isSystemAgentApp } from '../../../desktop/focus/system-agents.ts'
import { userAppSourceIsKnown } from '../../../desktop/focus/user-app.ts'
import type { Desktop } from '../executor/deps.ts'
import type { RunState } from './run-state.ts'

/** Returns the hook that gives the front to the ask's or the user's app while one of Jarn's windows has it. */
export function createHandBack({ apps, perception, liveAgentSessions }: Desktop, run: RunState) {
  // Jarn's own process is excluded by pid, so the front is not handed back to itself.
  const runningAs = (running: readonly { name: string; pid: number; bundle?: string }[], app: AppRef) =>
    running.find(({ name, pid, bundle = '' }) => pid !== process.pid && sameApp({ name, bundle }, app))

  // Null unless the pin is armed and the named app is running. It is also null when the name may
  // mean a live agent session in the user's app, as activating an app of that name would then be
  // wrong.
  async function askAppRunning(): Promise<AppRef | null> {
    const { askApp } = run.pin.snapshot()
    if (!run.pin.armed() || !askApp) return null
    const user = await apps.knownUserFrontmostApp()
    if (user && agentNameMeansLiveSession(askApp.name, liveAgentSessions(), user.name)) return null
    const found = runningAs(await apps.runningAppsDetailed(), askApp)
    const app = found && { name: found.name, bundle: found.bundle ?? '' }
    return app && !run.isJarn(app) && !isSystemAgentApp(app.name, app.bundle) ? app : null
  }

  async function activatable(app: AppRef): Promise<boolean> {
    if (isSystemAgentApp(app.name, app.bundle)) return false
    const running = await apps.runningAppsDetailed({ fresh: true })
    // An empty list says nothing about the app, so it does not block. Otherwise the app must be in
    // the fresh list, because `run.activate` would start one that has quit.
    return running.length === 0 || !!runningAs(running, app)
  }

  return async function handBack(): Promise<AppRef | null | typeof NO_KNOWN_USER_APP> {
    const { front, unknownUserApp, declined, preferred, fromHistory } = await handOffFromJarn({
      preferred: askAppRunning,
      async resolveUserApp() {
        const app = await apps.resolveUserFrontmostApp()
        // An app from an uncertain source is passed on as a guess, so the hand-off can decline it.
        return app && { name: app.name, bundle: app.bundle, guessed: !userAppSourceIsKnown(app.source) }
      },
      focusHistory: () =>
        perception.live
          .recentFronts()
          .filter(({ name, bundle, pid }) => pid !== process.pid && !isSystemAgentApp(name, bundle)),
      activatable,
      activate: ({ name }) => run.activate({ name }),
      reread: run.readFront,
      isJarn: run.isJarn,
      wait: pause,
      now: Date.now,
    })
    if (front) {
      const to = preferred ? 'to the app the ask names' : 'back to'
      const source = fromHistory ? ' (from the focus history)' : ''
      console.log(`[jarn-focus] Jarn was frontmost — handed focus ${to} "${front.name}"${source}`)
      return front
    }
    // Checked only after `front`, as a hand-off that worked needs no further explanation.
    if (!unknownUserApp) {
      console.log('[jarn-focus] Jarn is frontmost and no user app took focus back — refusing')
      return null
    }
    const skipped = declined ? ` (not activating "${declined}": a guess or not an app anyone works in)` : ''
    console.log(
      `[jarn-focus] Jarn is frontmost and the app the user was in is not known${skipped}; no app activated, read-only frame until the task activates its app`,
    )
    return NO_KNOWN_USER_APP
  }
}
