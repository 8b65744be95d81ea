import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { reportError } from '../logging/error-reports.ts'
import {
  createFirstRun,
  FIRST_RUN_DELAY_MS,
  type FirstRunDeps,
  ONBOARDING_SECOND_CHANCE_MS,
  resumeStepFrom,
} from './first-run.ts'

vi.mock('../logging/error-reports.ts', () => ({ reportError: vi.fn() }))

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.clearAllMocks()
})

it.each([
  [undefined, 0, false],
  [null, 0, false],
  [2.9, 2, false],
  [4, 4, false],
  [7, 4, true],
  [-0.5, 0, true],
  ['3', 0, true],
  [Number.NaN, 0, true],
])('resumes from a stored step of %s at step %i', (saved, step, warns) => {
  expect(resumeStepFrom(saved)).toBe(step)
  expect(console.warn).toHaveBeenCalledTimes(warns ? 1 : 0)
})

function setUp(
  { completed = false, step }: { completed?: boolean | Error; step?: number },
  plan: 'none' | 'wizard' | 'stage' = 'wizard',
) {
  const state = { open: false, failures: 0 }
  const deps = {
    store: {
      get: async (key: string) => (key === 'onboardingStep' ? step : undefined),
    },
    async onboardingDone() {
      if (completed instanceof Error) throw completed
      return completed
    },
    packaged: true,
    runFirstRun: vi.fn<FirstRunDeps['runFirstRun']>(async () => ({ kind: plan })),
    openOnboardingWindow: vi.fn(),
    isOnboardingOpen: () => state.open,
    onboardingFailureCount: () => state.failures,
  }
  return { ...deps, state, firstRun: createFirstRun(deps) }
}

it('opens the setup at the saved step, and retries once if its window failed', async () => {
  const { firstRun, openOnboardingWindow, state } = setUp({ step: 2 })
  firstRun.armFirstRun()
  await vi.advanceTimersByTimeAsync(FIRST_RUN_DELAY_MS)
  expect(openOnboardingWindow.mock.calls).toEqual([[2]])
  state.failures += 1
  await vi.advanceTimersByTimeAsync(ONBOARDING_SECOND_CHANCE_MS)
  expect(openOnboardingWindow.mock.calls).toEqual([[2], [2]])
  expect(reportError).toHaveBeenCalledOnce()
  state.failures += 1
  await vi.advanceTimersByTimeAsync(10 * ONBOARDING_SECOND_CHANCE_MS)
  expect(openOnboardingWindow).toHaveBeenCalledTimes(2)
})

it('does not reopen a setup that the user closed', async () => {
  const { firstRun, openOnboardingWindow } = setUp({ completed: new Error('unreadable') })
  firstRun.armFirstRun()
  await vi.advanceTimersByTimeAsync(FIRST_RUN_DELAY_MS + ONBOARDING_SECOND_CHANCE_MS)
  expect(openOnboardingWindow.mock.calls).toEqual([[0]])
})

it('opens no window of its own while the setup plays on its stage', async () => {
  const { firstRun, openOnboardingWindow } = setUp({}, 'stage')
  firstRun.armFirstRun()
  await vi.advanceTimersByTimeAsync(FIRST_RUN_DELAY_MS)
  expect(openOnboardingWindow).not.toHaveBeenCalled()
})

it.each([
  [{ completed: true }, false, []],
  [{ step: 3 }, true, [[]]],
  [{ step: 3 }, false, [[3]]],
])('resumes the setup for %j, open: %s', async (progress, open, calls) => {
  const { firstRun, openOnboardingWindow, state } = setUp(progress)
  state.open = open
  await firstRun.resumeOnboarding('a second launch')
  expect(openOnboardingWindow.mock.calls).toEqual(calls)
})
