/*
 * Checks what a user meets when Jarn starts or the setup is asked for: nothing, the wizard or the
 * stage. The helper runs the real setup state over a map of stored values and mocks the
 * returning-user check, its completion and the opening of the stage. The tests read the plan, the
 * mocked calls and the stored progress.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SystemName } from '../../platform/operating-system.ts'
import { createFirstRun, type FirstRunCause } from './first-run.ts'
import { createSetupState } from './state.ts'

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})

interface Given {
  stored?: Record<string, unknown>
  system?: SystemName
  returning?: boolean
  active?: boolean
  atLogin?: boolean
}

function setUp({
  stored = {},
  system = 'darwin',
  returning = false,
  active = false,
  atLogin = false,
}: Given) {
  const values = new Map(Object.entries(stored))
  const settings = {
    get: (key: string) => values.get(key),
    set(key: string, value: unknown) {
      values.set(key, value)
      return { ok: true as const }
    },
  }
  const { progress, liveSetup } = createSetupState(settings)
  // Starting through the real state makes isActive true before the first run is asked.
  if (active) liveSetup.startLiveSetup()
  const deps = {
    system,
    progress,
    returningAtFirstRun: vi.fn(async () => ({ returning, reason: 'used_desktop_before' })),
    completeAsReturning: vi.fn(async () => {}),
    openedAtLogin: () => atLogin,
    isActive: () => liveSetup.getLiveSetupState().active,
    start: () => void liveSetup.startLiveSetup(),
    openStage: vi.fn(),
  }
  return { ...deps, liveSetup, values, runFirstRun: createFirstRun(deps) }
}

const done = { onboardingCompleted: true }

// The cause matters for finished and returning users: a launch shows them nothing, a request leads
// to the wizard. A start at login holds back only a launch, and the returning check comes before
// it, so the last row still completes.
test.each<[FirstRunCause, Given, string, { opens?: boolean; completes?: boolean }]>([
  ['launch', { stored: done }, 'none', {}],
  ['request', { stored: done }, 'wizard', {}],
  ['launch', { active: true }, 'stage', { opens: true }],
  ['request', { active: true, system: 'linux' }, 'wizard', {}],
  ['launch', { returning: true }, 'none', { completes: true }],
  ['request', { returning: true }, 'wizard', { completes: true }],
  ['launch', { system: 'linux' }, 'wizard', {}],
  ['request', {}, 'stage', { opens: true }],
  ['launch', { atLogin: true }, 'none', {}],
  ['request', { atLogin: true }, 'stage', { opens: true }],
  ['launch', { atLogin: true, returning: true }, 'none', { completes: true }],
])('at %s with %j the plan is %s', async (why, given, kind, { opens = false, completes = false }) => {
  const { runFirstRun, openStage, completeAsReturning } = setUp(given)
  expect(await runFirstRun(why)).toEqual({ kind })
  expect(openStage).toHaveBeenCalledTimes(opens ? 1 : 0)
  expect(completeAsReturning.mock.calls).toEqual(completes ? [['used_desktop_before', why]] : [])
})

// Only a numeric step of 1 or more is carried over, so 0 and the string '2' leave the progress
// alone. A stored scene wins over the old step, which is why the last row keeps 'character' and
// stage 2.
test.each([
  [{ onboardingStep: 2 }, 'setup', 'name', 1],
  [{ onboardingStep: 0 }, undefined, undefined, 0],
  [{ onboardingStep: '2' }, undefined, undefined, 0],
  [{ onboardingStep: 2, liveSetupScene: 'character', liveSetupStage: 2 }, 'character', undefined, 2],
])('goes on after the progress %j', async (stored, scene, step, stage) => {
  const { runFirstRun, values, liveSetup } = setUp({ stored })
  await runFirstRun('launch')
  expect([values.get('liveSetupScene'), values.get('liveSetupStep')]).toEqual([scene, step])
  expect(liveSetup.getLiveSetupState()).toMatchObject({ active: true, stage })
})

test('a setup that is asked for twice starts once', async () => {
  const { runFirstRun, liveSetup } = setUp({})
  const states: unknown[] = []
  liveSetup.onChange((state) => states.push(state))
  // Both runs pass the first active check before either has started the setup. The one that
  // resumes second must see the other's start after its await, or a second state change would be
  // counted.
  await Promise.all([runFirstRun('launch'), runFirstRun('request')])
  expect(states).toHaveLength(1)
})
