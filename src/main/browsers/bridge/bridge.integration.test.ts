/*
 * Runs the bridge against real browsers and a small local web server. The same tests run through
 * three kinds of endpoint, and within each group they share one browser and one bridge. Their
 * order matters: the tab with `/other` that one test opens is what the Firefox session test looks
 * for, and the last test swaps the bridge for one with a shorter timeout. The gate is a mock that
 * allows everything unless a test queues another answer.
 */
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { validateNavigationUrl } from '../../safety/gate/pages/navigation.ts'
import { firefoxFolder } from '../profiles/firefox.ts'
import { createFirefoxTabs } from '../tabs/firefox-tabs.ts'
import { type BrowserBridge, createBrowserBridge } from './bridge.ts'
import { openCommandSocket } from './command-socket.ts'
import type { BridgeGate, DomNode } from './contract.ts'
import { type RealBrowser, startChromium, startFirefox } from './real-browsers.testing.ts'

const PATIENCE_MS = 25_000
/**
 * Details the tests rely on: a click renames `Next` to `Pay`, and `Secret` is a plain text field
 * that only its `autocomplete` marks as a password. `autocomplete="off"` keeps Firefox from
 * restoring the tick after a reload.
 */
const PAGES: Record<string, string> = {
  '/order': `<title>Order</title><label>Name <input></label><input type="password" aria-label="PIN" value="hunter2">
    <button onclick="this.textContent = 'Pay'">Next</button><iframe src="/frame"></iframe>`,
  '/frame': `<label><input type="checkbox" autocomplete="off"> Gift</label><button onclick="location.reload()">Reload</button>
    <input aria-label="Secret" autocomplete="current-password" value="hunter2">`,
  '/other': '<title>Other</title><h1>Other</h1>',
  '/hang': '<title>Hang</title><button onclick="for (;;);">Hang</button>',
}

const server = createServer(({ url = '' }, response) => {
  // An unknown path drops the connection. A 404 answer would still load as a page, and the test of
  // a failed load needs a navigation error.
  if (PAGES[url]) response.writeHead(200, { 'content-type': 'text/html' }).end(PAGES[url])
  else response.destroy()
})
/**
 * A function, because port 0 lets the system pick the port, which is known only once the server
 * listens.
 */
const page = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`
beforeAll(async () => void (await once(server.listen(0, '127.0.0.1'), 'listening')))
afterAll(() => void server.close())

/**
 * Null means allowed. The recorded calls show what the bridge told the gate.
 */
const enforceBridgeGate = vi.fn<BridgeGate['enforceBridgeGate']>(async () => null)
const bridgeFor = (env: NodeJS.ProcessEnv, timeoutMs = PATIENCE_MS) =>
  createBrowserBridge({
    env,
    discoveryFile: '',
    timeoutMs,
    gate: { validateNavigationUrl, enforceBridgeGate },
    isAllowed: () => true,
  })

function profileIn(home: string): string {
  const profile = join(firefoxFolder(home), 'Profiles', 'test')
  // The folder lies where Firefox keeps its profiles under this home, so `createFirefoxTabs` can
  // later find the session file by the home alone.
  mkdirSync(profile, { recursive: true })
  return profile
}

// The snapshot makes the bridge try to connect by itself, which stops at the missing opt-in.
it('connects to nothing without the opt-in', async () => {
  expect(await bridgeFor({}).dom_snapshot()).toMatchObject({ fallback: 'ax', reason: 'not_opted_in' })
})

describe.each([
  {
    name: 'Chromium’s browser endpoint',
    start: startChromium,
    env: (ws: string) => ({ JARN_BROWSER_CDP_URL: ws }),
  },
  {
    name: 'a page endpoint of Chromium',
    start: startChromium,
    // Only host and port are kept, so the bridge has to find the socket's address by itself.
    env: (ws: string) => ({ JARN_BROWSER_CDP_URL: `http://${new URL(ws).host}` }),
  },
  {
    name: 'Firefox',
    start: () => startFirefox(profileIn),
    env: (ws: string) => ({ JARN_BROWSER_BIDI_URL: `${ws}/session` }),
  },
])('through $name', ({ name, start, env }) => {
  let browser: RealBrowser
  let bridge: BrowserBridge
  beforeAll(async () => {
    browser = await start()
    bridge = bridgeFor(env(browser.wsUrl))
    // `connect` resolves to false while the browser is not reachable yet, so it is tried until it
    // succeeds.
    await soon.passes(async () => expect(await bridge.connect()).toBe(true))
  })
  afterAll(() => browser.stop())

  // Takes snapshots until one holds a node with exactly this label, which also waits for pages and
  // frames to load. The last snapshot becomes the failure message.
  const nodeNamed = (label: string, tabId?: string) =>
    soon.passes(async () => {
      const snapshot = await bridge.dom_snapshot({ tabId })
      const node = snapshot.ok && snapshot.nodes.find((each) => each.label === label)
      expect(node, JSON.stringify(snapshot)).toBeTruthy()
      return node as DomNode
    })

  it('lists the nodes of a page and its frame, without password values', async () => {
    expect(await bridge.navigate_tab(page('/order'))).toMatchObject({ ok: true })
    // `Secret` is in the frame, so finding it means that the frame has loaded before the whole
    // list is compared.
    await nodeNamed('Secret')
    const snapshot = await bridge.dom_snapshot()
    // The roles stand for Name, PIN and Next on the page, then Gift, Reload and Secret in the
    // frame. Arrays must match in length, so an extra node would fail the test.
    expect(snapshot).toMatchObject({
      title: 'Order',
      frames: [{ url: page('/order') }, { url: page('/frame'), crossOrigin: false }],
      nodes: ['textbox', 'axsecuretextfield', 'button', 'checkbox', 'button', 'axsecuretextfield'].map(
        (role) => ({ role }),
      ),
    })
    expect(JSON.stringify(snapshot)).not.toContain('hunter2')
  })

  it('fills and clicks, also in a frame after it has reloaded', async () => {
    await bridge.navigate_tab(page('/order'))
    expect(await bridge.fill_node(await nodeNamed('Name'), 'Ada')).toMatchObject({
      readback: { value: 'Ada' },
    })
    // This click has no consent, so the tab still counts as filled afterwards.
    expect(await bridge.click_node(await nodeNamed('Gift'))).toMatchObject({ readback: { checked: true } })
    // The gate is asked before the click, so it still sees the filled tab. Only the successful
    // click with consent clears the mark, and the next click reports false.
    await bridge.click_node(await nodeNamed('Reload'), { consented: true })
    expect(enforceBridgeGate).toHaveBeenLastCalledWith(expect.objectContaining({ tabFilled: true }))
    // The box was ticked above, so an unticked one shows that the frame holds a new document.
    await soon(async () => (await nodeNamed('Gift')).checked).toBe(false)
    expect(await bridge.click_node(await nodeNamed('Gift'))).toMatchObject({ ok: true })
    expect(enforceBridgeGate).toHaveBeenLastCalledWith(expect.objectContaining({ tabFilled: false }))
  })

  it('leaves a node alone when the gate refuses, the run was stopped, or its label has changed', async () => {
    await bridge.navigate_tab(page('/order'))
    const next = await nodeNamed('Next')
    const stop = new AbortController()
    // The queued answers are used up in order: the first click is refused, and the second is
    // allowed but stopped while the gate decides, which the check after the gate catches.
    enforceBridgeGate.mockResolvedValueOnce({ ok: false, connected: true, error: 'no' })
    enforceBridgeGate.mockImplementationOnce(async () => stop.abort() ?? null)
    expect(await bridge.click_node(next)).toMatchObject({ error: 'no' })
    expect(await bridge.click_node(next, { signal: stop.signal })).toMatchObject({ error: 'aborted' })
    // The label still matches, so neither click above reached the button. This one turns it into
    // `Pay`, and the same node is then refused.
    expect(await bridge.click_node(next, { label: 'Next' })).toMatchObject({ ok: true })
    expect(await bridge.click_node(next, { label: 'Next' })).toMatchObject({ error: 'node_changed' })
  })

  it('refuses a file address, and reports a page that does not load', async () => {
    expect(await bridge.navigate_tab('file:///etc/passwd')).toMatchObject({
      denied: true,
      why: 'unsafe_url_scheme',
    })
    expect(await bridge.navigate_tab(page('/broken'))).toMatchObject({ ok: false, connected: true })
  })

  it('opens a new tab beside the first, reaches each by its id, and no tab in place of a missing one', async () => {
    await bridge.navigate_tab(page('/order'))
    const { tabId } = await nodeNamed('Name')
    expect(await bridge.navigate_tab(page('/other'), { newTab: true })).toMatchObject({ ok: true })
    // With no tab id given, the snapshot comes from the new tab.
    expect((await nodeNamed('Other')).tabId).not.toBe(tabId)
    // The address list at the end contains no `/hang`, so this page was not opened in another tab
    // either.
    expect(await bridge.navigate_tab(page('/hang'), { tabId: 'missing' })).toMatchObject({
      error: 'The tab no longer exists',
    })
    // The id leads back to the first tab, although the bridge has moved on to the new one.
    expect(await bridge.fill_node(await nodeNamed('Name', tabId), 'Bo')).toMatchObject({ ok: true, tabId })
    expect((await bridge.list_tabs()).tabs.map(({ url }) => url).sort()).toEqual([
      page('/order'),
      page('/other'),
    ])
  })

  if (name === 'Firefox')
    it('finds the same tabs in the session file that Firefox writes', async () => {
      // Firefox writes its session file with a delay, so the tab may take a while to appear there.
      await soon(createFirefoxTabs(browser.home)).toContainEqual({ title: 'Other', url: page('/other') })
    })
  else
    it('navigates no other tab once its own has closed', async () => {
      await bridge.navigate_tab(page('/other'), { newTab: true })
      // A second connection closes the tab behind the bridge's back, as a user could.
      const socket = await openCommandSocket(browser.wsUrl, 'CDP', PATIENCE_MS)
      const { tabId } = await nodeNamed('Other')
      await socket.send('Target.closeTarget', { targetId: tabId })
      socket.close()
      // Waits until the browser has really dropped the tab. The `/order` tab is still open then,
      // and the navigation must fail instead of landing there.
      await soon(async () => (await bridge.list_tabs()).tabs.map((tab) => tab.tabId)).not.toContain(tabId)
      expect(await bridge.navigate_tab(page('/hang'))).toMatchObject({ error: 'The tab no longer exists' })
    })

  it('reports a click on a page that hangs as possibly done, and the page as unreadable', async () => {
    await bridge.disconnect()
    // The click below gets no answer, so it lasts as long as the timeout: 4 seconds here instead
    // of 25.
    bridge = bridgeFor(env(browser.wsUrl), 4000)
    await soon(() => bridge.connect()).toBe(true)
    await soon(() => bridge.navigate_tab(page('/hang'))).toMatchObject({ ok: true })
    const clicked = await bridge.click_node(await nodeNamed('Hang'))
    // The handler loops forever, so no reply tells whether the click happened.
    expect(clicked).toMatchObject({ ok: false, error: 'maybe_acted' })
    // A `fallback` would point the caller to another way of clicking, and the button might be
    // clicked twice.
    expect(clicked).not.toHaveProperty('fallback')
    // The loop still occupies the page, so reading it times out too.
    expect(await bridge.dom_snapshot()).toMatchObject({
      ok: false,
      reason: expect.stringContaining('timeout'),
    })
  })
})
