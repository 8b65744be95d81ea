import { beforeAll, expect, it } from 'vitest'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
const PAGE = 'connections.html'
const TAB = '[data-tour="connections"]'

const click = (page: string, selector: string) =>
  soon(() =>
    jarn.run(
      page,
      `(() => { const button = document.querySelector('${selector}'); button?.click(); return button !== null })()`,
    ),
  ).toBe(true)
const isTabOn = () => jarn.run('island.html', `document.querySelector('${TAB}')?.ariaSelected`)

beforeAll(() => jarn.signIn())

it('lists the services in a window that the island opens, and says why one cannot be reached', async () => {
  await jarn.run('index.html', 'jarn.islandShow()')
  await click('island.html', '[aria-label*="Open tasks"]')
  await click('island.html', TAB)
  await soon(jarn.shownWindows).toContain('Connections')
  await soon(() => jarn.run(PAGE, `document.querySelectorAll('section li').length`)).toBeGreaterThan(60)
  expect(await isTabOn()).toBe('true')

  await click(PAGE, '[aria-label="Connect Notion"]')
  await soon(() =>
    jarn.run(PAGE, `document.querySelector('[data-slot^="toast"] [data-slot]')?.textContent`),
  ).toMatch(/\.$/)
  await click(PAGE, '[aria-label="Close"]')
  await soon(jarn.shownWindows).not.toContain('Connections')
  await soon(isTabOn).toBe('false')
})
