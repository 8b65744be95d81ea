/*
 * Tests page sessions against a real Chromium, driven over CDP, and a local HTTP server with three
 * small pages. Server, browser, connection and picture folder are started once and shared, while
 * each test gets a fresh session on a new background tab through a small driver built here. The
 * tests speak to the session through its tool method as a worker would: one helper parses
 * successful answers, another turns a rejection into its message.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { validateNavigationUrl } from '../../safety/gate/pages/navigation.ts'
import { connectCdp } from '../bridge/cdp-driver.ts'
import type { Driver } from '../bridge/driver.ts'
import { type RealBrowser, startChromium } from '../bridge/real-browsers.testing.ts'
import type { TabDriver, UserBrowserSession, WorkerTab } from './contract.ts'
import { createPageSession } from './page-session.ts'

/**
 * The shop has a link base that asks for new tabs, a button 3000 pixels down and two links of one
 * class for the selector count. The basket holds what must be refused: a paying form, a password,
 * a file input, a mail link and a disabled button.
 */
const PAGES: Record<string, string> = {
  '/shop': `<title>Shop</title><base target="_blank"><p>Tea, 4 €</p>
    <label>Amount <input id="amount" type="number" value="1"></label>
    <select aria-label="Size"><option>Small<option>Large</select>
    <button onclick="if (!confirm('Sure?')) this.after('not added')">Ask first</button>
    <a href="/basket">Basket</a><a href="/reset?token=hunter2">Reset</a><a class="two">x</a><a class="two">y</a>
    <p style="margin-top:3000px"><button onclick="document.title = 'Shop'; this.after('1 in the basket')">Add to basket</button></p>`,
  '/basket': `<title>Basket</title><form action="/paid"><p>Total 4 €</p><input aria-label="Note">
    <input type="password" aria-label="Password"><button>Weiter</button></form>
    <form role="search" action="/shop"><textarea aria-label="Search" name="q"></textarea><button>Submit</button></form>
    <a href="mailto:shop@example.com">Ask us</a><input type="file" aria-label="Receipt"><button disabled>Later</button>`,
  '/paid': '<title>Paid</title>',
}
const server = createServer(({ url = '' }, response) => {
  // The query is cut off before the lookup, so /shop?q=tea still serves the shop.
  response.writeHead(200, { 'content-type': 'text/html;charset=utf-8' }).end(PAGES[url.split('?')[0]!])
})
/**
 * Port 0 lets the system choose a free port, so this works only after beforeAll has seen the
 * server listening.
 */
const address = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`

let [browser, cdp, folder]: [RealBrowser, Driver, string] = [] as never
let session: UserBrowserSession
/**
 * Read through a closure on each action, so a test can switch page actions off in the middle of a
 * session.
 */
let mayAct = true
beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening')
  browser = await startChromium()
  cdp = await connectCdp(browser.wsUrl, 20_000)
  folder = mkdtempSync(join(tmpdir(), 'jarn-worker-'))
})
afterAll(async () => {
  server.close()
  await cdp.close()
  await browser.stop()
  rmSync(folder, { recursive: true })
})

interface Tab extends WorkerTab {
  id: string
}

// The tabs list belongs to one test. Closing does nothing in this driver, so tabs of earlier tests
// stay in the browser, and listTabs must pick out its own.
beforeEach(async () => {
  mayAct = true
  const createTab = async (): Promise<Tab> => ({ id: await cdp.createTab({ background: true }) })
  const tabs: Tab[] = []
  const own = (tab: Tab) => {
    tabs.push(tab)
    return tab
  }
  const driver: TabDriver<Tab> = {
    window: { app: 'Chromium', family: 'chromium', pid: 1, windowId: 2 },
    firstTab: own(await createTab()),
    async listTabs() {
      const open = await cdp.tabs()
      return new Map(
        tabs.flatMap((tab) => {
          const found = open.find(({ tabId }) => tabId === tab.id)
          return found ? [[tab, found]] : []
        }),
      )
    },
    createTab: async () => own(await createTab()),
    async navigate({ id }, url) {
      await cdp.navigate(id, url)
      // Gives "false" until the document is complete, then its address, so navigate returns only
      // when the page can be identified.
      const isLoaded = () =>
        cdp.evaluate(id, id, 'String(document.readyState === "complete" && location.href)')
      await soon(isLoaded).toBe(url)
    },
    async closeTab() {},
    evaluate: ({ id }, script) => cdp.evaluate(id, id, script),
    pictureType: 'png',
    async capture() {},
    captureWindowId: async () => undefined,
    async close() {},
    leave() {},
  }
  session = createPageSession(driver, {
    surface: { link: { crewId: 'c', workerId: 'w' }, holder: { taskId: 't' }, artifactDir: folder },
    pageActsEnabled: () => mayAct,
    validateNavigationUrl,
  })
})

/**
 * JSON answers start with a brace; plain lines such as "Page closed." are passed on as text.
 */
const call = async (input: JsonObject) => {
  const reply = (await session.tool(input)) as string
  return reply.startsWith('{') ? JSON.parse(reply) : reply
}
/**
 * A call that succeeds gives text starting with "done:", so a missing refusal fails the test and
 * shows the reply.
 */
const refusal = (input: JsonObject): Promise<string> =>
  session.tool(input).then(
    (reply) => `done: ${JSON.stringify(reply)}`,
    (error) => error.message,
  )
/**
 * Runs an inspect, so it also renews the rows that the session holds.
 */
async function rowOf(label: string): Promise<number> {
  const { rows } = await call({ action: 'inspect' })
  return rows.find((each: JsonObject) => each.label === label).row
}

it('reads a page, fills its fields and presses a button below the fold', async () => {
  const opened = await call({ action: 'open', url: address('/shop') })
  expect(opened).toMatchObject({ pageId: 'tab-1', title: 'Shop', url: address('/shop') })
  const page = await call({ action: 'inspect' })
  // toMatchObject compares array lengths too, so this also shows that the links x and y get no
  // row.
  expect(page.rows).toMatchObject([
    { row: 1, label: 'Amount', tag: 'spinbutton', value: '1', inViewport: true },
    { row: 2, label: 'Size', value: 'Small' },
    { row: 3, label: 'Ask first' },
    { row: 4, label: 'Basket', href: address('/basket') },
    { row: 5, label: 'Reset' },
    { row: 6, label: 'Add to basket', inViewport: false },
  ])
  expect(page.text).toContain('Tea, 4 €')
  // The node ids are for the session's own use, and the Reset link carries a token in its query;
  // neither may reach the worker.
  for (const hidden of ['nodeId', 'hunter2']) expect(JSON.stringify(page)).not.toContain(hidden)

  expect(await call({ action: 'type', selector: '#amount', text: '3' })).toMatchObject({
    result: 'filled "Amount"',
    readback: { value: '3' },
  })
  // The option is found although its case differs: "large" selects Large.
  await call({ action: 'type', row: 2, text: 'large' })
  // A fraction is cut off, so 6.9 presses row 6, as the basket text below confirms.
  await call({ action: 'click', row: 6.9 })
  // The page's confirm is answered with Cancel, so the button adds "not added" and the question
  // turns up among the dialogs.
  await call({ action: 'click', row: 3 })
  const after = await call({ action: 'inspect' })
  expect(after.text).toMatch(/not added\s[\s\S]*1 in the basket/)
  expect(after.rows[1].value).toBe('Large')
  expect(after.dialogs).toEqual([{ kind: 'confirm', message: 'Sure?' }])

  // The page's base target asks for a new tab, yet the basket has to open in the worker's own.
  await call({ action: 'click', row: 4 })
  await soon(async () => (await call({ action: 'inspect' })).title).toBe('Basket')
  expect(session.currentUrl()).toBe(address('/basket'))
})

it('refuses to pay, to fill a password and to upload, and says why', async () => {
  await call({ action: 'open', url: address('/basket') })
  const row = await rowOf('Weiter')
  expect(await refusal({ action: 'click', row })).toContain('"Weiter" may pay')
  // Enter in the Note field would submit its form, so it is refused under the name of the form's
  // button.
  expect(await refusal({ action: 'key', key: 'Enter', selector: '[aria-label=Note]' })).toContain('"Weiter"')
  expect(await refusal({ action: 'type', selector: '[type=password]', text: 'x' })).toMatch(/^Password/)
  expect(await refusal({ action: 'click', selector: '[type=file]' })).toMatch(/^Uploading/)
  expect(await refusal({ action: 'click', selector: 'button:disabled' })).toMatch(/disabled/)
  expect(await refusal({ action: 'click', selector: '[href^=mailto]' })).toMatch(/another application/)
  mayAct = false
  // The same click was refused as dangerous above; now the switch answers, because it is checked
  // before the control is probed.
  expect(await refusal({ action: 'click', row })).toMatch(/turned off/)
  mayAct = true
  await call({ action: 'type', selector: '[name=q]', text: 'tea' })
  // Without a row or selector the key goes to the focused element, here the search field just
  // filled.
  await call({ action: 'key', key: 'Enter' })
  await soon(async () => (await call({ action: 'inspect' })).url).toBe(address('/shop?q=tea'))
})

// No case runs an inspect first, so the calls by row meet an empty list. The blank selector with
// an x counts as a point, not as a selector.
it.each<[JsonObject, RegExp]>([
  [{ action: 'click', row: 99 }, /^That row is not in the last inspect/],
  [{ action: 'click', selector: '.two' }, /matches 2 elements/],
  [{ action: 'click', selector: 'a[' }, /not a valid CSS selector/],
  [{ action: 'click', selector: '  ', x: 4 }, /real cursor/],
  [{ action: 'click' }, /^Click by row/],
  [{ action: 'type', selector: '#amount', text: 'x'.repeat(16_001) }, /^Give the text/],
  [{ action: 'key', key: 'k'.repeat(60) }, /^Give one key name/],
  [{ action: 'key', key: 'F5', selector: '#amount' }, /without modifiers/],
  [{ action: 'type', ref: 'e4', text: 'x' }, /^That row is not in the last inspect/],
  [{ action: 'dialog', accept: true }, /page dialog/],
  [{ action: 'open', url: 'file:///etc/passwd' }, /scheme/],
  [{ action: 'inspect', pageId: 'tab-9' }, /^Choose a pageId/],
  [{ action: 'hover' }, /real cursor/],
  [{ action: 'fly' }, /^Unknown browser action/],
])('refuses a wrong call (%#)', async (input, line) => {
  await call({ action: 'open', url: address('/shop') })
  expect(await refusal(input)).toMatch(line)
})

it('opens two pages at once in tabs of their own', async () => {
  // Both calls start before either page has loaded, so the first must claim the blank tab at once
  // for the second to get another.
  const opened = await Promise.all(
    ['/shop', '/basket'].map((path) => call({ action: 'open', url: address(path) })),
  )
  expect(opened).toMatchObject([
    { pageId: 'tab-1', title: 'Shop' },
    { pageId: 'tab-2', title: 'Basket' },
  ])
})

it('does nothing in a tab that shows another page by now', async () => {
  await call({ action: 'open', url: address('/shop') })
  // This row belongs to the shop. Once the link has moved the tab on, a click on it must fail and
  // not hit something in the basket.
  const row = await rowOf('Add to basket')
  await call({ action: 'click', selector: '[href="/basket"]' })
  await soon(() => refusal({ action: 'click', row })).toMatch(/^tab-changed/)
})
