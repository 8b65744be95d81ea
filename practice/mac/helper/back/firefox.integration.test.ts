/*
 * Runs the shared Firefox contract against a real Firefox, which loads its form from a small local
 * server. That server also records what the form sends, so the contract can compare it with what
 * was typed or pressed.
 */
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, expect } from 'vitest'
import { FORM, testFirefox } from '../../../../src/helper/contract/firefox-contract.testing.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { macForTests } from '../../mac.testing.ts'

const mac = macForTests()
/**
 * Asks first whether Firefox is running, since telling an application to quit can start it.
 */
const QUIT = 'if application "Firefox" is running then tell application "Firefox" to quit'
afterAll(() => mac.run(['--tool', '/usr/bin/osascript', '-e', QUIT]))

testFirefox(async () => {
  let sent: string | undefined
  const server = createServer(({ url = '' }, response) => {
    // For "/sent?a%20b" this keeps "a%20b", decoded below to "a b". Other addresses leave the last
    // record as it is, and all of them are answered with the form.
    const text = /^\/sent\?(.*)/.exec(url)?.[1]
    if (text !== undefined) sent = decodeURIComponent(text)
    response.setHeader('content-type', 'text/html; charset=utf-8').end(FORM)
  })
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  mac.atEnd(() => server.close())
  const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  await mac.person.call('setPermission', { permission: 'accessibility', word: 'granted' })
  mkdirSync(join(mac.home, 'Applications/Firefox.app'))
  await mac.run(['--tool', '/usr/bin/open', '-a', 'Firefox', `${site}/form/old`])
  const { pid } = (await mac.ask(['runningapps'])).find(({ name }: { name: string }) => name === 'Firefox')
  // Firefox takes a while to show up, so this repeats until exactly one window is listed.
  await soon.passes(async () =>
    expect(await mac.ask(['ffwin', 'windows'], { input: `{"pid":${pid}}` })).toMatchObject({
      ok: true,
      windows: [{}],
    }),
  )
  expect(await mac.ask(['frontapp'])).toMatchObject({ name: 'Firefox' })
  await mac.person.call('openApp', { name: 'Notes' })
  return { run: (args, input) => mac.ask([...args], { input }), pid, site, sent: () => sent }
})
