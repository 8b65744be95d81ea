import type { Platform } from '../../platform/platform.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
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
  setup: Omit<FirstRunDeps, 'store' | 'packaged' | 'getCharacterWindow' | 'ensureCharacterFollow'>
}

/** Opens the character and the island, and the setup for a new user. Their pages call the areas started before. */
export function installFirstRun(deps: InstallFirstRunDeps) {
  const { platform, lifecycle, shutdown, storage, surfaces, setup } = deps
  const firstRun = createFirstRun({
    store: storage.sealed,
    packaged: platform.application.packaged,
    getCharacterWindow: surfaces.getCharacterWindow,
    ensureCharacterFollow: surfaces.ensureCharacterFollow,
    onboardingDone: setup.onboardingDone,
    runFirstRun: setup.runFirstRun,
    openStage: setup.openStage,
    setStageCharacterGetter: setup.setStageCharacterGetter,
    openOnboardingWindow: setup.openOnboardingWindow,
    isOnboardingOpen: setup.isOnboardingOpen,
    onboardingFailureCount: setup.onboardingFailureCount,
  })
  quitWhenSetupCloses({ platform, shutdown, setup })

  lifecycle.onStart('first-run', async () => {
    surfaces.openCharacter(await setup.onboardingDone().catch(() => false))
    surfaces.showIsland({ reason: 'start' })
    firstRun.armFirstRun()
  })
  return { resumeOnboarding: firstRun.resumeOnboarding }
}
