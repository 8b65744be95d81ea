/*
 * Runs the AppleScripts that the main program builds for browsers on the practice Mac and checks
 * the replies with the program's own parsers. A script goes through runScript to the practice
 * Mac's tools, and code for a page goes the same way through the tab runner. What the person does,
 * and what the screen shows, goes through onScreen instead, which makes it an independent check of
 * what a script has changed.
 */
import { expect, it } from 'vitest'
import { createScriptRunner } from '../../../src/main/browsers/apple-events/osascript.ts'
import { parseTabList, parseWindowReply } from '../../../src/main/browsers/apple-events/replies.ts'
import * as scripts from '../../../src/main/browsers/apple-events/scripts/windows.ts'
import { createTabRunner } from '../../../src/main/browsers/apple-events/tab-runner.ts'
import { waitPageReady } from '../../../src/main/browsers/apple-events/wait-page-ready.ts'
import { soon } from '../../../tests/soon.testing.ts'
import { macForTests } from '../mac.testing.ts'

const BROWSER = { app: 'Browser', family: 'chromium' } as const
const PATIENCE_MS = 60_000

const mac = macForTests()
/**
 * The runner gets a `run` that hands the tool and its arguments to the practice Mac, so no
 * osascript of the computer is started.
 */
const runScript = createScriptRunner(
  { name: 'darwin', run: (tool, args) => mac.person.call('runTool', { tool, args: [...args], input: '' }) },
  () => true,
)
const runner = createTabRunner(runScript, () => {})
const onScreen = (script: string) => mac.person.call('run', { script })

/**
 * Throws when the script fails, so that a test stops with the script's own message instead of
 * parsing an empty reply.
 */
async function printed(script: string, ...argv: string[]): Promise<string> {
  const result = await runScript(script, { argv })
  if (!result.ok) throw new Error(result.detail)
  return result.out
}

/**
 * The ids can come back before the site has loaded. The first wait makes sure that the tab is on
 * the new site, because the check for readiness could otherwise pass for the page before it.
 */
async function openWindow(site: string) {
  const tab = {
    ...BROWSER,
    ...parseWindowReply(await printed(scripts.newWindowScript(BROWSER), `http://${site}.localhost/`))!,
  }
  await soon(() => runner.runInTab(tab, 'location.hostname')).toMatchObject({ value: `${site}.localhost` })
  expect(await waitPageReady(runner, tab, { capMs: PATIENCE_MS })).toBe(true)
  return tab
}

it('reaches a tab by its ids in any window, and reports one that has closed', async () => {
  const shop = await openWindow('shop')
  const journal = await openWindow('journal')
  const tabId = Number(
    await printed(scripts.newTabScript(BROWSER, shop.windowId), 'http://library.localhost/'),
  )
  // The journal's window is in front by now, so this list is right only if the window is found by
  // its id.
  expect(parseTabList(await printed(scripts.listTabsScript(BROWSER, shop.windowId)))).toMatchObject([
    { tabId: shop.tabId, title: 'Larkspur: things for the home' },
    { tabId, url: expect.stringContaining('library') },
  ])
  expect(await runner.runInFrontTab(BROWSER, 'location.hostname')).toEqual({
    ok: true,
    value: 'journal.localhost',
    tab: journal,
  })
  expect(await runner.runInTab(shop, 'location.hostname')).toMatchObject({ value: 'shop.localhost' })
  expect(
    await printed(scripts.windowBoundsScript(BROWSER, shop.windowId, true), '40', '60', '700', '500'),
  ).toBe('40 60 700 500\n')

  // Shows the new tab and then the first one again. The reply is the id of the tab, with the line
  // break that osascript adds.
  for (const shown of [tabId, shop.tabId])
    expect(await printed(scripts.showTabScript({ ...shop, tabId: shown }))).toBe(`${shown}\n`)
  // The script puts a tab character after each id, so the text is trimmed first; otherwise the
  // split would end with an empty entry.
  expect((await printed(scripts.windowIdsScript(BROWSER))).trim().split('\t')).toEqual(
    expect.arrayContaining([String(shop.windowId), String(journal.windowId)]),
  )

  await printed(scripts.closeTabScript(shop))
  await printed(scripts.closeWindowScript(BROWSER, journal.windowId))
  // The first tab was closed by itself and the second along with its window, and both must lead to
  // the same error.
  for (const tab of [shop, journal])
    expect(await runner.runInTab(tab, '1')).toMatchObject({ error: 'no-tab' })
})

const inFront = () => onScreen(`document.querySelector('.window.active').ariaLabel`)
const command = (app: string, ...path: string[]) =>
  onScreen(`practiceScreen.runCommand(${JSON.stringify({ app, path })})`)

it('opens a window behind the one in which the person types', async () => {
  const { windowId } = await openWindow('shop')
  const before = await inFront()
  const made = parseWindowReply(
    await printed(scripts.newWindowScript(BROWSER, { behind: true }), 'about:blank'),
  )!
  expect(made.windowId).not.toBe(windowId)
  expect(await inFront()).toBe(before)
  // With Notes in front, the window must open behind it even though the script doesn't ask for
  // that.
  await onScreen(`practiceScreen.openApp({ name: 'Notes' })`)
  await printed(scripts.newWindowScript(BROWSER), 'about:blank')
  expect(await inFront()).toMatch(/Notes/)
})

it('adds no tab to a private, a minimized or a skipped window', async () => {
  const { windowId } = await openWindow('shop')
  const skipped = await openWindow('journal')
  // This window is the one that gets minimized. With the journal's skipped and the new one
  // private, only the shop's is left to take the tab.
  await openWindow('ferry')
  await command('Browser', 'Window', 'Minimize')
  await command('Browser', 'File', 'New Private Window')
  // Waits until the private window is really in front, since the script would otherwise not have
  // to pass over it.
  await soon(inFront).toBe('Start page - Browser (Incognito)')
  const script = scripts.frontWindowTabScript(BROWSER, [skipped.windowId])
  expect(parseWindowReply(await printed(script, 'http://journal.localhost/'))).toMatchObject({ windowId })
})

it('has another process id after it was quit', async () => {
  const pid = () => onScreen(`practiceScreen.listApps().find(({ name }) => name === 'Browser').pid`)
  await openWindow('shop')
  const before = await pid()
  await command('Browser', 'Browser', 'Quit Browser')
  await soon(pid).not.toBe(before)
})

it('draws a page’s dialog itself, while the page waits and other sites answer', async () => {
  const shop = await openWindow('shop')
  const ferry = await openWindow('ferry')
  // Not awaited yet: resetting the form opens the dialog, and the page gives no value until it is
  // answered. The comma makes the status text, read after the reset, the value of the script.
  const answered = runner.runInTab(
    ferry,
    `document.forms[0].reset(), document.querySelector('[role=status]').textContent`,
  )
  await soon(() => onScreen(`document.querySelector('[role=alertdialog]')?.innerText`)).toContain(
    'Clear this booking?',
  )
  // Asked while the dialog is still open, to show that it holds up only its own page.
  expect(await runner.runInTab(shop, 'document.title')).toMatchObject({ ok: true })
  await onScreen(`document.querySelector('[role=alertdialog] .primary').click()`)
  expect(await answered).toMatchObject({ value: 'Cleared.' })
})
