/*
 * Covers what an event may contain and how it is delivered: scrubbing, labels, stamps, failures,
 * retries and one-time events. The first tests call the pure property functions directly. The
 * others launch a test client, let the service answer normally or with an error, and look at what
 * arrived or is still held. `soon.passes` repeats a check until it holds, as delivery runs in the
 * background.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { analyticsForTests } from '../../reporting/analytics/analytics.testing.ts'
import { closeAnalytics } from '../../reporting/analytics/start.ts'
import { currentClient } from './client.ts'
import { canonicalEnumLabels, scrub } from './properties.ts'
import {
  analyticsDistinctId,
  captureExceptionEvent,
  personAttrs,
  track,
  trackOncePerInstall,
} from './track.ts'

const analytics = analyticsForTests()
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
// The scrubbing cases warn as well, so the calls are cleared for the test that compares the exact
// list of warnings.
afterEach(() => warn.mockClear())

// Rows use the key 'mode' unless they name another. 'summer sale' passes only because campaign
// keys may hold several words. 201 characters is one over the limit for a string. A list of 30 is
// cut to its first 20 items, but one bad item drops the whole list.
it.each([
  ['what somebody said', 'open my bank', undefined],
  ['a campaign in words', 'summer sale', 'summer sale', 'utm_campaign'],
  ['a key', 'sk-abcdefghijklmnopqrst', undefined],
  ['an address', 'ada@example.com', undefined],
  ['a path', '/Users/ada/diary.txt', undefined],
  ['a long text', 'x'.repeat(201), undefined],
  ['no number', Number.NaN, undefined],
  ['a switch that is off', false, false],
  ['zero', 0, 0],
  ['words', ['slow', 'route-timeout'], ['slow', 'route-timeout']],
  ['no words', [], []],
  ['a mixed list', ['slow', 3], undefined],
  ['a long list', Array(30).fill('a'), Array(20).fill('a')],
  ['a record', { a: 1 }, undefined],
  ['null', null, undefined],
])('keeps or drops %s as a whole', (_, value, kept, key = 'mode') => {
  expect(scrub({ [key]: value })).toEqual(kept === undefined ? {} : { [key]: kept })
})

it('warns once about a property with free text', () => {
  // Two strings and a list under one key give a single warning, since refused keys are remembered
  // for the life of the module.
  for (const words of ['two words', 'or three words', ['two words']]) scrub({ nickname: words })
  // An empty string is dropped before the check for free text, so it does not warn.
  scrub({ reason: '' })
  expect(warn.mock.calls).toEqual([['[jarn-analytics] property "nickname" dropped: it holds free text']])
})

it('maps values to their analytics labels', () => {
  // 'step' has no labels for this event, so its 'ax' stays while the permission's is mapped.
  const props = { permission: 'ax', step: 'ax' }
  expect(canonicalEnumLabels('permission_requested', props)).toEqual({
    permission: 'accessibility',
    step: 'ax',
  })
  // Names inherited from Object.prototype must not count as labels or events. An event without
  // labels gets the same object back, not a copy.
  expect(canonicalEnumLabels('permission_requested', { permission: 'toString' })).toEqual({
    permission: 'toString',
  })
  expect(canonicalEnumLabels('constructor', props)).toBe(props)
})

it('stamps every event and ignores callers’ values for the stamps', async () => {
  await analytics.launch()
  const props = {
    mode: 'answer',
    surface: 'web',
    environment: 'x',
    $lib: 'x',
    $session_id: 'x',
    app_version: '9',
  }
  track('task_started', props)
  // The event has to keep 'answer', so `track` must take its values at the time of the call.
  props.mode = 'changed later'
  const [event] = await analytics.received('task_started')
  // An exact match, so a leftover `$session_id` would fail it. The caller's `app_version` is the
  // exception among the stamps: its '9' is kept.
  expect(event?.properties).toEqual({
    mode: 'answer',
    app_version: '9',
    platform: 'darwin',
    surface: 'desktop',
    analytics_schema_version: 1,
    environment: 'development',
    $lib: 'jarn-desktop-http',
    distinct_id: analyticsDistinctId(),
    $process_person_profile: false,
    $is_identified: false,
  })
  expect(analyticsDistinctId()).toMatch(/^\$device:[\da-f-]{36}$/)
  expect(personAttrs(analyticsDistinctId())).toEqual([
    { key: 'posthogDistinctId', value: { stringValue: analyticsDistinctId() } },
  ])
})

it('reports failures in their scrubbed form', async () => {
  await analytics.launch()
  const exceptionList = [
    { type: 'Error', value: 'no such file', mechanism: { type: 'generic', handled: true, synthetic: false } },
  ]
  // The 'jarn_where' tag reaches the event, but the 'platform' tag must not replace the stamp.
  captureExceptionEvent({
    exceptionList,
    fingerprint: 'jarn:updater',
    tags: { jarn_where: 'updater', platform: 'x' },
  })
  // An empty list is no failure to report, so only one event is expected.
  captureExceptionEvent({ exceptionList: [] })
  const events = await analytics.received('$exception')
  expect(events).toHaveLength(1)
  expect(events[0]?.properties).toMatchObject({
    $exception_list: exceptionList,
    $exception_level: 'error',
    $exception_fingerprint: 'jarn:updater',
    jarn_where: 'updater',
    platform: 'darwin',
  })
})

it('keeps undelivered events, also for the next run', async () => {
  await analytics.launch()
  await analytics.received()
  await analytics.service.control.begin({ path: '/batch/', answer: 503 })
  for (let n = 0; n < 60; n++) track('task_nudged', { n })
  // The first failed delivery leads to a wait of 5000 ms. Running that timer makes a second
  // attempt fail, and the wait grows to 15000 ms.
  await soon.passes(() => expect(analytics.waits()).toContain(5000))
  analytics.runTimers()
  await soon.passes(() => expect(analytics.waits()).toContain(15_000))
  track('app_closed')
  // Closing while the service still fails leaves 61 events for the next run, which must send them
  // in their original order.
  closeAnalytics()
  await analytics.service.control.end()

  await analytics.launch()
  const events = await analytics.received()
  expect(events.map(({ event }) => event)).toEqual([...Array(60).fill('task_nudged'), 'app_closed'])
  closeAnalytics()
  // Delivered events must leave the store, or another run would send them again.
  expect(analytics.unsentStore().has('events')).toBe(false)
})

it('drops a batch that the service rejects as unreadable', async () => {
  await analytics.launch()
  // Unlike the 503 above, a 400 would come back for the same batch each time, so the batch is not
  // held for a retry.
  await analytics.service.control.begin({ path: '/batch/', answer: 400 })
  track('task_nudged')
  analytics.runTimers()
  await soon.passes(() => expect(currentClient()?.delivery.held()).toEqual([]))
})

it('tracks once per install across runs', async () => {
  await analytics.launch()
  trackOncePerInstall('seen', 'tour_replay_started')
  trackOncePerInstall('seen', 'tour_replay_started')
  await soon.passes(() => expect(currentClient()?.delivery.held()).toHaveLength(1))
  await analytics.received()
  await analytics.launch()
  trackOncePerInstall('seen', 'tour_replay_started')
  // Counts the events of both runs, so the call after the second launch added none.
  expect(await analytics.received('tour_replay_started')).toHaveLength(1)
})

it('drops events from before its start, except one-time events', async () => {
  // Gives fresh modules with no client configured yet. The imports below must follow it to share
  // one state; the `currentClient` imported here hides the one from the top, which belongs to the
  // old modules.
  vi.resetModules()
  const early = await import('./track.ts')
  const { configureAnalytics } = await import('../../reporting/analytics/start.ts')
  const { currentClient } = await import('./client.ts')
  early.track('task_started')
  // Held back until the configuration below, while the plain event before it is lost.
  early.trackOncePerInstall('seen', 'tour_replay_started', { n: 1 })
  await configureAnalytics({
    config: { posthogKey: 'key', posthogHost: 'http://127.0.0.1:1' },
    storage: analytics.storage,
    unsentStore: analytics.unsentStore(),
    version: '1.2.3',
    packaged: true,
    osName: 'win32',
  })
  await soon.passes(() => expect(currentClient()?.delivery.held()).toHaveLength(1))
  expect(currentClient()?.delivery.held()).toMatchObject([
    { event: 'tour_replay_started', properties: { n: 1, environment: 'production' } },
  ])
  // This client was not made by `analytics.launch`, so the test stops its delivery itself.
  currentClient()?.delivery.stop()
})
