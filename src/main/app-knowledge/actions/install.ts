import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { pause } from '../../../shared/util/pause.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { installedAppRoots } from '../../desktop/apps/installed-apps.ts'
import { createInstalledBundleInfo, installedBundleDeps } from '../../desktop/apps/installed-bundle.ts'
import { askNamedApp } from '../../desktop/apps/named-app.ts'
import type { AtlasStore } from '../atlas/store.ts'
import { type ActionDesktopDeps, createActionDesktop } from './desktop.ts'
import { createAppActions, type FireDeps } from './fire.ts'
import { offeredActions } from './offered.ts'

/** The planner's call waits for it. The first list of the installed applications takes longer. */
const NAMED_WITHIN_MS = 100
/** These names are also common words, but not here. */
const CALL_RE = /\b(?:zoom|teams)(?= (?:meeting|call)\b)/i

interface AppActionsDeps
  extends Omit<ActionDesktopDeps, 'os' | 'apps'>,
    Pick<FireDeps, 'scripts' | 'policy'> {
  platform: { os: OperatingSystem }
  apps: ActionDesktopDeps['apps'] & { installedAppsCached(): Promise<string[]> }
  store: Pick<AtlasStore, 'lookup' | 'markSuspect'>
}

/** Runs the commands of applications that are known from documentation, and offers them to the planner. */
export function installAppActions({ platform, store, scripts, policy, ...desktop }: AppActionsDeps) {
  const { os } = platform
  const bundleInfo = createInstalledBundleInfo(installedBundleDeps(() => installedAppRoots(os), os))
  const actions = createAppActions({
    desktop: createActionDesktop({ os, ...desktop }),
    store,
    scripts,
    policy,
    home: os.homeFolder,
    sleep: pause,
    now: () => performance.now(),
  })
  async function namedBundle(ask: string): Promise<string | undefined> {
    const apps = await desktop.apps.installedAppsCached()
    const [callApp] = CALL_RE.exec(ask) ?? []
    const name = askNamedApp(ask, apps) || (callApp && askNamedApp(`open ${callApp}`, apps))
    return name ? (await bundleInfo(name))?.id : undefined
  }

  return {
    ...actions,
    /** Lists the commands that fit the ask, of the application in front and of the one that the ask names. */
    async offered(ask: string, front: { bundle?: string } | null): Promise<string> {
      const named = await settledWithin(namedBundle(ask), NAMED_WITHIN_MS, undefined)
      return offeredActions(store, ask, { named, front: front?.bundle })
    },
  }
}
