/*
 * Runs the setup page in a real browser against fake bridges that record calls, answer with
 * prepared values and let a test fire events. Each test opens the page at a step through the
 * address, acts as the user would, and then checks both the page and the recorded calls.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../tests/soon.testing.ts'
import type { PermissionGrants } from '../../shared/ipc/permissions.ts'
import type { PttMods } from '../../shared/ipc/ptt.ts'
import { initialStepFromHash } from './initial-step.ts'
import { Onboarding } from './onboarding.tsx'

const GRANTED: PermissionGrants = {
  mic: true,
  screen: true,
  ax: true,
  input: true,
  micStatus: 'granted',
  screenStatus: 'granted',
  screenNeedsRelaunch: false,
  nativeProbe: true,
}

/** A bridge on which every call answers, and every subscription can be fired. */
function fakeBridge(answers: Record<string, unknown>) {
  // One string for a call, with its arguments as JSON: `saveStep 4` or `openPane "input"`.
  const calls: string[] = []
  const listeners = new Map<string, (value?: unknown) => void>()
  // Any property read yields a new mock function, so the page can call members that no test
  // prepared.
  const bridge = new Proxy(answers, {
    get: (_, name: string) =>
      vi.fn((...args: unknown[]) => {
        // Subscriptions are kept apart from `calls`. There is one listener for a name, so a later
        // subscription replaces an earlier one.
        if (name.startsWith('on')) {
          listeners.set(name, args[0] as () => void)
          return () => listeners.delete(name)
        }
        calls.push([name, ...args.map((arg) => JSON.stringify(arg))].join(' '))
        // A name without an answer resolves to null, which `getSession` uses for "signed out".
        return Promise.resolve(answers[name] ?? null)
      }),
  })
  return { bridge, calls, fire: (name: string, value?: unknown) => listeners.get(name)?.(value) }
}

// Without motion, the steps change at once and the character stays where it is.
beforeEach(async () => {
  const emulate = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] })
  await emulate('reduce')
  // Vitest runs the returned function after each test, which lifts the emulation again.
  return () => emulate('')
})

async function open(step: number, answers: { grants?: Partial<PermissionGrants>; signedIn?: boolean } = {}) {
  const onboarding = fakeBridge({
    permissions: { ...GRANTED, ...answers.grants },
    requestInput: { available: false },
    liftForExit: { lift: 40 },
  })
  const jarn = fakeBridge({
    getSession: answers.signedIn === false ? null : { email: 'robin@example.com', userId: '1' },
    offeredProviders: ['google', 'apple'],
    getShortcut: { trigger: 'fn-control', armedTrigger: 'fn-control' },
  })
  // Must precede the rendering, as the page's effects call these bridges as soon as it mounts.
  Object.assign(window, {
    jarn: jarn.bridge,
    jarnOnboarding: onboarding.bridge,
    jarnModelTier: fakeBridge({}).bridge,
  })
  // Also set before rendering, because the step is read from the address only for the initial
  // state.
  location.hash = `#step=${step}`
  // A blank URL resolves to the current address without its fragment, so the step does not leak
  // into the next test.
  onTestFinished(() => history.replaceState(null, '', ' '))
  return { screen: await render(<Onboarding />), onboarding, jarn }
}

// The columns are the hash, the resulting step and the number of warnings; the last row is too
// large for a finite number.
it.each([
  ['', 0, 0],
  ['#step=2', 2, 0],
  ['#step=9', 4, 1],
  [`#step=${'9'.repeat(400)}`, 0, 1],
])('opens %s at its step', (hash, step, warnings) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(initialStepFromHash(hash)).toBe(step)
  expect(warn).toHaveBeenCalledTimes(warnings)
})

it('goes on only with an account, and signs out once', async () => {
  const { screen, jarn } = await open(0)
  await expect.element(screen.getByText('robin@example.com')).toBeVisible()
  // The double click checks that a second press sends no second request.
  await screen.getByRole('button', { name: 'Change account' }).dblClick()
  await expect.element(screen.getByPlaceholder('Email')).toBeVisible()
  expect(jarn.calls.filter((call) => call === 'signOut')).toHaveLength(1)
  // The first step has no way back, and without an account it offers no way on.
  expect(document.querySelector('footer button')).toBeNull()
})

it('asks for one permission after the other, and opens the settings where there is no prompt', async () => {
  const { screen, onboarding } = await open(2, {
    grants: { mic: false, micStatus: 'restricted', input: false },
  })
  await expect
    .element(screen.getByText('Blocked by a policy on this computer. Setup can continue.'))
    .toBeVisible()
  // `requestInput` answers that it is not available, so this press has to lead to the settings
  // pane.
  await screen.getByRole('button', { name: 'Allow' }).click()
  await soon(() => onboarding.calls).toContain('openPane "input"')
  await expect.element(screen.getByRole('button', { name: 'Open Settings' })).toBeVisible()
  await expect.element(screen.getByRole('button', { name: 'Not now' })).toBeVisible()
  // While a permission is pending the footer says "Not now"; skipping the last one leaves none
  // active, and it turns into "Continue".
  await screen.getByRole('button', { name: 'Skip for now' }).click()
  await expect.element(screen.getByRole('button', { name: 'Continue' })).toBeVisible()
})

it('waits for a real hold of the keys, and says when it was too short', async () => {
  const { screen, onboarding } = await open(3)
  const mods = (fn: boolean, ctrl: boolean) => onboarding.fire('onPttMods', { fn, ctrl } satisfies PttMods)
  const goOn = screen.getByRole('button', { name: 'Continue' })
  await expect.element(goOn).toBeDisabled()
  // Both keys go down and up without an `onPttTap` in between, which stands for a hold that was
  // too short.
  mods(true, true)
  mods(false, false)
  await expect.element(screen.getByText('Hold a little longer.')).toBeVisible()
  onboarding.fire('onPttTap')
  await expect.element(screen.getByText('That is how you call Jarn.')).toBeVisible()
  await goOn.click()
  await expect.element(screen.getByText('You are all set')).toBeVisible()
  expect(onboarding.calls).toContain('pttCapture false')
  // The next step is saved before the page turns, so the call is present once the last step is
  // visible.
  expect(onboarding.calls).toContain('saveStep 4')
})

it('ends the setup, and closes after the flight', async () => {
  const { screen, onboarding } = await open(4)
  const hero = document.querySelector<HTMLElement>('[title="Jarn"]')!.parentElement!
  // Measured before the press, since `planFlight` takes the same box to work out the distance.
  const { top, height } = hero.getBoundingClientRect()
  await screen.getByRole('button', { name: 'Start' }).click()
  // The page goes on reading the permissions.
  const endings = () => onboarding.calls.filter((call) => /^(?:walkthrough|close)$/.test(call))
  // These calls follow pauses of 900 and 600 ms, so they cannot be expected right after the click.
  await soon(endings).toEqual(['walkthrough', 'close'])
  expect(onboarding.calls).toContain('complete')
  // Reduced motion skips the handoff to the overlay, and the flight is planned from the lift of
  // 40.
  expect(onboarding.calls.join()).not.toContain('flyToNotch')
  // The window has grown by 40 pixels, and the notch is 19 pixels below its top.
  expect(hero.style.getPropertyValue('--onb-fly-dist')).toBe(`${top + height / 2 + 40 - 19}px`)
})
