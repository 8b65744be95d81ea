/*
 * Drives the live setup through createSetupState with a plain object as the settings store, so the
 * cases can check both the returned state and what ends up under the stored keys. setUp hands back
 * that same object, which keeps changing as the setup saves and clears. The cases cover moving
 * between stages, what an end leaves behind, and a listener that throws.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createSetupState } from './state.ts'

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})

function setUp(stored: Record<string, unknown> = {}) {
  const values: Record<string, unknown> = { ...stored }
  const { liveSetup } = createSetupState({
    get: (key) => values[key],
    set(key, value) {
      values[key] = value
      return { ok: true }
    },
  })
  return { liveSetup, values }
}

test('starts at the stored stage and only moves forward', () => {
  const { liveSetup, values } = setUp({ liveSetupStage: 1 })
  // Nothing has started yet, so the call changes nothing: the stored 1 stays and the next start
  // resumes from it.
  expect(liveSetup.setLiveSetupStage(2)).toMatchObject({ active: false, stage: 0 })
  expect(liveSetup.startLiveSetup()).toEqual({ active: true, stage: 1, stageName: 'setup' })
  // 0 and 'x' clamp to stage 0 and are ignored, 7 clamps to 2 and is saved, and 1 then lies behind
  // 2.
  for (const stage of [0, 'x', 7, 1]) liveSetup.setLiveSetupStage(stage)
  expect(liveSetup.getLiveSetupState()).toEqual({ active: true, stage: 2, stageName: 'demos' })
  expect(values.liveSetupStage).toBe(2)
})

test.each([
  {
    finished: true,
    replay: false,
    kept: { liveSetupScene: '', liveSetupStep: '', liveSetupCharacterPicked: false },
  },
  {
    finished: false,
    replay: false,
    kept: { liveSetupScene: 'setup', liveSetupStep: 'privacy', liveSetupCharacterPicked: true },
  },
  {
    finished: false,
    replay: true,
    kept: { liveSetupScene: '', liveSetupStep: '', liveSetupCharacterPicked: true },
  },
])('what an end leaves stored: $finished, $replay', ({ finished, replay, kept }) => {
  const { liveSetup, values } = setUp({
    liveSetupScene: 'setup',
    liveSetupStep: 'privacy',
    liveSetupCharacterPicked: true,
  })
  liveSetup.startLiveSetup({ replay })
  liveSetup.endLiveSetup({ finished })
  expect(values).toMatchObject(kept)
  expect(liveSetup.isLiveSetupReplay()).toBe(false)
})

test('a listener that throws does not keep the state from the others', () => {
  const { liveSetup } = setUp()
  const states: unknown[] = []
  liveSetup.onChange(() => {
    throw new Error('no')
  })
  liveSetup.onChange((state) => states.push(state.active))
  liveSetup.startLiveSetup()
  liveSetup.endLiveSetup({ finished: true })
  expect(states).toEqual([true, false])
})
