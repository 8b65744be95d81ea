/*
 * Checks the retry loop of runEdgeCall against scripted attempts, with no network and no real
 * waiting. The `call` helper scripts `send`, records the tokens and waits, and returns them with
 * the outcome and a new NetworkState. The tests then compare these with the retry policy, the
 * deadline, the token replay and the abort handling.
 */
import { expect, test, vi } from 'vitest'
import { type EdgeCallOptions, type EdgeResponse, runEdgeCall } from './edge-call.ts'
import { EDGE_RETRY_POLICY } from './edge-failure.ts'
import { NetworkState } from './network-state.ts'

const answer = (status: number, headers = {}): EdgeResponse => new Response('{}', { status, headers })

/** Makes a call whose attempts have these outcomes. The last one repeats. */
async function call(ends: (EdgeResponse | Error)[], options: Partial<EdgeCallOptions> = {}) {
  const sleep = vi.fn(async (_ms: number) => {})
  const state = new NetworkState()
  const send = vi.fn(async (attempt: number, _token?: string) => {
    const end = ends[Math.min(attempt, ends.length - 1)]!
    if (end instanceof Error) throw end
    return end
  })
  // The clock stands at 0, so `deadlineAt` reads as ms from the start. `options` comes last so
  // that a test can replace the other settings.
  const outcome = await runEdgeCall({ send, state, sleep, now: () => 0, ...options })
  return { outcome, state, tokens: send.mock.calls.map(([, token]) => token), waits: sleep.mock.calls.flat() }
}

test('retries as often as each kind of failure allows', async () => {
  const lost = new TypeError('Failed to fetch')
  // The 500 and the thrown error each use up their own class's single retry; the 503 is a second
  // server failure, so the 200 is not sent.
  const { outcome, waits } = await call([answer(500), lost, answer(503), answer(200)])
  expect(outcome).toMatchObject({ ok: false, cls: 'server', response: { status: 503 }, attempts: 3 })
  expect(outcome).not.toHaveProperty('error')
  expect(waits).toEqual([EDGE_RETRY_POLICY.server.backoffMs, EDGE_RETRY_POLICY.offline.backoffMs])

  const saved = await call([lost, answer(200)])
  expect(saved.outcome).toMatchObject({ ok: true, attempts: 2 })
  expect(saved.state.current).toBe('online')
})

test('waits as long as the backend asks, up to a limit and the deadline', async () => {
  const busy = answer(429, { 'Retry-After': '30' })
  expect((await call([busy, answer(200)])).waits).toEqual([5000])
  // 0 + 5000 + 250 exceeds 5100, so the call gives up without waiting.
  const late = await call([busy, answer(200)], { deadlineAt: 5100 })
  expect([late.outcome, late.waits]).toMatchObject([{ cls: 'rate-limit', attempts: 1 }, []])
})

test('treats a captive portal’s page as no answer', async () => {
  const { outcome, state } = await call([answer(200, { 'Content-Type': 'text/html; charset=utf-8' })])
  // Ends before the retry policy is read, though `offline` allows one retry.
  expect(outcome).toMatchObject({ ok: false, cls: 'offline', response: { status: 200 }, attempts: 1 })
  expect(state.current).toBe('captive-portal')
})

test('replays once with a fresh token', async () => {
  const renewed = await call([answer(401), answer(200)], { refreshToken: async () => 'fresh' })
  expect(renewed.outcome).toMatchObject({ ok: true, attempts: 2, replayed: true })
  expect([renewed.tokens, renewed.waits]).toEqual([[undefined, 'fresh'], []])
  const refresh = vi.fn(async () => 'fresh')
  expect((await call([answer(401)], { refreshToken: refresh })).outcome.attempts).toBe(2)
  expect(refresh).toHaveBeenCalledOnce()
  // The replay counts as used before the refresh is tried, so `replayed` is true though no second
  // attempt follows.
  const { outcome } = await call([answer(401)], { refreshToken: () => Promise.reject(new Error('no')) })
  expect(outcome).toMatchObject({ cls: 'auth', attempts: 1, replayed: true })
  expect((await call([answer(401)])).outcome).toMatchObject({ cls: 'auth', attempts: 1, replayed: false })
})

test('stops when the caller aborts, also during a wait', async () => {
  const stop = new AbortController()
  // The promise never settles, so the call can end only through the abort.
  const sleep = () => {
    stop.abort()
    return new Promise(() => {})
  }
  const { outcome } = await call([answer(500)], { signal: stop.signal, sleep })
  expect(outcome).toEqual({ ok: false, cls: 'aborted', attempts: 1, replayed: false })
  // An aborted signal does not prevent the first attempt; it outranks the 500 when that is
  // classified.
  const aborted = await call([answer(500)], { signal: stop.signal })
  expect(aborted.outcome).toMatchObject({ cls: 'aborted', response: { status: 500 }, attempts: 1 })
})
