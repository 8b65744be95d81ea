import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { toolOutput } from '../../../platform/tool-output.ts'
import type { FrontmostAppInfo } from '../../../shared/ipc/apps.ts'
import type { DesktopWindow } from '../../../shared/ipc/windows.ts'
import { mapToAppKey } from './app-keys.ts'
import { sameApp } from './same-app.ts'
import { isSystemAgentApp } from './system-agents.ts'
import { exeBundle } from './windows-desktop.ts'

/** How long an answer is taken for granted. After that the user may be in another application. */
const UNCHANGED_MS = 1000
/** How long the application that was last seen in front counts as known to be the user's, if the system agrees. */
const SNAPSHOT_TTL_MS = 30_000
const LSAPPINFO_TIMEOUT_MS = 1500

/** "activation" is the system's order of use; "window-stack" and "stale" are guesses. */
type UserAppSource = 'snapshot' | 'activation' | 'window-stack' | 'stale'

export interface UserApp extends FrontmostAppInfo {
  source: UserAppSource
}

/** Only an application that the user is known to have been in may be brought to the front for them. */
export const userAppSourceIsKnown = (source: UserAppSource): boolean =>
  source === 'snapshot' || source === 'activation'

/** Reads `ASN:0x0-0x1001-"Google_Chrome": …`, the application that was used last coming first. */
const parseVisibleProcessList = (stdout: string): string[] =>
  [...stdout.matchAll(/"([^"]+)"/g)].map(([, name]) => name!.replaceAll('_', ' '))

export interface UserAppDeps {
  os: Pick<OperatingSystem, 'name' | 'run'>
  isJarnApp(name: string, bundle: string): boolean
  listWindows(options: { quiet: true }): Promise<{ windows: readonly DesktopWindow[] }>
  /** The name of the application that the system shows under this one. */
  appNameOf(shown: string): Promise<string>
  now(): number
}

/** Remembers and finds the application that the user works in while one of Jarn's own windows is in front. */
export function createUserApp({ os, isJarnApp, listWindows, appNameOf, now }: UserAppDeps) {
  let last: { at: number; app: FrontmostAppInfo } | undefined
  let recovered: { at: number; app: UserApp } | undefined
  let reading: Promise<string[]> | undefined

  const isUserApp = (name: string, bundle: string) =>
    name !== '' && !isJarnApp(name, bundle) && !isSystemAgentApp(name, bundle)

  async function readRecency(): Promise<string[]> {
    const options = { timeoutMs: LSAPPINFO_TIMEOUT_MS }
    const printed = await toolOutput(os, '/usr/bin/lsappinfo', ['visibleProcessList'], options)
    const names = await Promise.all(parseVisibleProcessList(printed).map(appNameOf))
    return names.filter((name) => isUserApp(name, ''))
  }

  /** An ask needs it in several places at once. They share one process. */
  async function userAppsByRecency(): Promise<string[]> {
    if (os.name !== 'darwin') return []
    reading ??= readRecency().finally(() => {
      reading = undefined
    })
    return reading
  }

  async function firstUserAppInZOrder(): Promise<{ name: string; bundle: string } | undefined> {
    const { windows } = await listWindows({ quiet: true }).catch(() => ({ windows: [] }))
    return windows
      .filter(({ onScreen, overlay }) => onScreen && !overlay)
      .map(({ app, bundle, exe = '' }) => ({ name: app, bundle: bundle ?? exeBundle(exe) }))
      .find(({ name, bundle }) => isUserApp(name, bundle))
  }

  function recover(source: UserAppSource, name: string, bundle: string, how: string): UserApp {
    const why = last ? 'stale' : 'empty'
    console.log(`[jarn-frontmost] pre-focus snapshot was ${why} — ${how}`)
    const app: UserApp = { name, bundle, appKey: mapToAppKey(name, bundle), source }
    recovered = { at: now(), app }
    return app
  }

  async function resolveUserFrontmostApp(): Promise<UserApp | null> {
    const seen = last && now() - last.at < SNAPSHOT_TTL_MS ? last : undefined
    if (seen && now() - seen.at < UNCHANGED_MS) return { ...seen.app, source: 'snapshot' }
    if (recovered && now() - recovered.at < UNCHANGED_MS) return recovered.app
    const [latest] = await userAppsByRecency()
    const top = latest ? { name: latest, bundle: '' } : await firstUserAppInZOrder()
    if (seen && (!top || sameApp(top, seen.app))) {
      if (top && last === seen) last = { ...seen, at: now() }
      return { ...seen.app, source: 'snapshot' }
    }
    if (latest) {
      const how = `"${latest}" is the last active app (the system's activation order)`
      return recover('activation', latest, '', how)
    }
    if (top) {
      const how = `recovered "${top.name}" from the window stack (a guess: context only, never activated)`
      return recover('window-stack', top.name, top.bundle, how)
    }
    return last ? { ...last.app, source: 'stale' } : null
  }

  return {
    /** Records the result of a front read. */
    noteFront(app: FrontmostAppInfo): void {
      if (isUserApp(app.name, app.bundle)) last = { at: now(), app }
    },
    getLastUserFrontmostApp: (): FrontmostAppInfo | null => last?.app ?? null,
    resolveUserFrontmostApp,
    /** The user's application, unless it would be a guess. */
    async knownUserFrontmostApp(): Promise<UserApp | null> {
      const app = await resolveUserFrontmostApp()
      return app && userAppSourceIsKnown(app.source) ? app : null
    },
    userAppsByRecency,
  }
}
