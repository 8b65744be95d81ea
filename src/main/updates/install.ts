/*
 * Ties the updater to the application's lifecycle. At start it collects what initUpdater needs
 * from the other parts and maps their functions to the gate's probes. The relaunch clean-up then
 * reaches the updater through a variable that both callbacks share.
 */
import type { Platform } from '../../platform/platform.ts'
import type { Account } from '../account/install.ts'
import type { ExitMarkers } from '../lifecycle/exit-markers.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import type { Storage } from '../storage/install.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { initUpdater } from './init-updater.ts'
import type { GateProbes } from './install-gate.ts'

interface UpdatesDeps {
  platform: Platform
  lifecycle: Lifecycle
  shutdown: Shutdown
  exitMarkers: ExitMarkers
  storage: Storage
  account: Account
  surfaces: Surfaces
  setup: Pick<GateProbes, 'onboardingDone'> & { isOnboardingOpen(): boolean }
  /**
   * The probe is optional in GateProbes. Requiring it here makes a forgotten one a type error,
   * where the gate would otherwise take it for "not busy".
   */
  tasks: Required<Pick<GateProbes, 'backgroundBusy'>>
  ptt: Pick<GateProbes, 'pttHeld'>
}

export function installUpdates(deps: UpdatesDeps): void {
  const { platform, lifecycle, shutdown, exitMarkers, storage, account, surfaces, setup, tasks, ptt } = deps
  // Undefined until the start callback has run, so a relaunch before that has nothing to disarm.
  let updater: ReturnType<typeof initUpdater> | undefined

  lifecycle.onStart('updates', () => {
    updater = initUpdater({
      platform,
      shutdown,
      store: storage.settings,
      markers: exitMarkers,
      hardenPageContents: surfaces.hardenPageContents,
      gate: {
        taskRunning: surfaces.isGuideActive,
        backgroundBusy: tasks.backgroundBusy,
        pttHeld: ptt.pttHeld,
        onboardingOpen: setup.isOnboardingOpen,
        onboardingDone: setup.onboardingDone,
      },
      manualDownloadUrl: `${account.siteUrl}/download`,
    })
  })
  // A relaunch must not install a downloaded update.
  lifecycle.onCleanUp('relaunch', 'updates', () => updater?.disarmInstallOnQuit())
}
