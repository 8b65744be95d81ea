import { reportError } from '../logging/error-reports.ts'
import type { SealedKeyValueStore } from '../storage/sealed-key-value-store.ts'

/** The steps of the older setup window. */
const ONBOARDING_STEP_COUNT = 5
/** Lets the rest of the launch finish first. */
export const FIRST_RUN_DELAY_MS = 1500
/** How long the setup window takes to fail permanently. */
export const ONBOARDING_SECOND_CHANCE_MS = 30_000

export interface FirstRunDeps {
  store: Pick<SealedKeyValueStore, 'get'>
  packaged: boolean
  /** Whether the user has been through the setup. */
  onboardingDone(): Promise<boolean>
  /** Chooses the first-run experience, and opens it when that is the stage. */
  runFirstRun(why: 'launch'): Promise<{ kind: 'none' | 'wizard' | 'stage' }>
  /** Without a step it brings the open window forward. */
  openOnboardingWindow(step?: number): void
  isOnboardingOpen(): boolean
  onboardingFailureCount(): number
}

/** Returns the step to resume at, from the stored value. */
export function resumeStepFrom(saved: unknown): number {
  if (typeof saved !== 'number' || !Number.isFinite(saved)) {
    if (saved !== undefined && saved !== null) {
      console.warn(
        `[jarn-desktop] onboarding: stored step is not a usable number (${typeof saved} ${saved}) — starting at the top`,
      )
    }
    return 0
  }
  const step = Math.floor(saved)
  const last = ONBOARDING_STEP_COUNT - 1
  if (step < 0) {
    console.warn(`[jarn-desktop] onboarding: stored step ${step} is negative — starting at the top`)
    return 0
  }
  if (step > last) {
    console.warn(
      `[jarn-desktop] onboarding: stored step ${step} is past the end of this flow (0..${last}) — it was written by a longer flow; resuming on the last step (${last}) rather than the first`,
    )
    return last
  }
  return step
}

/** Brings a user who has not finished the setup back to it. */
export function createFirstRun(deps: FirstRunDeps) {
  const { store, isOnboardingOpen, openOnboardingWindow, onboardingFailureCount } = deps

  async function readProgress() {
    const [completed, saved] = await Promise.all([
      deps.onboardingDone().catch(() => false),
      store.get('onboardingStep').catch(() => undefined),
    ])
    return { completed, saved }
  }

  /** A window that failed to load closes itself and is retried once. */
  function giveSecondChance(step: number, failuresBefore: number): void {
    if (isOnboardingOpen() || onboardingFailureCount() === failuresBefore) return
    console.warn('[jarn-desktop] onboarding: setup could not run and was torn down — reopening once')
    reportError('onboarding window failed and was torn down at first-run launch', {
      where: 'onboarding.never_appeared',
      level: 'warning',
      data: { step, packaged: deps.packaged },
    })
    openOnboardingWindow(step)
  }

  async function openAtLaunch(): Promise<void> {
    try {
      const { completed, saved } = await readProgress()
      if (completed) {
        console.log('[jarn-desktop] onboarding: already completed — not opening')
        return
      }
      const plan = await deps.runFirstRun('launch')
      if (plan.kind !== 'wizard') return
      const step = resumeStepFrom(saved)
      console.log(
        `[jarn-desktop] onboarding: not completed — opening at step ${step}${step > 0 ? ' (resumed)' : ''}`,
      )
      const failures = onboardingFailureCount()
      openOnboardingWindow(step)
      setTimeout(giveSecondChance, ONBOARDING_SECOND_CHANCE_MS, step, failures).unref()
    } catch (error) {
      console.error('[jarn-desktop] onboarding: failed to open at startup —', error)
      reportError(error, 'onboarding.startup_open_failed')
    }
  }

  return {
    /** Checks the setup state once, shortly after launch. */
    armFirstRun(): void {
      setTimeout(openAtLaunch, FIRST_RUN_DELAY_MS).unref()
    },

    async resumeOnboarding(why: string): Promise<void> {
      const { completed, saved } = await readProgress()
      if (completed) return
      if (isOnboardingOpen()) {
        console.log(`[jarn-desktop] onboarding: ${why} — setup is already open, bringing it forward`)
        openOnboardingWindow()
        return
      }
      const step = resumeStepFrom(saved)
      console.log(`[jarn-desktop] onboarding: ${why} — reopening setup at step ${step}`)
      openOnboardingWindow(step)
    },
  }
}
