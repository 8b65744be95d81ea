/*
 * Checks that a request scope ends at the right moment and for the right reason, and that optional
 * reads fall back to a given value. Fake timers also move Date.now, so deadlines pass without real
 * waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createRequestScope, optionalRequestContext, ROUTE_CONTEXT_TIMEOUT_MS } from './request-scope.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const never = () => new Promise<string>(() => {})
const exceeded = expect.objectContaining({ name: 'TimeoutError', message: 'Request deadline exceeded' })

test('ends at the earlier of its budget and the deadline of the request', async () => {
  const scope = createRequestScope({ budgetMs: 500, deadlineAt: Date.now() + 200 })
  // Attached before the time moves, so that the rejection has a handler when it comes.
  const waiting = expect(scope.wait(never())).rejects.toEqual(exceeded)
  expect(() => scope.check()).not.toThrow()
  await vi.advanceTimersByTimeAsync(200)
  await waiting
  expect(() => scope.check()).toThrow('Request deadline exceeded')
  // A deadline in the past aborts the scope while it is created, before its timer can run.
  const late = createRequestScope({ budgetMs: 500, deadlineAt: Date.now() - 1 })
  expect(late.signal.reason).toEqual(exceeded)
})

test('ends when its caller aborts, and leaves no listener or timer', async () => {
  const caller = new AbortController()
  const reason = new Error('a new ask')
  const [scope, disposed] = [1, 2].map(() => createRequestScope({ budgetMs: 500, signal: caller.signal }))
  disposed!.dispose()
  // Has already failed when the scope waits for it, yet the caller's reason is expected, not this
  // one.
  const work = Promise.reject(new Error('too late to matter'))
  caller.abort(reason)
  await expect(scope!.wait(work)).rejects.toBe(reason)
  // Passes the 500 ms budget; the timer's second abort leaves the first reason in place.
  await vi.advanceTimersByTimeAsync(1000)
  expect([scope!.signal.reason, disposed!.signal.aborted]).toEqual([reason, false])
  scope!.dispose()
  expect(vi.getTimerCount()).toBe(0)
})

test('falls back when a read fails or is late, unless the caller aborted', async () => {
  const caller = new AbortController()
  const { signal } = caller
  expect(await optionalRequestContext(async () => 'read', '', { signal })).toBe('read')
  expect(await optionalRequestContext(() => Promise.reject(new Error('no')), 'none', { signal })).toBe('none')
  const late = optionalRequestContext(never, 'none', { signal })
  await vi.advanceTimersByTimeAsync(ROUTE_CONTEXT_TIMEOUT_MS)
  expect(await late).toBe('none')
  const stopped = optionalRequestContext(never, 'none', { signal })
  // An abort reason can be a plain string, and it is rethrown unchanged.
  caller.abort('stopped')
  await expect(stopped).rejects.toBe('stopped')
})
