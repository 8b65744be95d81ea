import { expect, it, vi } from 'vitest'
import { conversationAuthBoundary } from './auth-boundary.ts'

it('lets only the later of two overlapping changes reset, and ignores a failed read', async () => {
  const slow = Promise.withResolvers<string>()
  const read = vi
    .fn()
    .mockResolvedValueOnce('ada')
    .mockReturnValueOnce(slow.promise)
    .mockResolvedValueOnce('cy')
    .mockRejectedValueOnce(new Error('gone'))
  const reset = vi.fn()
  const boundary = conversationAuthBoundary(read, reset)

  const overtaken = boundary.changed(true)
  expect(await boundary.changed(true)).toBe(true)
  slow.resolve('bob')
  expect([await overtaken, await boundary.changed(true)]).toEqual([false, false])
  expect([boundary.identity(), reset.mock.calls.length]).toEqual(['cy', 1])
})
