/*
 * Checks fetchNamedSource against a real local HTTP server, with look-ups and connections
 * replaced. The query of a requested URL tells the server what to send, and connect records the
 * address it was asked for before it goes to the local port. So a test sees both the result and
 * which addresses would have been reached.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { connectTo } from '../../platform/connect.ts'
import { fetchNamedSource, NAMED_SOURCE_MAX_BYTES, NAMED_SOURCE_MAX_TEXT_CHARS } from './named-source.ts'

const PUBLIC = '93.184.215.14'

/** The query says how to answer. */
const server = createServer((request, response) => {
  const {
    status = '200',
    body = 'Hello',
    size,
    ...headers
  } = Object.fromEntries(new URL(request.url!, 'http://any').searchParams)
  // Query keys other than status, body and size become response headers. The loop redirects to
  // itself, which a location inside its own query could not express.
  response.writeHead(Number(status), request.url === '/loop?status=302' ? { location: request.url } : headers)
  response.end(size ? 'x'.repeat(Number(size)) : body)
})
beforeAll(() => once(server.listen(0, '127.0.0.1'), 'listening'))
afterAll(() => void server.close())

/** Every address reaches the test server, so only the checks keep a request from being sent. */
async function read(url: string) {
  const connected: string[] = []
  let rebindingLookups = 0
  const result = await fetchNamedSource(url, {
    async lookup(host) {
      // Public at first and loopback afterwards, so connecting by a second look-up would show in
      // the recorded addresses.
      if (host === 'rebinding.org') return rebindingLookups++ === 0 ? [PUBLIC] : ['127.0.0.1']
      // One private address beside a public one, no address at all, and an answer that is not an
      // IP address.
      return (
        { 'inside.org': [PUBLIC, '10.0.0.7'], 'unknown.org': [], 'alias.org': ['router'] }[host] ?? [PUBLIC]
      )
    },
    connect(address) {
      connected.push(address)
      return connectTo('127.0.0.1', (server.address() as AddressInfo).port)
    },
  })
  return { result, connected }
}

const page = (query: Record<string, string | number>) =>
  `http://news.org/?${new URLSearchParams(query as Record<string, string>)}`
const redirect = (location: string) => page({ status: 302, location })

it.each([
  'http://inside.org/',
  'http://alias.org/',
  'http://news.org:8080/',
  'http://ada:pw@news.org/',
  'http://93.184.215.14/',
  'http://0x7f000001/',
  'http://[::1]/',
  'http://router/',
  'http://printer.local./',
  'file:///etc/hosts',
])('never connects for %s, asked directly or after a redirect', async (url) => {
  expect(await read(url)).toEqual({ result: { ok: false, reason: 'bad-url' }, connected: [] })
  // The one connection is the first hop, which sent the redirect. The reason differs because a
  // server, not the caller, chose the refused address.
  expect(await read(redirect(url))).toEqual({
    result: { ok: false, reason: 'unreachable' },
    connected: [PUBLIC],
  })
})

it('connects to the address that it checked, not to a second answer for the name', async () => {
  expect(await read('http://rebinding.org/')).toMatchObject({ result: { ok: true }, connected: [PUBLIC] })
})

it.each([
  [page({ status: 403 }), 'needs-sign-in'],
  [redirect('/login?next=1'), 'needs-sign-in'],
  [page({ status: 404 }), 'unreachable'],
  [page({ status: 302 }), 'unreachable'],
  [page({ 'content-type': 'image/png' }), 'unreachable'],
  [page({ body: ' ' }), 'unreachable'],
  ['http://news.org/loop?status=302', 'unreachable'],
  ['http://unknown.org/', 'unreachable'],
  [page({ size: NAMED_SOURCE_MAX_BYTES + 1 }), 'too-large'],
])('gives %s the reason %s', async (url, reason) => {
  expect((await read(url)).result).toEqual({ ok: false, reason })
})

it('follows a redirect, reads untyped HTML as text, and marks only a text that was cut', async () => {
  // No content type is sent, so the doctype has to reveal the HTML. The fragment added below must
  // be gone from the result.
  const finalUrl = page({ body: '<!DOCTYPE html><p>Low tide</p><script>x()</script>' })
  expect((await read(redirect(`${finalUrl}#top`))).result).toEqual({ ok: true, text: 'Low tide', finalUrl })
  // A body of exactly the byte limit is still read, and then cut to 40,000 characters.
  expect((await read(page({ size: NAMED_SOURCE_MAX_BYTES }))).result).toMatchObject({
    text: 'x'.repeat(NAMED_SOURCE_MAX_TEXT_CHARS),
    truncated: true,
  })
})
