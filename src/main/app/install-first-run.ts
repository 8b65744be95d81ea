import type { Jarn } from '../jarn.ts'
import { createFirstRun } from './first-run.ts'

/** Brings the character on, and a new user to the setup. */
export async function installFirstRun(jarn: Jarn): Promise<void> {
  const { platform, store, surfaces, setup, character } = jarn
  const firstRun = createFirstRun({
    ...surfaces,
    ...setup,
    ...character,
    store,
    packaged: platform.application.packaged,
  })
  jarn.resumeOnboarding = firstRun.resumeOnboarding
  surfaces.openCharacter(await setup.onboardingDone().catch(() => false))
  surfaces.showIsland({ reason: 'start' })
  firstRun.armFirstRun()
}
