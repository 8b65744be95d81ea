/*
 * Runs the sign-in analytics against a local test service and checks what that service received.
 * The first two tests drive `syncAnalyticsIdentity` with a real test client, once to completion
 * and once with a sign-out in the middle. The last covers the ways in which a waiting "signed_in"
 * event gets released. Delivery happens in the background, so several checks poll until they pass.
 */
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { configOf, createTestClient, PASSWORD } from '../../account/client.testing.ts'
import { analyticsForTests } from './analytics.testing.ts'
import { syncAnalyticsIdentity, trackSignedInAfterIdentity } from './sign-in.ts'
import { reportSignupAttribution } from './signup-attribution.ts'
import { closeAnalytics } from './start.ts'

const analytics = analyticsForTests()
vi.spyOn(console, 'log').mockImplementation(() => {})

it('identifies the signed-in account, and sends its attribution once', async () => {
  const { service, storage } = analytics
  const config = configOf(service.port)
  const { auth } = createTestClient(service.port, { storage })
  await analytics.launch()
  // Nobody is signed in yet, so this call returns early. The single `$identify` expected below
  // proves that it sent nothing.
  await syncAnalyticsIdentity(auth, config)
  await auth.signUpWithPassword('ada@example.com', PASSWORD)
  const session = await auth.getCurrentSession()
  // Expires the tokens on the service's side, so that the `is_admin` call in the next sync depends
  // on the refresh and replay.
  await service.control.expireAccessTokens()
  await storage.set('jarn_install_attribution_id', 'visit-1')
  await syncAnalyticsIdentity(auth, config, 'signup')

  const identified = await analytics.received('$identify')
  expect(identified).toHaveLength(1)
  // `is_team: false` needs a real "false" from the backend. Had the call failed, the sync would
  // have passed undefined instead.
  expect(identified[0]?.properties).toMatchObject({
    distinct_id: session?.user.id,
    $set: { $email: 'ada@example.com', is_team: false, last_sign_in_method: 'signup' },
    $set_once: { $created: session?.user.created_at, signup_method: 'password' },
  })
  // The sync starts the attribution report without awaiting it, so the record can arrive after the
  // sync has resolved.
  await soon.passes(async () =>
    expect(await service.control.records({ name: 'signup_attribution' })).toMatchObject([
      { person: session?.user.id, body: { attribution: {}, source: 'desktop', aid: 'visit-1' } },
    ]),
  )
  const report = (accessToken: string) => reportSignupAttribution({ config, storage, accessToken })
  // The sent marker is stored only after the service has answered, so this too may need several
  // tries. Once it is there, the token no longer matters.
  await soon.passes(async () => expect(await report('any')).toBe('already_sent'))
  // An empty token is turned down before the marker is read, hence "failed" and not
  // "already_sent".
  expect(await report('')).toBe('failed')
  await storage.remove('jarn_signup_attribution_sent')
  // Without the marker the report is attempted again, since "visit-1" is still stored, and it
  // fails with this made-up token.
  expect(await report('any')).toBe('failed')
  await storage.remove('jarn_install_attribution_id')
  expect(await report('any')).toBe('no_attribution')
})

it('does not identify a user who signed out in the meantime', async () => {
  const { service, storage } = analytics
  const { auth } = createTestClient(service.port, { storage })
  await analytics.launch()
  await auth.signUpWithPassword('ada@example.com', PASSWORD)
  // Holds the `is_admin` answer back for 50 ms, so that the sign-out happens while the sync waits
  // for it. The second session check in the sync then finds no matching user.
  await service.control.begin({ path: '/rest/v1/rpc/is_admin', delayMs: 50 })
  const synced = syncAnalyticsIdentity(auth, configOf(service.port), 'google')
  await auth.signOut()
  await synced
  expect(await analytics.received('$identify')).toEqual([])
})

it('tracks a sign-in once: after the account is known, after a while, or at the end of the run', async () => {
  await analytics.launch()
  // A rejected identification releases its event at once, just as a fulfilled one does.
  trackSignedInAfterIdentity(Promise.reject(new Error()), { method: 'handoff', n: 1 })
  trackSignedInAfterIdentity(new Promise(() => {}), { n: 2 }, 1)
  // Keeps the default wait of 8 seconds, so only the end of the run can release this event within
  // the test.
  trackSignedInAfterIdentity(new Promise(() => {}), { n: 3 })
  await soon.passes(async () => expect(await analytics.received('signed_in')).toHaveLength(2))
  closeAnalytics()
  // The second close must not send anything again: each event removes itself from the pending set
  // when it is sent.
  closeAnalytics()
  const events = await analytics.received('signed_in')
  expect(events.map(({ properties }) => properties.n)).toEqual([1, 2, 3])
})
