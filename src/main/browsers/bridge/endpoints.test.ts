/*
 * Checks discoverEndpoints against a stubbed fetch and a discovery file made for each case. The
 * cases cover the opt-in, the refusal of addresses off this machine, the order and uniqueness of
 * the results, and the choice between a page's endpoint and the browser's.
 */
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { homeWith } from '../profiles/home.testing.ts'
import { discoverEndpoints } from './endpoints.ts'

const BROWSER = 'ws://127.0.0.1:9222/devtools/browser/b'
const PAGE = 'ws://127.0.0.1:9222/devtools/page/p'

/**
 * Returns the promise without awaiting it, so a test must await `found` before it counts the
 * requests.
 */
function discover(env: NodeJS.ProcessEnv, { file = {}, pageUrl = PAGE } = {}) {
  const discoveryFile = join(
    homeWith({ 'bridge.json': JSON.stringify(file) }),
    'Library/Application Support/bridge.json',
  )
  const list = [
    { id: 'tools', url: 'devtools://x', webSocketDebuggerUrl: 'ws://127.0.0.1:9222/tools' },
    { id: 'p', type: 'page', url: 'https://a.test/', webSocketDebuggerUrl: pageUrl },
  ]
  const fetchImpl = vi.fn(async (address: unknown) =>
    Response.json(
      String(address).endsWith('/json/list') ? list : { Browser: 'Chrome/1', webSocketDebuggerUrl: BROWSER },
    ),
  )
  return { fetchImpl, found: discoverEndpoints({ env, fetchImpl, discoveryFile }) }
}

// "yes" is not an accepted word and ports alone do not opt in. " FALSE " is trimmed and
// lowercased, and outweighs the address beside it.
it.each([
  [{}],
  [{ JARN_BROWSER_BRIDGE: 'yes', JARN_BROWSER_BRIDGE_PORTS: '9222' }],
  [{ JARN_BROWSER_BRIDGE: ' FALSE ', JARN_BROWSER_CDP_URL: 'http://127.0.0.1:9222' }],
])('finds and requests nothing without the opt-in: %j', async (env) => {
  // The file holds a usable endpoint, so an empty result shows that it was not taken.
  const { found, fetchImpl } = discover(env, { file: { transport: 'cdp', wsUrl: PAGE } })
  expect(await found).toEqual([])
  expect(fetchImpl).not.toHaveBeenCalled()
})

// In turn: another machine, a host that merely begins like loopback, credentials on a loopback
// host, and loopback text in the user part of another host.
it.each([
  'http://192.168.1.4:9222',
  'ws://127.0.0.1.evil.test/',
  'ws://ada:pw@127.0.0.1:9222/',
  'http://127.0.0.1@evil.test/',
])('refuses %s from every source', async (address) => {
  // The second entry has a good wsUrl, so its httpUrl alone must get it refused.
  const file = {
    endpoints: [
      { transport: 'cdp', wsUrl: address },
      { transport: 'cdp', wsUrl: PAGE, httpUrl: address },
    ],
  }
  const { found, fetchImpl } = discover(
    { JARN_BROWSER_CDP_URL: address, JARN_BROWSER_BIDI_URL: address },
    { file },
  )
  expect(await found).toEqual([])
  expect(fetchImpl).not.toHaveBeenCalled()
})

it('lists the variables, the file and the ports in that order, each endpoint once', async () => {
  // Of these ports only 9222 counts, and once: 80 and 70000 are out of range and "word" is not a
  // number.
  const env = { JARN_BROWSER_CDP_URL: BROWSER, JARN_BROWSER_BRIDGE_PORTS: '9222, 80, word, 9222, 70000' }
  const file = {
    endpoints: [
      { transport: 'cdp', wsUrl: BROWSER, browser: 'again' },
      { transport: 'bidi', wsUrl: BROWSER, tabId: 'old' },
    ],
  }
  const { found, fetchImpl } = discover(env, { file })
  // The same address under another transport is a separate endpoint. The repeated CDP entry named
  // "again" loses to the variable, and the file's tabId is gone.
  expect(await found).toEqual([
    { transport: 'cdp', wsUrl: BROWSER, httpUrl: 'http://127.0.0.1:9222' },
    { transport: 'bidi', wsUrl: BROWSER },
    { transport: 'cdp', wsUrl: PAGE, httpUrl: 'http://127.0.0.1:9222', browser: 'Chrome/1', tabId: 'p' },
  ])
  // One port costs two requests, for the version and for the list of pages.
  expect(fetchImpl).toHaveBeenCalledTimes(2)
})

it('takes the browser-wide endpoint when the page names another machine', async () => {
  const { found } = discover(
    { JARN_BROWSER_CDP_URL: 'http://127.0.0.1:9222/' },
    { pageUrl: 'ws://evil.test/' },
  )
  // Only the socket address falls back to the browser's; the tab id still comes from the page.
  expect(await found).toMatchObject([{ wsUrl: BROWSER, tabId: 'p' }])
})
