/*
 * Sends events the way a page does, through the preload client and a message link, and checks what
 * arrives at the analytics service and at the backend. The handlers are registered anew for each
 * test, on top of the shared test storage and service. Many effects are not awaited by the
 * handlers, so the tests poll for them.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { createIpcClient } from '../../../preload/client.ts'
import { diagnosticsMembers } from '../../../preload/diagnostics.ts'
import { configOf, createTestClient, PASSWORD } from '../../account/client.testing.ts'
import { createMessageLink } from '../../ipc/message-link.testing.ts'
import { getDeviceId } from '../../telemetry/analytics/device-id.ts'
import { identify } from '../../telemetry/analytics/identity.ts'
import { analyticsForTests } from './analytics.testing.ts'
import { createBackendReports, trackEvent } from './backend-events.ts'
import { registerPageEvents } from './page-events.ts'

const analytics = analyticsForTests()
/**
 * The registered callbacks read this object at each event, so a test changes the setup's state by
 * assigning to it.
 */
const setup = { active: false, replay: false }
let page: ReturnType<typeof diagnosticsMembers>
let auth: ReturnType<typeof createTestClient>['auth']

beforeEach(async () => {
  // Changed in place, because the object is shared between tests.
  Object.assign(setup, { active: false, replay: false })
  const { messages, connectPage } = createMessageLink()
  const { storage, service } = analytics
  auth = createTestClient(service.port, { storage }).auth
  registerPageEvents({
    messages,
    storage,
    backend: createBackendReports({
      config: configOf(service.port),
      storage,
      getCurrentSession: () => auth.getCurrentSession(),
      getDeviceId: () => getDeviceId(storage),
    }),
    isLiveSetupActive: () => setup.active,
    isLiveSetupReplay: () => setup.replay,
  })
  // Calls on `page` cross the link as messages, so the handlers' own checks of the input are
  // exercised too.
  page = diagnosticsMembers(createIpcClient(connectPage().endpoint))
  await analytics.launch()
})

const backendEvents = async () =>
  (await analytics.service.control.records({ kind: 'backend event' })).reverse()

it('counts tasks, and reports them for the user who ran them', async () => {
  const deviceId = await getDeviceId(analytics.storage)
  page.track({ event: 'example_task_run', props: { mode: 'loop:show_how' } })
  // Shares its once-only flag with the example before it, so it adds no second first action.
  page.track({ event: 'task_started' })
  page.track({ event: 'task_failed', props: { mode: 'tour' } })
  // Both reports must arrive before the sign-up: the session is looked up for each report, and a
  // late one could be credited to the new user instead of the device.
  await soon.passes(async () => expect(await backendEvents()).toHaveLength(2))
  await auth.signUpWithPassword('ada@example.com', PASSWORD)
  page.track({ event: 'task_completed', props: { mode: 'loop:do' } })
  await soon.passes(async () => expect(await backendEvents()).toHaveLength(3))

  const session = await auth.getCurrentSession()
  const events = (await backendEvents()).map(({ name, person, body }) => [name, person, body])
  // The reports are sent independently, so their order is not fixed. With the wait for three
  // above, this still pins down the whole set.
  expect(events).toEqual(
    expect.arrayContaining([
      ['desktop_first_action', deviceId, { source: 'example', surface: 'desktop' }],
      ['desktop_task_failed', deviceId, { mode: 'teach', surface: 'desktop' }],
      ['desktop_task_completed', session?.user.id, { mode: 'act', surface: 'desktop' }],
    ]),
  )
  const counters = await analytics.received('profile_counter_incremented')
  expect(counters.map(({ properties }) => properties.counter)).toEqual(['tasks_failed', 'tasks_run'])
  expect(await analytics.storage.get('realAskCompleted')).toBe(true)
  // The completed task has also switched off the first task's coaching.
  expect(await analytics.storage.get('firstTaskCoaching')).toBe(false)
})

// During the setup neither the finished ask nor the completed task uses up the first ask. The
// aborted one afterwards does, as `stopped`, and the one that follows it is no longer the first.
it('tracks the first ask outside the setup, once', async () => {
  setup.active = true
  page.track({ event: 'ask_ended', props: { outcome: 'done' } })
  page.track({ event: 'task_completed' })
  setup.active = false
  page.track({ event: 'ask_ended', props: { outcome: 'aborted' } })
  page.track({ event: 'ask_ended', props: { outcome: 'done' } })
  await soon.passes(async () => expect(await analytics.received('first_ask_completed')).toHaveLength(1))
  const [first] = await analytics.received('first_ask_completed')
  expect(first?.properties.outcome).toBe('stopped')
  // The plain event has no such condition and is tracked for the ask in the setup as well.
  expect(await analytics.received('ask_ended')).toHaveLength(3)
})

it('recognises installs whose first ask predates this tracking', async () => {
  // As an install would have it that completed a task before the event was introduced.
  await analytics.storage.set('realAskCompleted', true)
  page.track({ event: 'ask_ended', props: { outcome: 'done' } })
  await analytics.received('ask_ended')
  expect(await analytics.received('first_ask_completed')).toEqual([])
})

it('tracks the start of the setup only for a real setup', async () => {
  const start = () => page.track({ event: 'onboarding_started', props: { flow: 'stage' } })
  // No setup is active, so this start is ignored; the next one is ignored as a replay.
  start()
  Object.assign(setup, { active: true, replay: true })
  start()
  setup.replay = false
  // The first start of a real setup is tracked, and the repeat is held back by the
  // once-per-install flag.
  start()
  start()
  // Another flow skips these conditions and makes the second tracked event.
  page.track({ event: 'onboarding_started', props: { flow: 'wizard' } })
  await soon.passes(async () => expect(await analytics.received('onboarding_started')).toHaveLength(2))
})

it('tolerates malformed events from pages', async () => {
  // The first four have no usable event name and are dropped. The last has one, so it is tracked
  // with its unusable properties replaced by none.
  for (const request of [null, {}, { event: '' }, { event: 7 }, { event: 'task_nudged', props: 'x' }])
    page.track(request as never)
  identify('ada')
  page.setUserProps({ theme: 'dark' })
  // Adds no second `$set`, since a value that is not an object is ignored.
  page.setUserProps(null as never)
  expect((await analytics.received()).map(({ event }) => event)).toEqual(['task_nudged', '$identify', '$set'])
})

it('also reports to the backend when signed out, and logs refusals', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const config = configOf(analytics.service.port)
  await trackEvent({ config, eventName: 'desktop_enhance_success' })
  // With neither a user nor a distinct id given, the fixed fallback is used.
  expect(await backendEvents()).toMatchObject([{ person: 'anonymous-desktop' }])
  await analytics.service.control.begin({ path: '/functions/v1/extension-track-event', answer: 503 })
  await trackEvent({ config, eventName: 'desktop_enhance_success' })
  expect(warn.mock.calls).toEqual([['[jarn/shared] trackEvent desktop_enhance_success → 503']])
  // Nothing answers at this address, yet the call must resolve; a rejection would fail the test.
  await trackEvent({ config: { ...config, supabaseUrl: 'http://127.0.0.1:1' }, eventName: 'lost' })
  warn.mockRestore()
})
