/*
 * Starts the analytics area through a real lifecycle, with an account that signed in beforehand,
 * and inspects the client's queue instead of the service. The dependencies are cut down to what
 * start-up touches, which is why they need the cast.
 */
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { configOf, createTestClient, PASSWORD } from '../../account/client.testing.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { createLifecycle } from '../../lifecycle/lifecycle.ts'
import { currentClient } from '../../telemetry/analytics/client.ts'
import { track } from '../../telemetry/analytics/track.ts'
import { analyticsForTests } from './analytics.testing.ts'
import { type AnalyticsDeps, installAnalytics } from './install.ts'

/**
 * Supplies the storage and the service that the test account and the analytics area share.
 */
const analytics = analyticsForTests()
vi.spyOn(console, 'log').mockImplementation(() => {})

it('tracks from start-up, and identifies a user who was already signed in', async () => {
  const { service, storage } = analytics
  const { auth } = createTestClient(service.port, { storage })
  await auth.signUpWithPassword('ada@example.com', PASSWORD)
  const session = await auth.getCurrentSession()
  const lifecycle = createLifecycle('/nowhere')
  installAnalytics({
    lifecycle,
    platform: {
      application: { version: '1.2.3', packaged: false },
      messages: createMessageLink().messages,
      os: { name: 'darwin' },
    },
    // Nothing listens at this address, so all events stay queued.
    config: { ...configOf(service.port), posthogKey: 'key', posthogHost: 'http://127.0.0.1:1' },
    storage: { sealed: storage, openStore: analytics.stores.open },
    account: { auth, lifecycleReports: { initializeDesktopLifecycle: async () => {} } },
    setup: { state: () => ({ active: false }) },
  } as unknown as AnalyticsDeps)
  await lifecycle.startAreas()
  // Tracked as soon as the areas have started, while configuration and identity may still be under
  // way; the event must not be lost.
  track('app_updated')

  // The names of the events still waiting for delivery, or undefined while there is no client.
  const held = () =>
    currentClient()
      ?.delivery.held()
      .map(({ event }) => event)
  // Start-up does not wait for the identity, so `$identify` is polled for and follows the earlier
  // event.
  await soon.passes(() => expect(held()).toEqual(['app_updated', '$identify']))
  expect(currentClient()?.userId).toBe(session?.user.id)
})
