/*
 * Runs the Vercel tool against a played service and checks the replies that the model would see,
 * then checks the parsing and wording on their own. `open` makes a fresh service and session for a
 * key, and the key chosen decides what the service shows. The clock is fixed, so the dates in the
 * addresses and the lengths of periods can be compared exactly.
 */
import { expect, it } from 'vitest'
import { vendorForTests } from '../../../../../practice/service/vendors/vendor.testing.ts'
import { playVercel } from '../../../../../practice/service/vendors/vercel.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import { parseVercelAnalytics, summarizeVercelAnalytics, teamParameter } from './analytics.ts'
import { VercelSourceSession } from './vercel-session.ts'

/**
 * Months count from 0, so this is 28 December 2026 at midnight UTC.
 */
const NOW = Date.UTC(2026, 11, 28)

function open(key = 'ann-key') {
  const vercel = playVercel()
  const vendor = vendorForTests(vercel)
  vendor.tokens.current.mockResolvedValue(key)
  // Stands for a token that can't be renewed, as with a static key. A test that reports the key as
  // refused therefore ends in `ReauthRequired`.
  vendor.tokens.onUnauthorized.mockRejectedValue(new ReauthRequired())
  const connection = {
    id: 'c',
    service: 'vercel',
    endpoint: 'https://api.vercel.com/',
    readOnly: true,
    scopes: [],
    authMode: 'static' as const,
    connectedAt: 1,
  }
  const session = new VercelSourceSession({
    connection,
    tokens: vendor.tokens,
    fetch: vendor.send,
    // Fixed, so that `since` and `until` come out the same on each run.
    now: () => NOW,
  })
  async function call(args: JsonObject) {
    const { content, isError } = await session.callTool('web_analytics', args)
    const text = String(content[0]!.text)
    // A success is a record sent as JSON, while an error is a plain sentence that would not parse.
    return isError ? text : JSON.parse(text)
  }
  return { ...vercel, ...vendor, call }
}

it("reads a site of the key's only team without being told the team", async () => {
  const { call, calls, site } = open()
  expect(await call({ project: 'harbour-site', domain: 'harbour.example', days: 365 })).toEqual({
    summary: 'Vercel Analytics for harbour.example: 612 visitors and 1,840 page views the last 90 days.',
    project: 'harbour-site',
    domain: 'harbour.example',
    days: 90,
    visitors: 612,
    pageviews: 1840,
  })
  // The 365 days were cut to 90, which puts the start at 29 September. The first request names no
  // team; the team is looked up after it.
  expect(calls[0]?.url).toContain('?projectId=harbour-site&since=2026-09-29T00:00:00.000Z&until=2026-12-28')
  // Zeros must be reported as numbers and not as "no numbers to report". The call names its team
  // and leaves out `days`, which gives 7 and so "this week".
  site.visitors = site.pageviews = 0
  expect((await call({ project: 'harbour-site', team: 'harbour' })).summary).toBe(
    'Vercel Analytics for harbour-site: 0 visitors and 0 page views this week.',
  )
})

it('names the projects that the key can read when one is not found', async () => {
  expect(await open().call({ project: 'harbor' })).toBe(
    'Vercel has no project "harbor" for this key. Projects this key can read: harbour-site.',
  )
  // This key has no project to list, so the answer falls back to the status and message of the
  // failed read.
  expect(await open('personal-key').call({ project: 'harbor' })).toBe(
    'Vercel returned 404. Project not found',
  )
})

it('asks for a new key only when Vercel refuses the key, and not a project', async () => {
  // The read is refused, the key check is refused too, and the rejection of `onUnauthorized` must
  // come through `callTool` instead of turning into an error text.
  await expect(open('EXPIRED').call({ project: 'harbour-site' })).rejects.toThrow(ReauthRequired)
  const { call, next } = open('personal-key')
  // Puts a single 403 in front of the played replies, so the read is refused while the key itself
  // still passes its check.
  next.push(() => new Response('{}', { status: 403 }))
  expect(await call({ project: 'harbour-site' })).toMatch(
    /^Vercel would not show harbour-site with this token/,
  )
})

it.each([
  [{ data: { pageviews: 3, visitors: 2 } }, { pageviews: 3, visitors: 2 }],
  [{ total: { total: 3, devices: 2 } }, { pageviews: 3, visitors: 2 }],
  [{ pageviews: { total: 3 } }, { pageviews: 3 }],
  [[], {}],
])('reads the numbers of %j', (reply, numbers) => {
  // The rows cover counts under `data`, counts in a shared `total`, a total for one count only,
  // and a reply that is no object.
  expect(parseVercelAnalytics(reply)).toEqual(numbers)
})

it('words one visitor and a missing number as people would', () => {
  expect(summarizeVercelAnalytics({ visitors: 1 }, 'x.org', 1)).toBe(
    'Vercel Analytics for x.org: 1 visitor today.',
  )
  // Without a third argument the period is 7 days, hence "this week".
  expect(summarizeVercelAnalytics({}, 'x.org')).toMatch(/had no numbers to report for x\.org this week\.$/)
  expect([teamParameter('team_a1'), teamParameter('team-a')]).toEqual([
    { teamId: 'team_a1' },
    { slug: 'team-a' },
  ])
})
