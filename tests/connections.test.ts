/*
 * Walks through the Connections window as a person would, from the island's tab to a connected
 * service, then to changes turned on, and to a disconnected service at the end. The helpers build
 * small scripts that press a button in a page, and poll until the button has been there. The steps
 * build on each other, and both sign-ins need a press in the browser.
 */
import { beforeAll, expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const PAGE = 'connections.html'
const TAB = '[data-tour="connections"]'

/**
 * Builds the script for one press. It gives false for both null and undefined, so callers repeat
 * it until the button exists and is clicked.
 */
const press = (find: string) =>
  `(() => { const button = ${find}; button?.click(); return button !== null && button !== undefined })()`
const click = (page: string, selector: string) =>
  soon(() => jarn.run(page, press(`document.querySelector('${selector}')`))).toBe(true)
const clickText = (text: string, role = 'dialog') =>
  soon(() =>
    jarn.run(
      PAGE,
      press(
        `[...document.querySelectorAll('[role="${role}"] button')].find((each) => each.textContent === '${text}')`,
      ),
    ),
  ).toBe(true)
/**
 * A front tab that cannot answer yet counts as a missing button and is tried again.
 */
const allowInBrowser = () =>
  soon(() => jarn.inFrontTab(press(`document.querySelector('[value=allow]')`)).catch(() => false)).toBe(true)
const isTabOn = () => jarn.run('island.html', `document.querySelector('${TAB}')?.ariaSelected`)
const panelText = () => jarn.run<string>(PAGE, `document.querySelector('[role="dialog"]')?.textContent ?? ''`)

beforeAll(() => jarn.signIn())

it('lets a person connect a service, turn its changes on and disconnect it', async () => {
  await jarn.run('index.html', 'jarn.islandShow()')
  await click('island.html', '[aria-label*="Open tasks"]')
  await click('island.html', TAB)
  await soon(jarn.shownWindows).toContain('Connections')
  await soon(() => jarn.run(PAGE, `document.querySelectorAll('section li').length`)).toBeGreaterThan(60)
  expect(await isTabOn()).toBe('true')

  await click(PAGE, '[aria-label="Connect Linear"]')
  await allowInBrowser()
  await click(PAGE, '[aria-label^="Linear, Connected"]')
  await clickText('Turn on changes')
  await allowInBrowser()
  await soon(panelText).toContain('Turn off changes')

  await clickText('Disconnect')
  // The question that confirms the step has a role of its own, which tells its button from the one
  // just pressed.
  await clickText('Disconnect', 'alertdialog')
  await soon(panelText).toContain('Not connected')
  await click(PAGE, '[aria-label="Close"]')
  await soon(jarn.shownWindows).not.toContain('Connections')
  await soon(isTabOn).toBe('false')
})
