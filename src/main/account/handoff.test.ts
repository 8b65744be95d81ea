/*
 * Tests the web hand-off from end to end: webSignIn gets a real token from the local service, and
 * completeHandoff claims it with a real auth client. setUp mocks the surroundings, so the tests
 * can check the question to the user, the consent, the analytics and the fallback sign-in.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { soon } from '../../../tests/soon.testing.ts'
import { configOf, createTestClient, PASSWORD } from './client.testing.ts'
import { createHandoff, type HandoffDeps } from './handoff.ts'

const service = serviceForTests()

beforeEach(() => {
  // Declined and failed claims write warnings and errors by design; this keeps them out of the
  // test output.
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

/** Signs in on the web site and returns the token of the hand-off link. */
async function webSignIn(email: string): Promise<string> {
  // The account has to exist before the form can sign it in, and the page that comes back carries
  // the one-time token in its link.
  await service.signUp(email)
  const page = await service.call('/site', {
    body: new URLSearchParams({ action: 'sign in', email, password: PASSWORD, news: 'on' }),
  })
  return /token=([\w-]+)/.exec(await page.text())![1]!
}

function setUp(changes: Partial<HandoffDeps> = {}) {
  const client = createTestClient(service.port)
  const deps = {
    config: configOf(service.port),
    auth: client.auth,
    onSignedIn: vi.fn(),
    confirmSwitch: vi.fn<HandoffDeps['confirmSwitch']>(async () => true),
    notice: vi.fn(),
    // Not used as a number by the hand-off; it must come back unchanged as the second argument of
    // recordMarketingConsent.
    consentRevision: () => 7,
    recordMarketingConsent: vi.fn(async () => {}),
    syncAnalyticsIdentity: async () => {},
    trackSignedInAfterIdentity: vi.fn(),
    recordFirstTouch: vi.fn(),
    pickAdAttribution: () => ({ utm_source: 'poster' }),
    track: vi.fn(),
  }
  // A new hand-off for each setUp, because the count of claims, the waiters and the running tokens
  // live in its closure.
  const handoff = createHandoff()
  // As in createTestClient, an entry in `changes` is used by the hand-off while the returned deps
  // keep the default mock.
  handoff.initHandoff({ ...deps, ...changes })
  return { ...client, handoff, deps }
}

const emailOf = async ({ auth }: ReturnType<typeof setUp>) => (await auth.getCurrentSession())?.user.email

it('asks before a link signs in, unless that account is already signed in', async () => {
  const app = setUp()
  const { handoff, deps } = app
  const agree = deps.confirmSwitch
  // Holds for one question; later ones get the default answer, true.
  agree.mockResolvedValueOnce(false)
  await handoff.completeHandoff(await webSignIn('ada@example.com'), {})
  expect(await emailOf(app)).toBeUndefined()

  const visit = { utm_source: 'poster' }
  await handoff.completeHandoff(await webSignIn('ada@example.com'), visit)
  expect(await emailOf(app)).toBe('ada@example.com')
  expect(deps.recordMarketingConsent.mock.calls).toEqual([['granted', 7]])
  expect(deps.onSignedIn).toHaveBeenCalledTimes(1)
  // completeHandoff doesn't wait for the activation report, so the event may come after it has
  // resolved.
  await soon.passes(() =>
    expect(deps.track.mock.calls).toEqual([
      ['desktop_activated', { source: 'web_handoff', has_attribution: true, utm_source: 'poster' }],
    ]),
  )
  // The third argument denies marketing, which outweighs the consent stated with the claim. The
  // account is already signed in, so no question is asked.
  await handoff.completeHandoff(await webSignIn('ada@example.com'), {}, true)
  expect(deps.recordMarketingConsent.mock.lastCall).toEqual(['denied', 7])

  const ada = { id: expect.any(String), email: 'ada@example.com' }
  // Two questions for three links. The current account is null both times, since the first link
  // was declined and left nobody signed in.
  expect(agree.mock.calls).toEqual([
    [null, ada],
    [null, ada],
  ])
  // A question that fails counts as a no, so ada stays signed in.
  agree.mockRejectedValueOnce(new Error('no window'))
  await handoff.completeHandoff(await webSignIn('bob@example.com'), {})
  expect(agree.mock.lastCall).toEqual([ada, { ...ada, email: 'bob@example.com' }])
  expect(await emailOf(app)).toBe('ada@example.com')

  await handoff.completeHandoff(await webSignIn('bob@example.com'), {})
  expect(await emailOf(app)).toBe('bob@example.com')
})

it('revokes the session of a declined link', async () => {
  const claims = vi.spyOn(globalThis, 'fetch')
  const app = setUp({ confirmSwitch: async () => false })
  await app.handoff.completeHandoff(await webSignIn('ada@example.com'), {})
  // The refused session is kept nowhere in the application, so its token is taken from the logout
  // request that revokes it.
  const logout = claims.mock.calls.find(([address]) => String(address).includes('/logout'))!
  const { authorization } = logout[1]!.headers as Record<string, string>
  const token = authorization!.replace('Bearer ', '')
  // The service no longer accepts the token, so the revocation really took effect.
  expect((await service.call('/auth/v1/user', { token })).status).toBe(401)
})

it('refuses while the current session is unreadable', async () => {
  const app = setUp()
  // Asked only when reading gives no session, as in this new client. Refusing must come before the
  // question, since the account to be replaced can't be named.
  vi.spyOn(app.auth.sessions, 'isUnreadable').mockResolvedValue(true)
  await app.handoff.completeHandoff(await webSignIn('ada@example.com'), {})
  expect(app.deps.confirmSwitch).not.toHaveBeenCalled()
  expect(await emailOf(app)).toBeUndefined()
})

it('falls back to the browser sign-in when a claim fails, after releasing the waiters', async () => {
  const app = setUp()
  const signIn = vi.spyOn(app.auth, 'signIn').mockRejectedValue(new Error('no browser'))
  // Holds the claim's answer back for 50 ms, so that the 1 ms wait below ends while the claim is
  // still under way.
  await service.control.begin({ path: '/functions/v1/desktop-session-claim', delayMs: 50 })
  // Returns at once, because no claim has started.
  await app.handoff.whenHandoffClaimSettled()
  const claim = app.handoff.completeHandoff('used before', {})
  await app.handoff.whenHandoffClaimSettled(1)
  expect(signIn).not.toHaveBeenCalled()
  // This wait ends when the failed claim settles, which happens before the fallback sign-in
  // starts. The test therefore also awaits the claim before counting sign-ins.
  await app.handoff.whenHandoffClaimSettled()
  await claim
  expect(signIn).toHaveBeenCalledTimes(1)
})

it('signs in once when the link is opened twice, and later only tells who is signed in', async () => {
  const app = setUp()
  const signIn = vi.spyOn(app.auth, 'signIn').mockRejectedValue(new Error('no browser'))
  const token = await webSignIn('ada@example.com')
  // The second call finds the token among the running claims and gets the same promise, so one
  // request is made and one question asked.
  await Promise.all([app.handoff.completeHandoff(token, {}), app.handoff.completeHandoff(token, {})])
  expect(app.deps.notice).not.toHaveBeenCalled()
  // The finished claim is no longer in the map, so the used token is sent again and fails. As a
  // session exists, the user gets a notice instead of a new browser sign-in.
  await app.handoff.completeHandoff(token, {})
  expect(app.deps.notice.mock.calls).toEqual([
    [expect.stringContaining('still signed in as ada@example.com')],
  ])
  expect(await emailOf(app)).toBe('ada@example.com')
  expect(app.deps.confirmSwitch).toHaveBeenCalledTimes(1)
  expect(signIn).not.toHaveBeenCalled()
})
