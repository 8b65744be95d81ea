/*
 * Pins how apps, sites, accounts and features are recognised in what a user says. The tables put
 * near misses beside the hits, such as a safari in Kenya or a friend at Google, so that loosening
 * a pattern shows up as a failure.
 */
import { expect, test } from 'vitest'
import { parseAccountQualifier } from './accounts.ts'
import { scanKnownAlias } from './apps.ts'
import { findFeatureTarget, isAppFeatureAsk } from './features.ts'
import { webDestinationOf } from './sites.ts'

test.each([
  ['search on safari for shoes', 'Safari'],
  ['what should I wear on safari in Kenya', undefined],
  ['Mail it from Google Chrome.', 'Google Chrome'],
  ['open Apple Music', 'Music'],
  ["open Google's calendar", undefined],
  ['open Google Calendar, then the calendar', 'Calendar'],
  ['open the Chrome Web Store', undefined],
  ['run Claude Code in the terminal', undefined],
])('%j names the app %j', (ask, app) => {
  expect(scanKnownAlias(ask)?.app).toBe(app)
})

// A plain object inherits "constructor", so that row fails if the lookup stops checking for own
// keys.
test.each([
  ['the Stripe dashboard', 'https://dashboard.stripe.com'],
  ['website YouTube', 'https://www.youtube.com'],
  ['Claude Code', ''],
  ['constructor', ''],
])('webDestinationOf(%j) is %j', (target, url) => {
  expect(webDestinationOf(target)).toBe(url)
})

test.each([
  [
    'write to a@b.com from my work account Me@Acme.io.',
    { email: 'me@acme.io', label: 'work' },
    'write to a@b.com.',
  ],
  ['open Gmail as sam at acme dot co dot uk', { email: 'sam@acme.co.uk' }, 'open Gmail'],
  ['open Drive with my sam at acme account now', { local: 'sam', domainHint: 'acme' }, 'open Drive now'],
  ['On my Personal account, open Gmail', { label: 'personal' }, 'open Gmail'],
])('reads the account of %j', (ask, qualifier, stripped) => {
  // The raw field may be any string here; only the parsed fields and the remaining ask are pinned.
  expect(parseAccountQualifier(ask)).toEqual({
    qualifier: { raw: expect.any(String), ...qualifier },
    stripped,
  })
})

test.each(['find the mail from a@b.com', 'lunch with my friend at Google'])('%j names no account', (ask) => {
  expect(parseAccountQualifier(ask)).toBeNull()
})

// The last target has nine words, one more than the limit of eight, so it is dropped and "menu" no
// longer counts.
test.each([
  ['Where is the dark mode setting in Visual Studio Code?', 'dark mode setting', true],
  ['how do I see my history in here', 'history', true],
  ['find the nearest restaurant menu', 'nearest restaurant menu', false],
  ['find b c d e f g h i menu', '', false],
])('%j looks for %j', (ask, target, isFeature) => {
  expect([findFeatureTarget(ask), isAppFeatureAsk(ask)]).toEqual([target, isFeature])
})
