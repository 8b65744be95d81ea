/*
 * Runs Jarn as a package with the service it brings along, and takes one account through sign-in,
 * sign-out and a password reset. The island's form starts each step, while the new password is
 * typed into a page in the practice browser. The steps build on each other: the first password
 * must work before the reset and fail after it.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { projectRoot } from '../scripts/prepare.ts'
import type { Rectangle } from '../src/platform/screen.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const EMAIL = 'ada@example.com'

// A package without a backend starts the service that it brings along, which lacks what the practice service adds.
const jarn = jarnForTests({
  // A package runs only the native helper among its own resources.
  environment: { JARN_PACKAGED: '1', JARN_RESOURCES: join(projectRoot, 'practice/mac/helper') },
  // Points the service at the practice model through its settings file. The callback reads `jarn`,
  // so it can run only after `jarnForTests` has returned.
  prepare() {
    const folder = join(jarn.userData, 'service')
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'settings.txt'), `JARN_MODEL_URL=${jarn.model.settings.url}\n`)
  },
})

const offersToAsk = () =>
  jarn.run<boolean>('island.html', `document.querySelector('[aria-label="Ask Jarn"]') !== null`)

async function signInWith(password: string) {
  await jarn.fill('Email', 'island.html', EMAIL)
  await jarn.fill('Password', 'island.html', password)
  await jarn.press('Continue', 'island.html')
}

it('signs in with an address and a password only, and replaces a forgotten password in the browser', async () => {
  await jarn.summon()
  const buttons = `[...document.querySelectorAll('form button')].map(({ innerText }) => innerText)`
  // The whole list is compared, so a button for any other way to sign in would fail the test.
  expect(await jarn.run('island.html', buttons)).toEqual(['Continue', 'Forgot password'])
  await signInWith('a good secret')
  await soon(offersToAsk).toBe(true)
  await jarn.chooseInTray('Sign out')
  await soon(offersToAsk).toBe(false)

  await jarn.summon()
  await jarn.fill('Email', 'island.html', EMAIL)
  await jarn.press('Forgot password', 'island.html')
  const page = `document.querySelector('[data-app=Browser] iframe[title="Choose a new password"]:not([hidden])')`
  const place = () => jarn.onScreen<Rectangle | undefined>(`${page}?.getBoundingClientRect().toJSON()`)
  await soon(place).toBeDefined()
  await jarn.untilTabHasPage()
  const { x, y } = (await place())!
  // The click gives the page the focus, and Tab then moves on to its field.
  await jarn.person.call('click', { x: x + 10, y: y + 10 })
  await jarn.person.call('pressKeys', { keys: 'tab' })
  await jarn.person.call('typeText', { text: 'another secret' })
  await jarn.person.call('pressKeys', { keys: 'enter' })
  await soon(() => jarn.inFrontTab('document.body.innerText')).toContain('Your password is changed')

  await jarn.summon()
  // The old password goes first: its refusal shows that the reset replaced it and didn't just add
  // a second one.
  await signInWith('a good secret')
  await soon(jarn.island).toContain("the password doesn't match")
  await signInWith('another secret')
  await soon(offersToAsk).toBe(true)
  // The log must not hold the link to the reset page, whose query follows the question mark.
  expect(jarn.log()).not.toContain('reset-password?')
})
