/*
 * Reports a setup that is inactive and done: no window is open, the first run resolves to `none`,
 * and the calls that open windows do nothing.
 */
import type { AppWindow } from '../../platform/windows.ts'

/** The first-run setup. Until it is built, setup counts as done. */
export const setup = {
  state: () => ({ active: false, stage: 0, stageName: 'intro' as const }),
  isLiveSetupReplay: () => false,
  getStageWindow: (): AppWindow | null => null,
  stageDisplay: () => null,
  isOnboardingOpen: () => false,
  onboardingDone: async () => true,
  openOnboardingWindow() {},
  onboardingFailureCount: () => 0,
  runFirstRun: async () => ({ kind: 'none' as const }),
  openStage() {},
  setStageCharacterGetter() {},
  markStageQuitting() {},
  bringSetupFront() {},
}
