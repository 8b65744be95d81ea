import { expect, test, vi } from 'vitest'
import { settledWithin } from './settled-within.ts'

test('gives the fallback for what fails or takes too long', async () => {
  expect(await settledWithin(Promise.resolve(1), 10_000, 2)).toBe(1)
  expect(await settledWithin(Promise.reject(new Error('no')), 10_000, 2)).toBe(2)
  expect(await settledWithin(new Promise(() => {}), 1, 2)).toBe(2)
})

test('does not keep the process alive while it waits', async () => {
  const timers = vi.spyOn(globalThis, 'setTimeout')
  const settled = settledWithin(Promise.resolve(1), 10_000, 2)
  expect(timers.mock.results[0]?.value.hasRef()).toBe(false)
  await settled
  timers.mockRestore()
})
