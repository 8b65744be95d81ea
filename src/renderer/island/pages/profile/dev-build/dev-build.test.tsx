/*
 * Runs the development settings in a real browser page against a simulated main process. Each test
 * opens the Profile tab through openSettings, replaces the answers it cares about, then clicks and
 * checks both the visible text and the recorded calls. The phone status lives in a variable that
 * the tests change as they go, so the page learns of a change only when it reads again.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { soon } from '../../../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../../../shared/ipc/ipc.ts'
import type { PhoneCompanionStatus } from '../../../../../shared/ipc/phone.ts'
import { showIsland } from '../../../show-island.testing.tsx'

const { auth, island, settings } = IPC_DOMAIN
const OFF: PhoneCompanionStatus = {
  enabled: false,
  code: '',
  codeExpiresAt: 0,
  link: 'off',
  connected: null,
  phones: [],
}
const phone = (id: string, approved: boolean) => ({
  id,
  name: `Phone ${id}`,
  platform: 'ios',
  approved,
  pairedAt: '',
  lastSeenAt: '',
})
const control = (name: string) => page.getByRole('switch', { name, exact: true })

/** Opens the settings of a build that talks to this backend. */
async function openSettings(supabaseEnv: string, devBuild = true) {
  // The answers are registered before the island expands, so they are in place when the Profile
  // page asks for them.
  const main = await showIsland({})
  let status = OFF
  main.answer(auth, 'jarn:auth:config', () => ({ supabaseUrl: '', supabaseEnv, devBuild, version: '1' }))
  main.answer(settings, 'jarn:devBadge:get', () => true)
  main.answer(settings, 'jarn:phone:get', () => status)
  main.emit(island, 'island:expand')
  await page.getByRole('tab', { name: 'Profile' }).click()
  // The version comes from the same config answer as the build flags. Waiting for it matters most
  // to tests that expect no controls, which could otherwise pass before the config has arrived.
  await expect.element(page.getByText('Jarn 1', { exact: true })).toBeInTheDocument()
  // Merges into the current status and returns the result, so a call to show can double as the
  // answer of a request.
  return { ...main, show: (next: Partial<PhoneCompanionStatus>) => (status = { ...status, ...next }) }
}

test('switches the phones on, shows the code, and removes one phone at a double click', async () => {
  const main = await openSettings('local')
  // The code runs out in 119 seconds, just under two minutes, which the page words as "2 more
  // min".
  const ready = () =>
    main.show({
      enabled: true,
      link: 'ready',
      code: '12345678',
      codeExpiresAt: Date.now() + 119_000,
      phones: [phone('new', false), phone('old', true), phone('other', true)],
    })
  main.answer(settings, 'jarn:phone:setEnabled', ready)
  main.answer(settings, 'jarn:phone:remove', () => main.show({ phones: [phone('other', true)] }))
  await control('Pair your phone').click()
  await expect
    .element(page.getByRole('button', { name: 'Pairing code 1234 5678. Click to copy.' }))
    .toBeVisible()
  await expect.element(page.getByText(/^Works once, for 2 more min\./)).toBeVisible()
  await expect.element(page.getByText('Open the Jarn app on your phone to connect.')).toBeVisible()
  // Three phones but two buttons: the phone that is not approved yet offers no removal.
  expect(page.getByRole('button', { name: /^Remove Phone/ }).elements()).toHaveLength(2)
  await page.getByRole('button', { name: 'Remove Phone old' }).dblClick()
  await soon(() => page.getByRole('button', { name: 'Remove Phone old' }).elements().length).toBe(0)
  // The second click must neither repeat the request nor hit the phone that moves up into the
  // freed place.
  expect(main.calls(settings, 'jarn:phone:remove')).toEqual([['old']])

  // Without an event, the next read finds the change.
  main.show({ phones: [] })
  await expect.element(page.getByText('Waiting for your phone…')).toBeVisible()
  main.show({ link: 'signed-out', code: '' })
  await expect.element(page.getByText('Sign in to Jarn on this computer to pair a phone.')).toBeVisible()
})

test('shows the badge again when turning it off fails, and follows changes made elsewhere', async () => {
  const main = await openSettings('local')
  main.answer(settings, 'jarn:devBadge:set', () => Promise.reject(new Error('disk full')))
  await control('DEV badge').click()
  await soon(() => main.calls(settings, 'jarn:devBadge:set')).toEqual([[false]])
  // The request to turn the badge off did go out, but it was rejected, so the switch has to return
  // to on.
  await expect.element(control('DEV badge')).toBeChecked()
  // An event alone moves the switch, without a click.
  main.emit(settings, 'jarn:devBadgeChanged', false)
  await expect.element(control('DEV badge')).not.toBeChecked()
})

// A development build on "prod" keeps the phone row but loses the badge switch; a build that is
// not for development offers neither, even on "local".
test.each([
  ['prod', true, ['Pair your phone']],
  ['local', false, []],
])('for the backend "%s" and a development build: %s it offers %j', async (env, devBuild, offered) => {
  await openSettings(env, devBuild)
  // Collects the names of the switches present at each try, so an unexpected one fails the test as
  // much as a missing one.
  await soon(() => ['Pair your phone', 'DEV badge'].filter((name) => control(name).query())).toEqual(offered)
})
