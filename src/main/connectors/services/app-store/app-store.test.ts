import { generateKeyPairSync } from 'node:crypto'
import { jwtVerify } from 'jose'
import { expect, it } from 'vitest'
import { playAppStore } from '../../../../../practice/service/vendors/app-store.ts'
import { vendorForTests } from '../../../../../practice/service/vendors/vendor.testing.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { AppStoreSourceSession } from './app-store-session.ts'
import { checkAppStoreKey } from './check-key.ts'
import { appStoreCredentials } from './credentials.ts'
import { parseTsv } from './report.ts'
import { type Frequency, reportDate } from './report-date.ts'
import { signAppStoreJwt } from './token.ts'

const NOW = Date.UTC(2026, 11, 28, 9) + 700
const pair = (namedCurve: string) => generateKeyPairSync('ec', { namedCurve })
const { privateKey, publicKey } = pair('P-256')
const pem = (key = privateKey) => key.export({ type: 'pkcs8', format: 'pem' }).toString()
const PASTED = {
  issuerId: ' 57246542-96fe-1a63-e053-0824d011072a ',
  keyId: 'abc1234567',
  vendorNumber: '85012345',
  // As a field of one line holds it.
  privateKey: pem().replaceAll('\n', ' '),
}

function open() {
  const vendor = vendorForTests(playAppStore())
  vendor.tokens.current.mockResolvedValue(JSON.stringify(appStoreCredentials(PASTED)))
  const connection = {
    id: 'c',
    service: 'appstoreconnect',
    endpoint: 'https://api.appstoreconnect.apple.com',
    readOnly: true,
    scopes: [],
    connectedAt: 1,
    authMode: 'static' as const,
  }
  const deps = { connection, tokens: vendor.tokens, fetch: vendor.send, now: () => NOW }
  const session = new AppStoreSourceSession(deps)
  async function call(tool: string, args: JsonObject = {}) {
    const { content, isError } = await session.callTool(tool, args)
    const text = String(content[0]!.text)
    return isError ? text : JSON.parse(text)
  }
  return { ...vendor, call }
}

it('sums up the sales, the subscriptions and the earnings', async () => {
  const { call, calls } = open()
  expect(await call('sales_report')).toEqual({
    frequency: 'DAILY',
    date: '12/27/2026',
    units: 14,
    proceeds: { EUR: 2.1, USD: 1.6 },
    byTitle: [
      { title: 'buoys', units: 9, proceeds: { USD: 0 } },
      { title: 'Tide times', units: 5, proceeds: { EUR: 2.1, USD: 1.6 } },
    ],
  })
  expect(calls[0]?.url.split('?')[1]).toBe(
    'filter[frequency]=DAILY&filter[reportType]=SALES&filter[reportSubType]=SUMMARY&filter[version]=1_0&filter[vendorNumber]=85012345',
  )
  expect(await call('subscription_report')).toEqual({
    total: 42,
    apps: 1,
    byApp: [{ app: 'Tide times', active: 42 }],
  })
  expect(await call('finance_report')).toEqual({
    month: '2026-11',
    region: 'ZZ',
    units: 120,
    earnings: { EUR: 84 },
  })
})

it('tells a day without sales from one whose report is not there yet', async () => {
  const { call } = open()
  expect(await call('sales_report', { date: '2026-12-25' })).toMatchObject({ units: 0 })
  expect(await call('sales_report', { date: '2026-12-29' })).toMatch(/^Apple has no report for that date yet/)
})

it('signs a token that lasts for 15 minutes from the whole second', async () => {
  const token = await signAppStoreJwt(appStoreCredentials(PASTED), NOW)
  const { payload, protectedHeader } = await jwtVerify(token, publicKey, { currentDate: new Date(NOW) })
  const iat = Math.floor(NOW / 1000)
  expect(payload).toEqual({ iss: PASTED.issuerId.trim(), iat, exp: iat + 900, aud: 'appstoreconnect-v1' })
  expect(protectedHeader).toEqual({ alg: 'ES256', kid: 'ABC1234567', typ: 'JWT' })
})

it.each([
  ['issuerId', '57246542', /^That Issuer ID/],
  ['keyId', 'ABC', /^That Key ID/],
  ['vendorNumber', 'none', /^That vendor number/],
  ['privateKey', pem(pair('P-384').privateKey), /^That private key/],
  ['privateKey', 'AuthKey.p8', /^That private key/],
])('refuses a wrong %s without asking Apple', async (field, value, message) => {
  const { send, calls } = open()
  await expect(checkAppStoreKey({ ...PASTED, [field]: value }, { fetch: send })).rejects.toThrow(message)
  expect(calls).toEqual([])
})

it.each([
  [401, /^That key did not work\. Check the Issuer ID/],
  [403, /^That key cannot read sales/],
  [400, /Check the vendor number/],
  [500, /answered 500/],
])('explains a check that ends with the status %i', async (status, message) => {
  const { send, next } = open()
  next.push(() => new Response('{}', { status }))
  await expect(checkAppStoreKey(PASTED, { fetch: send })).rejects.toThrow(message)
})

it('stores a key that can read sales, also before the first report', async () => {
  const { send, next } = open()
  next.push(() => new Response('{}', { status: 404 }))
  const { secret } = await checkAppStoreKey(PASTED, { fetch: send })
  expect(Object.keys(JSON.parse(secret))).toEqual(['issuerId', 'keyId', 'privateKey', 'vendorNumber'])
})

it.each<[Frequency, string, string, string | undefined]>([
  ['DAILY', 'yesterday', '2026-10-14', undefined],
  ['WEEKLY', '2026-13-40', '2026-10-20', '2026-10-18'],
  ['WEEKLY', '2026-10-14', '2026-10-20', '2026-10-18'],
  ['WEEKLY', '', '2026-10-20', '2026-10-18'],
  ['WEEKLY', '2026-10-18', '2026-10-20', '2026-10-18'],
  ['MONTHLY', '', '2027-01-05', '2026-12'],
  ['MONTHLY', '2026-03-09', '2027-01-05', '2026-03'],
  ['YEARLY', '', '2027-01-05', '2026'],
])('asks for the %s report of "%s" on %s as %s', (frequency, asked, today, date) => {
  expect(reportDate(frequency, asked, Date.parse(today))).toBe(date)
})

it('leaves out the lines that are shorter than the head', () => {
  expect(parseTsv('A\tB\r\n1\t2\t3\r\n4\r\n\r\n')).toEqual([{ A: '1', B: '2' }])
})
