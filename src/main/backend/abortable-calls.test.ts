/*
 * Checks that the first abort forgets the id at once, so a second finds nothing to abort although
 * the call has not settled yet.
 */
import { expect, it } from 'vitest'
import { createAbortableCalls } from './abortable-calls.ts'

it('answers false to a second abort while the aborted call is still settling', async () => {
  const calls = createAbortableCalls()
  const reply = Promise.withResolvers<void>()
  const running = calls.run('a', (signal) => reply.promise.then(() => signal.aborted))
  expect([calls.abort('a'), calls.abort('a')]).toEqual([true, false])
  reply.resolve()
  expect(await running).toBe(true)
})
