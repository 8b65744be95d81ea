/*
 * Tests the lifecycle reports with a real auth client against a practice service. The first test
 * passes in a stub queue and calls the sender that the reports hand to it, so it can check
 * directly which sign-ups are captured and which events are accepted. The second uses the real
 * queue and also gives the reports to the client, so that a session refresh calls back into them
 * while a flush is running.
 */
import { randomUUID } from 'node:crypto'
import { afterEach, expect, it, vi } from 'vitest'
import { serviceForTests } from '../../../practice/service/service.testing.ts'
import { soon } from '../../../tests/soon.testing.ts'
import type { LifecycleEvent } from '../../shared/backend/protocol/attribution.ts'
import { createDesktopLifecycle } from '../reporting/analytics/lifecycle-queue.ts'
import { configOf, createTestClient, createTestStorage, PASSWORD } from './client.testing.ts'
import { createLifecycleReports, type LifecycleOptions } from './lifecycle-reports.ts'

// These tokens expire so quickly that every read of the session refreshes it.
const service = serviceForTests({ accessTokenSeconds: 50 })
const LIFECYCLE = '/functions/v1/desktop-lifecycle'

afterEach(() => vi.restoreAllMocks())

it('reports a sign-up from its first step, and sends events only for their own user', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const storage = createTestStorage()
  const reports = createLifecycleReports(storage)
  const { auth } = createTestClient(service.port, { storage })
  const queue = {
    initialize: vi.fn(async () => {}),
    captureSignup: vi.fn(async () => {}),
    flush: async () => {},
  }
  // Initialization calls createQueue, which fills this in before the first use below.
  let send!: Parameters<LifecycleOptions['createQueue']>[0]
  // There is no queue yet, so this call returns at once and 'too early' is absent from the
  // captured calls.
  await reports.recordDesktopAuth({ id: 'too early' }, 1)
  await reports.initializeDesktopLifecycle({
    config: configOf(service.port),
    auth,
    createQueue(given) {
      send = given
      return queue
    },
    readMarketingConsent: async () => 'denied',
    // The sender swallows this rejection, so a failed wait for consent must not stop the events
    // below.
    consentSettled: () => Promise.reject(new Error()),
  })

  await reports.rememberDesktopSignupCandidate('ada', 10, 20)
  // No start time is given, so 10 and 20 come from the remembered candidate, whose user id
  // matches.
  await reports.recordDesktopAuth({ id: 'ada', created_at: 'then' })
  // The stored candidate belongs to ada, so bob's own times, 30 and 40, are used.
  await reports.recordDesktopAuth({ id: 'bob' }, 30, 40)
  // With neither a matching candidate nor a start time this counts as an ordinary sign-in, and no
  // third capture follows.
  await reports.recordDesktopAuth({ id: 'bob' })
  expect(queue.captureSignup.mock.calls).toEqual([
    [{ id: 'ada', created_at: 'then' }, 10, 20],
    [{ id: 'bob', created_at: undefined }, 30, 40],
  ])

  const event: LifecycleEvent = {
    event_name: 'desktop_first_launch',
    event_id: 'launch-1',
    client_id: '1.2',
    occurred_at: new Date().toISOString(),
    app_version: '1.2.3',
  }
  // Nobody has signed in yet, so there is no session to send with.
  expect(await send(event)).toEqual({ accepted: false })
  const { user } = await service.signUp('ada@example.com')
  await auth.signInWithPassword('ada@example.com', PASSWORD)
  expect(await send({ ...event, user_id: 'another' })).toEqual({ accepted: false })
  // The 401 is used up by one request: the next send is turned down, and the one after it is
  // recorded.
  await service.control.begin({ path: LIFECYCLE, answer: 401, times: 1 })
  expect(await send(event)).toEqual({ accepted: false })
  expect(await send({ ...event, user_id: user.id })).toEqual({ accepted: true, event_id: 'launch-1' })
  const [kept] = await service.control.records({ name: 'desktop_first_launch' })
  expect(kept).toMatchObject({ person: user.id, body: { marketing_consent: 'denied' } })
})

it('does not resend a refused event when sending it refreshed the session', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const storage = createTestStorage()
  const reports = createLifecycleReports(storage)
  const { auth } = createTestClient(service.port, { storage, ...reports })
  await service.signUp('ada@example.com')
  // This sign-in comes before initialization, while the reports have no queue, so it adds nothing
  // to the flushes counted below.
  await auth.signInWithPassword('ada@example.com', PASSWORD)
  await service.control.begin({ path: LIFECYCLE, answer: 500 })
  const flushes: Promise<void>[] = []
  await reports.initializeDesktopLifecycle({
    config: configOf(service.port),
    auth,
    createQueue(send) {
      const queue = createDesktopLifecycle({
        storage,
        send,
        now: Date.now,
        uuid: randomUUID,
        appVersion: '1',
      })
      return {
        ...queue,
        // Keeps each flush's promise so that the test can count and await them. It returns without
        // waiting for the flush, and the other operations are the real queue's.
        async flush() {
          flushes.push(queue.flush())
        },
      }
    },
    readMarketingConsent: async () => 'denied',
  })
  // Initialization starts this flush without awaiting it. Its session read refreshes the
  // short-lived token and so reports a stored session, which must not start a second flush.
  await flushes[0]
  expect(flushes).toHaveLength(1)

  // A refresh by another caller still triggers a retry.
  await auth.getCurrentSession()
  await soon.passes(() => expect(flushes).toHaveLength(2))
  await flushes[1]
  const sent = (await service.control.requests()).filter(({ path }) => path === LIFECYCLE)
  // One request belongs to each flush, so the refused event was sent again only after the outside
  // refresh.
  expect(sent).toHaveLength(2)
})
