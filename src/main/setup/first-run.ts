import type { SystemName } from '../../platform/operating-system.ts'
import type { Progress } from './progress.ts'
import type { ReturningVerdict } from './returning-account.ts'

/** "none" shows nothing, and "wizard" leaves it to the caller to open the onboarding window. */
export interface FirstRunPlan {
  kind: 'none' | 'wizard' | 'stage'
}

/** "launch" when Jarn starts, and "request" when the setup is asked for later. */
export type FirstRunCause = 'launch' | 'request'

const STAGE_PLATFORMS: readonly SystemName[] = ['darwin', 'win32']

interface FirstRunDeps {
  system: SystemName
  progress: Progress
  isActive(): boolean
  openedAtLogin(): boolean
  start(): void
  returningAtFirstRun(): Promise<ReturningVerdict>
  completeAsReturning(reason: string, at: FirstRunCause): Promise<unknown>
  /** Shows the stage, or brings it forward. */
  openStage(): void
}

/** Decides what a user who has not finished the setup meets. */
export function createFirstRun(deps: FirstRunDeps) {
  const { progress, isActive } = deps

  /** Carries the progress in the older onboarding window over to the stage. */
  function migrateWizardProgress(): void {
    const step = progress.wizardStep()
    // Its first step is the sign-in.
    if (progress.scene() || typeof step !== 'number' || !Number.isFinite(step) || step < 1) return
    progress.saveScene('setup', 'name')
    progress.save('stage', 1)
    console.log(`[jarn-setup] migrated from the wizard (step ${step}): the stage starts at setup, Name`)
  }

  return async function runFirstRun(why: FirstRunCause): Promise<FirstRunPlan> {
    if (progress.done()) return { kind: why === 'launch' ? 'none' : 'wizard' }
    const hasStage = STAGE_PLATFORMS.includes(deps.system)
    if (isActive()) {
      if (hasStage) deps.openStage()
      return { kind: hasStage ? 'stage' : 'wizard' }
    }

    const verdict = await deps.returningAtFirstRun()
    if (verdict.returning) {
      console.log(
        `[jarn-setup] first run (${why}): ${verdict.reason} with no done flag; setup is not shown again`,
      )
      progress.clear('stage', 'scene', 'step', 'characterPicked', 'wizardStep')
      await deps
        .completeAsReturning(verdict.reason, why)
        .catch((error) => console.warn('[jarn-setup] completing setup for an existing user failed:', error))
      return { kind: why === 'launch' ? 'none' : 'wizard' }
    }
    if (why === 'launch' && deps.openedAtLogin()) {
      console.log('[jarn-setup] a login has started Jarn: setup waits until the user opens it')
      return { kind: 'none' }
    }
    if (!hasStage) return { kind: 'wizard' }
    // Another call may have started it meanwhile.
    if (!isActive()) {
      migrateWizardProgress()
      deps.start()
    }
    deps.openStage()
    return { kind: 'stage' }
  }
}
