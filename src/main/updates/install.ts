import type { Jarn } from '../jarn.ts'
import { initUpdater } from './init-updater.ts'

export function installUpdates(jarn: Jarn): void {
  const { platform, shutdown, exitMarkers, surfaces, setup, tasks, ptt, account } = jarn
  jarn.updates = initUpdater({
    platform,
    shutdown,
    markers: exitMarkers,
    hardenPageContents: surfaces.hardenPageContents,
    gate: {
      taskRunning: tasks.taskRunning,
      backgroundBusy: tasks.backgroundBusy,
      pttHeld: ptt.pttHeld,
      onboardingOpen: setup.isOnboardingOpen,
      onboardingDone: setup.onboardingDone,
    },
    manualDownloadUrl: `${account.siteUrl}/download`,
  })
}
