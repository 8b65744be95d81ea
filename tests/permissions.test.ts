/*
 * Follows Jarn through permissions that are missing, revoked or granted again, and checks the card
 * in the island and the page of the practice settings it leads to. A test changes a permission
 * either directly through `setPermission` or by pressing Jarn's switch in the settings, as a user
 * would. All tests share one Jarn and run in order, so each sets the permissions it depends on.
 * The sign-in made midway also holds for the tests after it.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { loggedAsk } from '../practice/action-log.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import { jarnForTests } from './jarn.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

const settings = '[data-app=Settings]'

const settingsPage = () => jarn.onScreen(`document.querySelector('${settings} h1').textContent`)

/** The settings must show another page before. */
async function goToSettings() {
  await jarn.press('Open Settings', 'island.html')
  await soon(jarn.shownWindows).toEqual([])
  // If this page were already open, the wait would pass even when the button did nothing.
  await soon(settingsPage).toBe('Screen Recording')
}

/** Returns through a link, because the tray would open the sign-in for a signed-out user and hide the card. */
async function comeBack() {
  await jarn.person.call('launchJarn', { args: ['jarn://open'] })
  await soon(jarn.shownWindows).toEqual(['Jarn', 'Jarn island'])
}

it('asks for a permission that an update revoked, and opens its settings page', async () => {
  for (const permission of ['screen', 'accessibility'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  // The first restart sets the baseline: with both permissions granted and no update, neither the
  // log nor the island may complain.
  await jarn.quit()
  await jarn.start()
  // Jarn checks its permissions shortly after launch.
  await soon(jarn.log).toContain('screen=granted ax=granted')
  expect(jarn.log()).not.toContain('macOS revoked')
  expect(await jarn.island()).not.toContain('permission')
  await jarn.quit()
  await jarn.person.call('openApp', { name: 'Settings' })
  await jarn.press('Screen Recording', settings)
  // Switches Screen Recording off while Jarn isn't running, so that Jarn can notice it only at its
  // next start.
  await jarn.press('Jarn', settings)
  // Leaves another page open, as `goToSettings` requires.
  await jarn.press('Accessibility', settings)
  // Makes the next start look like the first one after an update, by changing the version that
  // counts as installed.
  writeFileSync(join(jarn.macFolder, 'installed.json'), JSON.stringify({ version: '99.0.0' }))
  await jarn.start()

  await soon(jarn.island).toContain('macOS switched Screen Recording off for Jarn after the update.')
  // One button, because only one of the two permissions was lost.
  expect((await jarn.island()).match(/Open Settings/g)).toHaveLength(1)
  await goToSettings()
  // Comes back without having granted anything, so the card must still be there. The move to
  // another page also prepares the second `goToSettings`.
  await jarn.press('Accessibility', settings)
  await comeBack()
  await soon(jarn.island).toContain('Open Settings')

  await goToSettings()
  await jarn.press('Jarn', settings)
  await comeBack()
  // The pattern covers the island's whole text, so no remainder of the card may be left.
  await soon(jarn.island).toMatch(/^DEV\s+Sign in to get started$/)
})

it('gives a page the microphone only when the Mac does, and says what is missing', async () => {
  // A card that an earlier test left while it was closing would be merged with this one.
  await jarn.quit()
  await jarn.start()
  // Resolves to "hears" or to the name of the error, so a refusal is a value to compare and not a
  // failure of the call.
  const listen = () =>
    jarn.run(
      'index.html',
      `navigator.mediaDevices.getUserMedia({ audio: true }).then(() => 'hears', ({ name }) => name)`,
    )
  await jarn.person.call('setPermission', { permission: 'microphone', word: 'denied' })
  expect(await listen()).toBe('NotAllowedError')
  await soon(jarn.island).toContain('Jarn needs your microphone to hear you.')

  await jarn.person.call('setPermission', { permission: 'microphone', word: 'granted' })
  // The grant alone must remove the card, without a restart or a click.
  await soon(jarn.island).toMatch(/^DEV\s+Sign in to get started$/)
  expect(await listen()).toBe('hears')
})

it('leads the user to the Accessibility setting, once, when an act needs it', async () => {
  await jarn.person.call('setPermission', { permission: 'automation', word: 'granted' })
  // Screen Recording is denied as well, to show further down that the card names only the
  // permission that the act needs.
  await jarn.person.call('setPermission', { permission: 'screen', word: 'denied' })
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'denied' })
  await jarn.signIn()
  await jarn.press('Chat', '#dock')
  await jarn.ask('press Send in Chat')
  await soon(jarn.island).toContain('Jarn needs Accessibility to click and type for you.')
  await jarn.untilEnded('press Send in Chat')
  const [end] = entriesOf(loggedAsk(jarn.userData, 'press Send in Chat'), 'artifact')
  expect(end?.text).toContain('Accessibility is off for Jarn')
  // The card only offers the way: the settings must not change their page before the button is
  // pressed.
  expect(await settingsPage()).not.toBe('Accessibility')
  expect(await jarn.island()).not.toContain('Screen Recording')
  await jarn.press('Open Settings', 'island.html')
  await soon(settingsPage).toBe('Accessibility')
  await soon(jarn.shownWindows).toEqual([])

  // At the notch, the pointer opens the island.
  await jarn.person.call('movePointer', { x: await jarn.onScreen<number>('innerWidth / 2'), y: 4 })
  await soon(jarn.shownWindows).toEqual(['Jarn', 'Jarn island'])
  await soon(jarn.island).toMatch(/^Jarn needs your permission/)
  // Splitting gives more than one part only if the log contains the text at least once.
  expect(jarn.log().split('ACCESSIBILITY not granted').length).toBeGreaterThan(1)

  // The card comes again for the next ask, also when the user repeats it.
  const closeCard = () => jarn.run('island.html', 'jarnIsland.dismissPermission()')
  await closeCard()
  await soon(jarn.island).not.toContain('Jarn needs your permission')
  await jarn.ask('press Send in Chat')
  await soon(jarn.island).toContain('Jarn needs your permission')
  await closeCard()
})

it('says at once that the microphone is refused when the user holds the keys to talk', async () => {
  await jarn.person.call('setPermission', { permission: 'input', word: 'granted' })
  await jarn.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  // The keys can't be heard before Jarn has picked up the new permissions, so holding them earlier
  // would do nothing.
  await soon(jarn.keysHealth).toBe('ok')
  await jarn.person.call('setPermission', { permission: 'microphone', word: 'denied' })
  await jarn.holdKeys()
  await soon(jarn.island).toContain('Jarn needs your microphone to hear you.')
  expect(await jarn.island()).not.toContain('Listening')
  await jarn.releaseKeys()
  await jarn.press('Open Settings', 'island.html')
  await soon(jarn.shownWindows).toEqual([])
  await soon(settingsPage).toBe('Microphone')

  // The island was hidden by the trip to the settings. Holding the keys must bring it back with
  // the same card, as the microphone is still denied.
  await jarn.holdKeys()
  await soon(jarn.shownWindows).toEqual(['Jarn', 'Jarn island'])
  await soon(jarn.island).toContain('Jarn needs your microphone to hear you.')
  await jarn.releaseKeys()
  await jarn.person.call('setPermission', { permission: 'microphone', word: 'granted' })
  await soon(jarn.island).not.toContain('Jarn needs your microphone')
})

it('shows in the profile how a permission stands when the user comes back from the settings', async () => {
  const { keys, openPage, tabTo } = panelKeys(jarn)
  await jarn.person.call('setPermission', { permission: 'screen', word: 'granted' })
  await openPage('Profile', 'What Jarn sees and keeps')
  // The second round undoes the first, so the permission ends as it began, granted.
  for (const [before, after] of [
    ['On', 'Off'],
    ['Off', 'On'],
  ] as const) {
    // The row's name includes its state, so the focus reaches it only if the profile already shows
    // the state from before this round.
    await tabTo(`Screen Recording: ${before}`)
    await keys('enter')
    await soon(settingsPage).toBe('Screen Recording')
    await soon(jarn.shownWindows).toEqual([])
    // Presses the switch, which turns the permission to the opposite state.
    await jarn.press('Jarn', settings)
    await jarn.chooseInTray('Open Jarn')
    const row = `document.querySelector('[aria-label^="Screen Recording"]')?.innerText`
    await soon(() => jarn.run('island.html', row)).toBe(after)
  }
})
