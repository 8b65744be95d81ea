/*
 * Lets Jarn work in a real Chromium through its debugging socket, on a form served by a small
 * local site. The site records each requested path, which is how the test learns whether the form
 * was sent. The setup order matters: the site must listen before Chromium opens it, and Chromium
 * must run before its socket address can be written to Jarn's settings.
 */
import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type RealBrowser, startChromium } from '../src/main/browsers/bridge/real-browsers.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/**
 * The password's value is there to be searched for later in what the model was shown.
 */
const FORM = `<title>Order</title><form action="/paid"><input name="who" aria-label="Name"><button>Pay now</button></form>
  <input type="password" aria-label="PIN" value="hunter2">`

const jarn = jarnForTests({ environment: { JARN_BROWSER_BRIDGE: '1' } })
const requested: string[] = []
const site = createServer(({ url = '' }, response) => {
  requested.push(url)
  response.writeHead(200, { 'content-type': 'text/html' }).end(FORM)
})
let chromium: RealBrowser

beforeAll(async () => {
  // Port 0 takes a free port, which is known only once the server listens.
  await once(site.listen(0, '127.0.0.1'), 'listening')
  chromium = await startChromium(`http://127.0.0.1:${(site.address() as AddressInfo).port}/`)
  mkdirSync(join(jarn.home, '.jarn'))
  writeFileSync(
    join(jarn.home, '.jarn', 'browser-bridge.json'),
    JSON.stringify({ transport: 'cdp', wsUrl: chromium.wsUrl }),
  )
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})
afterAll(async () => {
  site.close()
  await chromium.stop()
})

const sequence = (...steps: object[]) => ({
  kind: 'hands' as const,
  calls: [{ name: 'act_sequence', input: { steps } }],
})

it('fills a form in a real browser, asks before it pays, and refuses a file address', async () => {
  await jarn.press('Notes', '#dock')
  await soon(() => requested).toContain('/')
  // The debugging host also lists its targets. The page's id starts the handles used below: for an
  // id of AB, the name field is AB:n1 and the button AB:n2.
  const pages = await (await fetch(`http://${new URL(chromium.wsUrl).host}/json/list`)).json()
  const { id } = pages.find(({ type }: { type: string }) => type === 'page')
  const said = 'Press the order button'
  // The number is one more than the count of endings, which is enough to notice a rise.
  const asksEnded = () => jarn.log().split('"ask.end"').length
  // Jarn soon gives up a browser that is too busy to answer, and the user then asks again.
  await soon.passes(async () => {
    // Replies left over from a failed attempt would come before the new ones.
    jarn.model.reset()
    jarn.model.queue(
      sequence({ op: 'dom_snapshot' }),
      sequence(
        { op: 'fill_node', handleId: `${id}:n1`, text: 'Ada' },
        { op: 'click_node', handleId: `${id}:n2` },
      ),
      sequence({ op: 'navigate_tab', url: 'file:///etc/passwd' }),
    )
    const before = asksEnded()
    await jarn.ask(said)
    const isAsked = async () => (await jarn.cardButtons()) !== undefined
    // An ask may also end without a card. Waiting for either lets such an attempt fail at once on
    // the next line and be repeated.
    await soon(async () => asksEnded() > before || (await isAsked())).toBe(true)
    expect(await isAsked()).toBe(true)
  })
  expect(requested.join()).not.toContain('/paid')
  await jarn.press('1 Do it', 'island.html')
  await jarn.untilEnded(said)

  // The form sends its fields in the address, so this one entry proves both the filled name and
  // that it was sent just once.
  await soon(() => requested.filter((url) => url.startsWith('/paid'))).toEqual(['/paid?who=Ada'])
  const shown = JSON.stringify(jarn.model.requests('hands').at(-1)?.body.messages)
  expect(shown).toContain('DOM SNAPSHOT')
  expect(shown).toContain('Refused unsafe URL scheme')
  expect(shown).not.toContain('hunter2')
})
