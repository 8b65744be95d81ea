/*
 * Checks classifyEdgeFailure with one failure per row, first by caller abort and status, then by
 * what was thrown.
 */
import { expect, test } from 'vitest'
import { classifyEdgeFailure, type EdgeFailure, type EdgeFailureClass } from './edge-failure.ts'

/**
 * Sets the name on a plain Error, since the classifier reads `name` and not the error's type.
 */
const thrown = (name: string, message: string) => ({ error: Object.assign(new Error(message), { name }) })

// The order of checks decides overlaps: a 500 whose `error` is 'Rate_Limited' is a rate limit, but
// with `status: 'failed'` beside it that word is read instead, which leaves 'server'.
test.each<[EdgeFailure, EdgeFailureClass]>([
  [{ status: 500, callerAborted: true }, 'aborted'],
  [{ status: 403 }, 'auth'],
  [{ status: 429 }, 'rate-limit'],
  [{ status: 529 }, 'rate-limit'],
  [{ status: 500, body: { error: 'Rate_Limited' } }, 'rate-limit'],
  [{ status: 500, body: { status: 'failed', error: 'rate_limited' } }, 'server'],
  [{ status: 408 }, 'timeout'],
  [{ status: 504 }, 'timeout'],
  [{ status: 511 }, 'server'],
  [{ status: 402 }, 'client'],
  [{ status: 204 }, 'bad-response'],
  [{ status: 302 }, 'offline'],
  [thrown('TimeoutError', 'stopped'), 'timeout'],
  [thrown('Error', 'connect ETIMEDOUT 10.0.0.1'), 'timeout'],
  [{ error: 'Timed out' }, 'timeout'],
  [thrown('AbortError', 'Stopped'), 'aborted'],
  [thrown('SyntaxError', 'bad'), 'bad-response'],
  [thrown('Error', 'not valid JSON'), 'bad-response'],
  [thrown('TypeError', 'Failed to fetch'), 'offline'],
])('classifies the failure %o as %s', (failure, expected) => {
  expect(classifyEdgeFailure(failure)).toBe(expected)
})
