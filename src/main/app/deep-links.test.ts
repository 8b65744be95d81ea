/*
 * Follows links through the dispatcher and compares the ordered list of effects with what each
 * link should cause. Every dependency that acts is replaced by a recorder that appends its name
 * and arguments to one list, so the order of steps is checked along with the steps. Two further
 * tests cover the return from the system's settings and what reaches the log.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeWindow } from '../lifecycle/application.testing.ts'
import { createDeepLinks } from './deep-links.ts'

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())
afterEach(() => vi.restoreAllMocks())

/**
 * Follows one link with fresh recorders and returns the steps taken and the lines logged. The
 * options set what the dispatcher is told about a waiting permission card and an open onboarding
 * window.
 */
function follow(link: string | undefined, { cardWaits = false, onboarding = false } = {}) {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const did: unknown[] = []
  // Makes a recorder for one step: note('visitor') called with 'visitor-1' appends ['visitor',
  // 'visitor-1'].
  const note =
    (step: string) =>
    (...args: unknown[]) =>
      void did.push([step, ...args])
  const character = fakeWindow()
  vi.mocked(character.window.show).mockImplementation(note('character'))
  createDeepLinks({
    application: {
      focus() {
        // Recorded first, then it fails. A later step such as 'setup' in the expected lists shows
        // that the failure doesn't stop the rest.
        note('front')()
        throw new Error('the system refuses')
      },
    },
    isOnboardingOpen: () => onboarding,
    openOnboardingWindow: note('setup'),
    resumePermissionCardAfterSettings: () => cardWaits,
    liveCharacter: () => character.window,
    completeHandoff: async (...args) => note('hand-off')(...args),
    handleCallbackUrl: note('callback'),
    setAttribution: note('visit'),
    setWebDistinctId: note('visitor'),
    pickAdAttribution: ({ utm_source }) => (utm_source ? { utm_source } : ({} as Record<string, string>)),
    track: note('track'),
    recordMarketingConsent: async (value) => note('consent')(value),
  })(link)
  return { did, logged: log.mock.calls.flat() }
}

const activated = (facts: object) => ['track', 'desktop_activated', { source: 'open_link', ...facts }]

// The web address contains the scheme but doesn't begin with it, so nothing happens. A hand-off
// without a token still records consent and comes forward.
it.each([
  [undefined, []],
  ['https://example.com/jarn://open', []],
  ['jarn://oauth/success?state=1', [['front'], ['setup']]],
  ['jarn://oauth/callback?code=c&state=s', [['callback', 'jarn://oauth/callback?code=c&state=s']]],
  [
    'jarn://auth/handoff?token=t&utm_source=poster&ph_did=visitor-1',
    [
      ['visit', { utm_source: 'poster', ph_did: 'visitor-1' }],
      ['visitor', 'visitor-1'],
      ['hand-off', 't', { token: 't', utm_source: 'poster', ph_did: 'visitor-1' }, false],
      ['front'],
    ],
  ],
  ['jarn://auth/handoff?marketing_consent=denied', [['consent', 'denied'], ['front']]],
  [
    'jarn://opener?utm_source=mail&marketing_consent=granted',
    [
      ['visit', { utm_source: 'mail' }],
      activated({ has_attribution: true, utm_source: 'mail' }),
      ['character'],
      ['front'],
      ['setup'],
    ],
  ],
])('follows %s', (link, expected) => {
  // Onboarding is open in every case, so a list without 'setup' shows that the link leaves that
  // window alone.
  expect(follow(link, { onboarding: true }).did).toEqual(expected)
})

it('restores the permission card, not the character, when the user returns from the settings', () => {
  const { did } = follow('jarn://open', { cardWaits: true })
  expect(did).toEqual([activated({ has_attribution: false }), ['front']])
})

it('never logs a link’s parameters', () => {
  // The part before the question mark has 80 characters, 20 of them up to the last slash, so the
  // log keeps those and 40 of the x's.
  const long = `jarn://auth/handoff/${'x'.repeat(60)}?token=secret`
  expect(follow(long).logged).toEqual([`[jarn-desktop] deeplink received: ${long.slice(0, 60)}`])
  // A fragment must be cut off just as a query is.
  expect(follow('jarn://auth/handoff#token=secret').logged.join()).not.toContain('secret')
})
