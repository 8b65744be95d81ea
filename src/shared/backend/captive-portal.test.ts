/*
 * Feeds made-up replies to the captive portal check and compares its verdict for the host
 * backend.example.
 */
import { expect, test } from 'vitest'
import { type ArrivedReply, isCaptivePortalResponse } from './captive-portal.ts'

const JSON_TYPE = 'application/json'

// The redirect rows use a JSON type because an HTML one would settle the answer before hosts are
// compared. An empty address yields no host, so it counts as no portal.
test.each<[string, Omit<ArrivedReply, 'headers'>, string, boolean]>([
  ['a page with status 200', { ok: true, status: 200 }, 'Text/HTML; charset=utf-8', true],
  ['a page that asks for a sign-in', { ok: false, status: 511 }, 'text/html', true],
  ['a page of the backend with an error', { ok: false, status: 502 }, 'text/html', false],
  [
    'another host',
    { ok: true, status: 200, redirected: true, url: 'http://portal.example/' },
    JSON_TYPE,
    true,
  ],
  [
    'the same host',
    { ok: true, status: 200, redirected: true, url: 'https://backend.example/x' },
    JSON_TYPE,
    false,
  ],
  ['no address', { ok: true, status: 200, redirected: true, url: '' }, JSON_TYPE, false],
])('detects a captive portal: %s', (_, reply, type, expected) => {
  const headers = new Headers({ 'Content-Type': type })
  expect(isCaptivePortalResponse({ ...reply, headers }, 'backend.example')).toBe(expected)
})
