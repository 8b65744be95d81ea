/*
 * Checks where the sign-in opens, how often a signed-out user is prompted, and when summoning Jarn
 * leads there. Surfaces and clock are passed in, while the signed-in state is set through
 * `noteSignedIn`.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { noteSignedIn } from '../ipc/boot-snapshot.ts'
import { createOpenSignIn, createSignedOutGate, signedOutOwnsPress } from './sign-in-prompt.ts'

afterEach(() => vi.restoreAllMocks())

const fail = () => {
  throw new Error('no window')
}

// Each change breaks one condition for the notch; a surface that throws counts as one that is not
// available.
it.each([
  [{}, 'notch'],
  [{ setupActive: () => true }, 'onboarding'],
  [{ notchAvailable: () => false }, 'onboarding'],
  [{ notchAvailable: fail }, 'onboarding'],
  [{ showNotchSignIn: fail }, 'onboarding'],
])('opens the sign-in on a visible surface: %o', (changes, place) => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const openOnboardingWindow = vi.fn()
  const surfaces = { setupActive: () => false, notchAvailable: () => true, showNotchSignIn: () => {} }
  expect(createOpenSignIn({ ...surfaces, openOnboardingWindow, ...changes })('test')).toBe(place)
  expect(openOnboardingWindow.mock.calls).toEqual(place === 'notch' ? [] : [[0]])
})

it('prompts a signed-out user at intervals, and again at once when the prompt failed', () => {
  let now = 0
  const open = vi.fn()
  const gate = createSignedOutGate({ open, now: () => now, windowMs: 1000 })
  open.mockImplementationOnce(fail)
  // 'a' throws and clears the time of opening, so 'b' may open at 0 and starts the window. 'c' and
  // 'd' fall inside it, and at 1000 - 0 = 1000 it is over.
  expect([gate('a'), gate('b'), gate('c')]).toEqual([false, true, false])
  now = 999
  expect(gate('d')).toBe(false)
  now = 1000
  expect(gate('e')).toBe(true)
  expect(open.mock.calls.flat()).toEqual(['a', 'b', 'e'])
})

it('sends a signed-out user who summons Jarn to the sign-in, except during setup', () => {
  noteSignedIn(false)
  expect([signedOutOwnsPress(false), signedOutOwnsPress(true)]).toEqual([true, false])
  noteSignedIn(true)
  expect(signedOutOwnsPress(false)).toBe(false)
})
