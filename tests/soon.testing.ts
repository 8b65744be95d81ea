import { expect, vi } from 'vitest'

/** Far longer than anything takes, so that a busy machine fails no test. */
const PATIENCE = { timeout: 120_000, interval: 25 }

/**
 * Polls a value until the matcher that follows passes: `await soon(() => log()).toContain('ready')`.
 * `productWaitMs` is a long delay of the product's own that comes on top.
 */
export const soon = <T>(read: () => T | Promise<T>, productWaitMs = 0) =>
  expect.poll(read, { ...PATIENCE, timeout: PATIENCE.timeout + productWaitMs })

/** The form of `soon` for a block of assertions: retries it until it no longer throws, and returns its result. */
soon.passes = <T>(check: () => T | Promise<T>): Promise<T> => vi.waitFor(check, PATIENCE)
