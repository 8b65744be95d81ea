import type { Platform } from '../../platform/platform.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import { openedAtLogin } from '../setup/opened-at-login.ts'
import type { Storage } from '../storage/install.ts'
import type { Surfaces } from '../surfaces/install.ts'
import type { FirstRunDeps } from './first-run.ts'
import { createFirstRun } from './first-run.ts'
import { quitWhenSetupCloses } from './quit-handlers.ts'

interface InstallFirstRunDeps {
  platform: Platform
  lifecycle: Lifecycle
  shutdown: Shutdown
  storage: Storage
  surfaces: Surfaces
  setup: Pick<FirstRunDeps, 'onboardingDone' | 'openOnboardingWindow' | 'isOnboardingOpen'>
  firstRunSetup: Pick<FirstRunDeps, 'runFirstRun'>
  wizard: { onboardingFailureCount(): number }
}

/** Opens the character and the island, and the setup for a new user. Their pages call the areas started before. */
export function installFirstRun(deps: InstallFirstRunDeps) {
  const { platform, lifecycle, shutdown, storage, surfaces, setup } = deps
  const firstRun = createFirstRun({
    store: storage.sealed,
    packaged: platform.application.packaged,
    onboardingDone: setup.onboardingDone,
    runFirstRun: deps.firstRunSetup.runFirstRun,
    openOnboardingWindow: setup.openOnboardingWindow,
    isOnboardingOpen: setup.isOnboardingOpen,
    onboardingFailureCount: deps.wizard.onboardingFailureCount,
  })
  quitWhenSetupCloses({ platform, shutdown, setup })

  lifecycle.onStart('first-run', async () => {
    const isOnboarded = await setup.onboardingDone().catch(() => false)
    const opensSetup = !isOnboarded && !openedAtLogin(platform.loginItem)
    if (opensSetup) surfaces.sealIslandForSetup()
    surfaces.openCharacter(!opensSetup)
    surfaces.showIsland({ reason: 'start' })
    firstRun.armFirstRun()
  })
  return { resumeOnboarding: firstRun.resumeOnboarding }
}
