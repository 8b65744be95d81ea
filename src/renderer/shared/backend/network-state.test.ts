/*
 * Checks how NetworkState turns reported failures, answers and operating system events into one
 * condition, and what that means for paid calls and listeners. Each test starts from a new state
 * with a clock that the test moves by assigning `now`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  bindOsReachability,
  EDGE_DOWN_AFTER,
  NETWORK_PROBE_AFTER_MS,
  NetworkState,
  OFFLINE_AFTER,
} from './network-state.ts'

let now: number
let state: NetworkState
beforeEach(() => {
  now = 1_000_000
  state = new NetworkState(() => now)
})

const fail = (cls: Parameters<NetworkState['reportFailure']>[0], times: number) => {
  for (let n = 0; n < times; n++) state.reportFailure(cls)
}

test('degrades with each failure, and recovers only after an answer', () => {
  state.reportFailure('offline')
  expect(state.current).toBe('degraded')
  fail('offline', OFFLINE_AFTER - 1)
  expect(state.current).toBe('offline')
  // Doesn't lift `offline` to `degraded`, but is the first of the three server failures that lead
  // to `edge-down` below.
  state.reportFailure('server')
  state.reportFailure('bad-response')
  expect(state.current).toBe('offline')
  fail('server', EDGE_DOWN_AFTER - 1)
  expect(state.current).toBe('edge-down')
  // A refusal proves that the network works, so both counts restart and the next failure only
  // degrades.
  state.reportFailure('client')
  expect(state.current).toBe('online')
  state.reportFailure('offline')
  expect(state.current).toBe('degraded')
})

test('trusts the operating system’s offline state', () => {
  const page = Object.assign(new EventTarget(), { navigator: { onLine: false } })
  const unbind = bindOsReachability(page as unknown as Window, state)
  state.reportSuccess()
  expect([state.current, state.allowsPaidCall()]).toMatchObject(['offline', { ok: false, reason: 'offline' }])
  page.dispatchEvent(new Event('online'))
  expect(state.current).toBe('online')
  // `degraded` is not a blocked condition, so the `online` event leaves it as it is.
  state.reportFailure('offline')
  page.dispatchEvent(new Event('online'))
  expect(state.current).toBe('degraded')
  unbind()
  page.dispatchEvent(new Event('offline'))
  expect(state.current).toBe('degraded')
})

test('lets an occasional probe call through', () => {
  state.reportCaptivePortal()
  expect(state.allowsPaidCall()).toEqual({
    ok: false,
    reason: 'offline',
    line: 'This network wants you to sign in to it first. Open your browser to do that.',
  })
  now += NETWORK_PROBE_AFTER_MS
  expect(state.allowsPaidCall()).toEqual({ ok: true })
  // The captive portal already set the count to OFFLINE_AFTER, so one failure is enough for
  // `offline`, and the probe time starts again.
  state.reportFailure('offline')
  expect([state.current, state.allowsPaidCall().ok]).toEqual(['offline', false])
})

test('emits each change once, even when a listener throws', () => {
  const heard = vi.fn()
  const stop = state.subscribe(() => {
    stop()
    throw new Error('broken')
  })
  state.subscribe(heard)
  // The fourth failure moves to the condition already held, which emits nothing.
  fail('offline', OFFLINE_AFTER + 1)
  expect(heard.mock.calls.map(([change]) => change)).toMatchObject([
    { from: 'online', to: 'degraded', at: now },
    { from: 'degraded', to: 'offline', line: "I can't reach the internet right now." },
  ])
})
