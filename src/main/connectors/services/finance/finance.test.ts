import { expect, it } from 'vitest'
import { playGumroad } from '../../../../../practice/service/vendors/gumroad.ts'
import { playLemonSqueezy } from '../../../../../practice/service/vendors/lemon-squeezy.ts'
import { timeout, vendorForTests } from '../../../../../practice/service/vendors/vendor.testing.ts'
import type { PlayedVendor } from '../../../../../practice/service/vendors/vendor.ts'
import { playWise } from '../../../../../practice/service/vendors/wise.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import { daysOf, limitOf } from './arguments.ts'
import type { FinanceKeySession, FinanceSessionDeps } from './finance-session.ts'
import { GumroadSession } from './gumroad.ts'
import { LemonSqueezySession } from './lemon-squeezy.ts'
import { WiseSession } from './wise.ts'

function open(
  played: PlayedVendor,
  endpoint: string,
  Session: new (deps: FinanceSessionDeps) => FinanceKeySession,
) {
  const vendor = vendorForTests(played)
  const connection = {
    id: 'c',
    service: 'shop',
    endpoint,
    readOnly: true,
    scopes: [],
    connectedAt: 1,
    authMode: 'static' as const,
  }
  const session = new Session({ connection, tokens: vendor.tokens, fetch: vendor.send, now: Date.now })
  async function call(tool: string, args: JsonObject = {}, signal?: AbortSignal) {
    const { content, isError } = await session.callTool(tool, args, signal)
    const text = String(content[0]!.text)
    return isError ? text : JSON.parse(text)
  }
  return { ...vendor, call }
}
const lemonSqueezy = (played = playLemonSqueezy()) =>
  open(played, 'https://api.lemonsqueezy.com/v1', LemonSqueezySession)
const gumroad = (played = playGumroad()) => open(played, 'https://api.gumroad.com/v2', GumroadSession)
const wise = (played = playWise()) => open(played, 'https://api.wise.com', WiseSession)

it('counts the orders of a period over its pages, and lists the newest without one', async () => {
  const { call, calls } = lemonSqueezy()
  const month = await call('orders', { days: 30 })
  expect(month).toMatchObject({ days: 30, count: 120, complete: true })
  expect(month.orders).toHaveLength(50)
  expect(calls.map(({ url }) => url.split('?')[1])).toEqual([
    'page[size]=100',
    'page[size]=100&page[number]=2',
  ])
  expect(calls[0]?.headers.get('accept')).toBe('application/vnd.api+json')
  const newest = await call('orders')
  expect(Object.keys(newest)).toEqual(['orders'])
  expect(newest.orders).toHaveLength(10)
  expect(newest.orders[0]).toMatchObject({ status: 'paid', product: 'Lighthouse print', variant: 'A3' })
})

it('says "at least" when there are more orders than a count may read', async () => {
  const played = playLemonSqueezy()
  played.shop.orders = 900
  const { call, calls } = lemonSqueezy(played)
  expect(await call('orders', { status: 'refunded' })).toMatchObject({
    status: 'refunded',
    count: 50,
    complete: false,
    more: true,
    note: 'Only the newest 500 orders were read, so count is a minimum: say "at least" with it.',
  })
  expect(calls).toHaveLength(5)
})

it('counts Gumroad sales, and finds a product by a part of its name', async () => {
  const { call, calls } = gumroad()
  expect(await call('sales', { days: 7, product: 'course' })).toMatchObject({ count: 12, complete: true })
  expect(calls[1]?.url).toMatch(/\/v2\/sales\?after=\d{4}-\d\d-\d\d&product_id=B-x9F==$/)
  expect((await call('sales')).sales).toHaveLength(10)
  expect(await call('subscribers', { product: 'sailing club' })).toMatchObject({ count: 2 })
  expect(await call('subscribers', { product: 'knots' })).toBe('Gumroad answered: The product was not found.')
  expect(await call('subscribers', { product: 'anchor' })).toBe('Gumroad has no product called anchor.')
})

it('reads Wise for the profile that is named, or the most likely one', async () => {
  const played = playWise()
  const { call, calls } = wise(played)
  expect((await call('balances')).profiles).toEqual([
    { profile: 'personal', name: 'Ann Lee', balances: [{ currency: 'EUR', amount: 80 }] },
    { profile: 'business', name: 'Harbour prints', balances: [{ currency: 'EUR', amount: 5400.5 }] },
  ])
  expect((await call('balances', { profile: 'Business' })).profiles).toHaveLength(1)
  expect(await call('balances', { profile: 'family' })).toBe('This Wise key has no family profile.')
  played.account.transfers = 150
  expect(await call('transfers', { days: 7 })).toMatchObject({ profile: 'business', count: 150 })
  expect(calls.at(-1)?.url).toContain('profile=12&limit=100&offset=100&createdDateStart=')
  expect(await call('exchange_rate', { source: 'usd', target: 'eur' })).toMatchObject({
    rates: [{ rate: 0.92 }],
  })
  expect(await call('exchange_rate', { source: 'US', target: 'eur' })).toMatch(/^Give two three-letter/)
})

it.each([
  ['403', () => new Response('', { status: 403 }), /would not show that with this key \(403\)/],
  ['500', () => new Response('', { status: 500 }), /^Lemon Squeezy returned 500\.$/],
  ['no JSON', () => new Response('<html>'), /sent an answer Jarn could not read/],
  ['nothing', timeout, /^Could not reach Lemon Squeezy\.$/],
])('puts a reply of %s into words', async (_what, answer, message) => {
  const { call, next } = lemonSqueezy()
  next.push(answer)
  expect(await call('stores')).toMatch(message)
})

it('passes on that a key is refused, and stops with the ask', async () => {
  const { call, next, tokens } = lemonSqueezy()
  tokens.onUnauthorized.mockRejectedValue(new ReauthRequired())
  next.push(() => new Response('', { status: 401 }))
  await expect(call('stores')).rejects.toThrow(ReauthRequired)
  expect(await call('stores', {}, AbortSignal.abort())).toBe('Stopped.')
  expect(await call('refund', {}, AbortSignal.abort())).toBe('Unknown tool: refund.')
})

it('keeps the arguments in their ranges', () => {
  expect([0.4, 1000, -3, '7'].map((days) => daysOf({ days }))).toEqual([undefined, 366, undefined, undefined])
  expect([0, 80, undefined].map((limit) => limitOf({ limit }))).toEqual([1, 50, 10])
})
