/*
 * Checks what history rows become: cleaned addresses, kept or dropped pages, titles, site links
 * and their order. Most tests go through `historyFacts`; only the cleaning table calls
 * `sanitizeHistoryUrl` directly. `NOW` is fixed, so dates and ages come out the same on each run.
 */
import { expect, it } from 'vitest'
import { sanitizeHistoryUrl } from './addresses.ts'
import { historyFacts } from './reader.ts'

const NOW = Date.UTC(2026, 0, 20)
const row = (url: string, title = '', visits = 1, last = NOW, browser = 'Arc') => ({
  url,
  title,
  visits,
  last,
  browser,
})
const JWT = ['eyJhbGciOiJIUzI1NiJ9', 'eyJzdWIiOiIxMjM0NTYifQ', 'c2lnbmF0dXJlMTIz'].join('.')
const KEY = `ghp_${'a1B2'.repeat(9)}`

// The long values sit on both sides of a limit: 28 letters and digits are dropped as a token, 27
// are kept. `author` stays although it starts with "auth". The last query makes the address longer
// than 300 characters, so the whole query goes and the page remains.
it.each([
  ['https://ada:pw@Example.com/#top', 'https://example.com'],
  ['https://a.com/p?tab=1&access_token=x&utm_source=m&X-Amz-Date=1', 'https://a.com/p?tab=1'],
  ['https://a.com/p?to=ada%40acme.com&next=/x%3Fcode%3D1&author=ada', 'https://a.com/p?author=ada'],
  [`https://a.com/p?a=${'a1'.repeat(14)}&b=${'a1'.repeat(13)}b`, `https://a.com/p?b=${'a1'.repeat(13)}b`],
  [`https://a.com/p?q=${'word+'.repeat(80)}`, 'https://a.com/p'],
])('cleans %s', (address, clean) => {
  expect(sanitizeHistoryUrl(address)?.url).toBe(clean)
})

// Long document ids and commit hashes are not secrets, nor is a plain word after "tokens". The
// match also fixes the array's length: one such page gives one fact, with no extra link for its
// site.
it.each([
  'https://docs.google.com/document/d/1BxiMVs0XRA5nFMdKvBdBZjgmUUqptlbs74OgvE2upms/edit',
  'https://github.com/acme/shop/commit/9fceb02d0ae598e95dc970b74767f19372d61af8',
  'https://github.com/settings/tokens/new',
])('keeps the page %s', async (url) => {
  expect(await historyFacts([row(url)])).toMatchObject([{ id: `link:${url}` }])
})

// The second reset address has a user id between the route and the token, so the check must look
// two segments back. The last address is too long even without a query.
it.each([
  `https://a.com/session/${JWT}`,
  `https://a.com/keys/${KEY}`,
  'https://a.com/reset/8f3kq92m',
  'https://a.com/reset/MQ/c3x9ab-8f3kq92m/',
  'https://a.com/reset_password/8f3kq92m',
  'https://a.com/team/invite/Zx81kLp0',
  'https://hooks.slack.com/services/T0000000001/B0000000001/a1b2c3d4e5f6',
  'https://a.com/login',
  'https://accounts.google.com/x',
  'https://mail.google.com/mail/u/0',
  'https://www.google.com/search?q=rash',
  'https://secure.chase.com/accounts',
  'https://my.sparkasse-koeln.de/konto',
  'https://www.volksbank-kiel.de/konto',
  'https://online.barclays.co.uk/accounts',
  'https://app.n26.com/account',
  'https://www.doctolib.de/account/appointments',
  'http://localhost:3000/x',
  'http://10.0.0.1/x',
  'file:///Users/ada/x',
  `https://a.com/${'x'.repeat(300)}`,
])('leaves out the page %s', async (url) => {
  expect(await historyFacts([row(url)])).toEqual([])
})

// The first title repeats the raw address and is emptied; the second has its key masked.
it('keeps no secret from a title', async () => {
  const rows = [row('https://a.com/p?code=77', 'a.com/p?code=77'), row('https://a.com/q', `Key ${KEY}`)]
  expect(JSON.stringify(await historyFacts(rows))).not.toMatch(/code=77|ghp_/)
})

it("joins a site's hosts, spells its name as its titles do, and merges its root page", async () => {
  // All four rows belong to one site: 5 + 7 + 2 + 1 = 15 visits, of which Firefox has 9.
  const [site, ...pages] = await historyFacts([
    row('https://github.com/', 'Home · GitHub', 5),
    row('http://www.github.com/acme', 'github acme', 7, NOW - 1000, 'Firefox'),
    row('https://github.com/acme?utm_source=a', 'Old', 2, NOW - 5000, 'Firefox'),
    row('https://github.com/acme#readme', 'New', 1, NOW - 2000),
  ])
  expect(site).toEqual({
    id: 'link:https://github.com',
    kind: 'link',
    attrs: {
      url: 'https://github.com',
      title: 'Home · GitHub',
      name: 'GitHub',
      for: 'site the user visits',
      browser: 'Firefox',
      visits: 15,
      last_visit: '2026-01-20',
    },
  })
  // Without the tracking parameter and the fragment, the last two rows share an address: 2 + 1 = 3
  // visits, with the title and browser of the newer row. The http address stays a page of its own
  // and leads, since log2(1 + 7) = 3 beats log2(1 + 3) = 2.
  expect(pages.map(({ attrs }) => [attrs.url, attrs.title, attrs.visits, attrs.browser])).toEqual([
    ['http://www.github.com/acme', 'github acme', 7, 'Firefox'],
    ['https://github.com/acme', 'New', 3, 'Arc'],
  ])
})

it('names each site below a public suffix such as "gov.uk", and writes a name in its own letters', async () => {
  // Below a public suffix the registered label is just "www", so the name has to come from the
  // label after it.
  const facts = await historyFacts([
    row('https://www.gov.uk', 'Welcome to GOV.UK', 9),
    row('https://www.nhs.uk', 'NHS website', 8),
    row('https://xn--mnchen-3ya.de', '', 7),
  ])
  expect(facts.map(({ attrs }) => attrs.name)).toEqual(['GOV', 'NHS', 'München'])
})

it('ranks recent and aliased pages first and limits the pages of one host', async () => {
  const facts = await historyFacts([
    row('https://old.com/a', 'Old', 2, NOW - 50 * 86_400_000),
    ...Array.from({ length: 30 }, (_, n) => row(`https://busy.com/${n}`, 'Busy')),
    row('https://x.com/i/grok'),
  ])
  // Site links have no `host`, so only pages remain. Grok scores 1 × 2.5, a busy page 1 × 1.25 ×
  // 1.15 ≈ 1.44, and the old page about 0.19 after 50 days of decay. The 30 busy pages are cut to
  // 12.
  const pages = facts.filter(({ attrs }) => attrs.host).map(({ attrs }) => attrs.aliases ?? attrs.host)
  expect(pages).toEqual(['Grok, X Grok', ...Array(12).fill('busy.com'), 'old.com'])
})
