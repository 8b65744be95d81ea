/*
 * Checks how the setup ends: which ask runs, which events are tracked and what stays stored. The
 * helper joins the real setup state, kept in a plain object, to mocked neighbours, and starts a
 * live setup at the chosen scene. Each test then ends that setup through complete, leave or
 * afterSignIn and compares the recorded calls with the stored values.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SetupEndOptions } from '../../shared/setup/end.ts'
import { createEndings, type EndingsDeps } from './endings.ts'
import { createSetupState } from './state.ts'

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})

function setUp({ scene = 'payoff', replay = false, full = false } = {}) {
  const values: Record<string, unknown> = { liveSetupScene: scene }
  const { progress, liveSetup } = createSetupState({
    get: (key) => values[key],
    set(key, value) {
      // Only the done flag fails to store. The other writes work, so the failure hits the
      // completion and not the live setup's own state.
      if (full && key === 'onboardingCompleted') throw new Error('ENOSPC')
      values[key] = value
      return { ok: true }
    },
  })
  liveSetup.startLiveSetup({ replay })
  const does = () => vi.fn()
  const deps = {
    progress,
    liveSetup,
    character: { follow: does(), release: does(), setArt: does(), flyTo: does() },
    notch: { reset: does() },
    stage: { closeStage: does() },
    holdSeat: does(),
    checkReturningForAccount: vi.fn(async () => ({ returning: true, reason: 'used_desktop_before' })),
    unsealIsland: does(),
    closeCompanions: does(),
    coachFirstTask: does(),
    track: vi.fn<EndingsDeps['track']>(),
    mirrorMilestone: does(),
    ask: does(),
  }
  const endings = createEndings(deps)
  // Gives the endings one ask that is known only through the chips, for the 'ctx_notes' case
  // below.
  endings.rememberChips([{ id: 'ctx_notes', label: 'Tidy up my notes', ask: 'Look at my notes' }])
  return { ...deps, values, endings, tracked: () => deps.track.mock.calls }
}

// A starter rules out the said text, so 'unknown' with 'hello' asks nothing. Said text is trimmed
// and then cut, so 1000 characters become 900 and a lone space becomes no ask.
test.each<[SetupEndOptions | undefined, unknown[]]>([
  [undefined, []],
  [{ starter: 'ctx_notes' }, [['Look at my notes']]],
  [{ starter: 'build_site' }, []],
  [{ starter: 'unknown', said: 'hello' }, []],
  [{ said: '  hello  ' }, [['hello']]],
  [{ said: 'x'.repeat(1000) }, [['x'.repeat(900)]]],
  [{ said: ' ' }, []],
])('ending with %j asks %j', async (options, asks) => {
  const { endings, ask } = setUp()
  await endings.complete(options)
  expect(ask.mock.calls).toEqual(asks)
})

test('runs the first ask once, however often the end is reported', async () => {
  const { endings, ask, tracked, stage, values } = setUp()
  // Two guards are tested. The second call overlaps the first and is stopped by the completing
  // flag, while the third comes after the end and finds no active setup.
  const ends = await Promise.all([endings.complete({ said: 'hi' }), endings.complete({ said: 'hi' })])
  ends.push(await endings.complete({ said: 'hi' }))
  expect(ends).toEqual([{ ok: true }, { ok: false }, { ok: false }])
  expect(ask).toHaveBeenCalledOnce()
  expect(stage.closeStage).toHaveBeenCalledOnce()
  expect(tracked()).toEqual([['onboarding_completed']])
  expect(values).toMatchObject({ onboardingCompleted: true, liveSetupScene: '' })
})

test('lets the user go on when the end cannot be stored', async () => {
  const { endings, stage, ask, liveSetup } = setUp({ full: true })
  await endings.complete({ said: 'hi' })
  expect([
    stage.closeStage.mock.calls.length,
    ask.mock.calls.length,
    liveSetup.getLiveSetupState().active,
  ]).toEqual([1, 1, false])
})

// An early exit keeps the stored scene, so the setup can go on there later. A scene that isn't in
// the list is tracked as 'unknown' with index -1.
test.each([
  { scene: 'setup', closed: { step_name: 'setup', step_index: 2 }, done: undefined },
  { scene: 'gone', closed: { step_name: 'unknown', step_index: -1 }, done: undefined },
  { scene: 'payoff', closed: undefined, done: true },
])('leaving at $scene', async ({ scene, closed, done }) => {
  const { endings, tracked, values } = setUp({ scene })
  expect(await endings.leave('test')).toEqual({ ok: true })
  expect(tracked()).toEqual([closed ? ['onboarding_closed', closed] : ['onboarding_completed']])
  expect(values.onboardingCompleted).toBe(done)
  expect(values.liveSetupScene).toBe(done ? '' : scene)
  expect(await endings.leave('test')).toEqual({ ok: false })
})

test('a replay ends without completing the setup again', async () => {
  const { endings, tracked, ask, values } = setUp({ replay: true })
  await endings.complete({ said: 'hi' })
  expect(tracked()).toEqual([])
  expect(values.onboardingCompleted).toBeUndefined()
  expect(ask).toHaveBeenCalledOnce()
})

test('an account that has used Jarn before ends the setup after its sign-in', async () => {
  // The cause 'sign_in' selects the skipped event, and being a returning user keeps
  // 'onboarding_completed' from being tracked as well.
  const { endings, tracked, stage } = setUp({ scene: 'setup' })
  expect(await endings.afterSignIn()).toEqual({ skipped: true })
  expect(tracked()).toEqual([
    ['onboarding_skipped_returning', { reason: 'used_desktop_before', at: 'sign_in' }],
  ])
  expect(stage.closeStage).toHaveBeenCalledOnce()
})
