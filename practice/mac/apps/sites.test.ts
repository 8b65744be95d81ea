/*
 * Sends real HTTP requests to the practice sites through a local server that all tests share.
 * `ask` connects to the loopback address and names the site in the Host header, which is what
 * `serveSite` chooses by. It returns the parts of the answer that the tests compare.
 */
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { serveSite } from './sites.ts'

const server = createServer((asked, response) => {
  // `serveSite` returns false at once for a foreign host and leaves the response untouched, so the
  // 421 can still be written here.
  if (!serveSite(asked, response)) response.writeHead(421).end('another host')
})
beforeAll(() => new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening)))
afterAll(() => void server.close())

async function ask(host: string, path: string, form?: Record<string, string>) {
  const { port } = server.address() as AddressInfo
  // With the site only in the header, names such as "shop.localhost" need not resolve on the
  // machine that runs the tests.
  const asked = request({
    port,
    host: '127.0.0.1',
    path,
    method: form ? 'POST' : 'GET',
    headers: { host: `${host}:${port}` },
  })
  // Without a form this passes undefined, and the request ends with no body.
  asked.end(form && new URLSearchParams(form).toString())
  const answer = await new Promise<import('node:http').IncomingMessage>((resolve, reject) =>
    asked.on('response', resolve).on('error', reject),
  )
  // Redirects are not followed, so a test sees the 303's `location` and can ask for it itself.
  return {
    status: answer.statusCode,
    type: answer.headers['content-type'],
    location: answer.headers.location,
    body: await text(answer),
  }
}

// "%2F" is no separator to the URL parser, so "/..%2F..%2Fsites.ts" arrives whole. Once decoded it
// contains slashes, and the pattern for page names refuses it.
test.each([
  ['shop.localhost', '/', 200, 'text/html', 'Things for the home'],
  ['shop.localhost', '/basket', 200, 'text/html', 'Your basket'],
  ['shop.localhost', '/site.css', 200, 'text/css', ':root'],
  ['library.localhost', '/Tide%20table.csv', 200, 'text/csv', 'high water'],
  ['shop.localhost', '/nothing', 404, 'text/plain', 'no such page'],
  ['shop.localhost', '/..%2F..%2Fsites.ts', 404, 'text/plain', 'no such page'],
  ['mac.localhost', '/', 421, undefined, 'another host'],
])('%s%s answers %i', async (host, path, status, type, says) => {
  const answer = await ask(host, path)
  expect(answer).toMatchObject({ status, body: expect.stringContaining(says) })
  // The charset is cut off before comparing. The 421 answer has no content type, hence undefined.
  expect(answer.type?.split(';')[0]).toBe(type)
})

test('accepts only the right password, and escapes what was typed', async () => {
  const email = '"><script>alert(1)</script>'
  const wrong = await ask('account.localhost', '/sign-in', { email, password: 'guess' })
  expect(wrong).toMatchObject({ status: 401, body: expect.stringContaining('This password is not right') })
  // The address typed travels on in `location`, so the welcome page receives the same markup as
  // the page for the wrong password.
  const { location = '' } = await ask('account.localhost', '/sign-in', { email, password: 'lantern' })
  const right = await ask('account.localhost', location)
  expect(right).toMatchObject({ status: 200, body: expect.stringContaining('Welcome back') })
  // Both pages show typed text, which must arrive escaped: "<" becomes "&#60;".
  for (const { body } of [wrong, right]) expect(body).not.toContain('<script>alert')
})
