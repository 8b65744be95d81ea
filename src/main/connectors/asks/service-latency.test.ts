/*
 * Follows one service through rejected samples, the 1.5 headroom and both limits of the budget.
 */
import { expect, it } from 'vitest'
import { ConnectorLatency, DEFAULT_BUDGET_MS, MAX_BUDGET_MS, MIN_BUDGET_MS } from './service-latency.ts'

it('learns the budget of each service from its latest answers', () => {
  const latency = new ConnectorLatency()
  const answer = (ms: number, times: number) => {
    for (let at = 0; at < times; at++) latency.record('tracker', ms)
  }
  answer(Number.NaN, 9)
  answer(-1, 9)
  expect(latency.budgetMs('tracker')).toBe(DEFAULT_BUDGET_MS)
  answer(6001, 9)
  // 6001 × 1.5 = 9001.5, rounded up.
  expect(latency.budgetMs('tracker')).toBe(9002)
  latency.timedOut('tracker')
  // The tenth sample, 25000, is now the 95th percentile, and 37500 is cut to the maximum.
  expect(latency.budgetMs('tracker')).toBe(MAX_BUDGET_MS)
  answer(10, 30)
  // Thirty new samples push out the whole window.
  expect(latency.budgetMs('tracker')).toBe(MIN_BUDGET_MS)
  expect(latency.budgetMs('mail')).toBe(DEFAULT_BUDGET_MS)
})
