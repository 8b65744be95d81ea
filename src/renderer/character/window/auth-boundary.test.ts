import { expect, it, vi } from 'vitest'
import { conversationAuthBoundary } from './auth-boundary.ts'

it('resets once for each change of the user, also when the first read ends after it', async () => {
  const reset = vi.fn()
  const boundary = conversationAuthBoundary(async () => null, reset)
  boundary.changed('ada')
  await boundary.firstRead
  const resets = ['ada', 'bob', null, null].map((identity) => {
    boundary.changed(identity)
    return reset.mock.calls.length
  })
  expect(resets).toEqual([1, 2, 3, 3])
})
