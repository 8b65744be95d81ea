/*
 * Tests the page waits against a fake perception and a focus check that never refuses. The fake
 * settle hangs until its signal is aborted, so a wait in the first test ends by cancellation
 * alone, while the fake sequence wait times out at once with sequence 4. Pages are bare ids here,
 * since the table compares nothing else when it cancels.
 */
import { once } from 'node:events'
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../../../tests/soon.testing.ts'
import { createPerceptionWaits } from './waits.ts'

function setUp() {
  const settle = vi.fn(async ({ signal }: { signal: AbortSignal }) => {
    // The second wait is cancelled before settle is even called. Its signal then arrives already
    // aborted and fires no further event, so waiting for one would hang.
    if (!signal.aborted) await once(signal, 'abort')
    return { status: 'aborted', frames: 0, dirtyFrames: 0, elapsedMs: 1 }
  })
  const waitForSequence = async () => ({ status: 'timeout', seq: 4, elapsedMs: 600 })
  const waits = createPerceptionWaits({ settle, live: { waitForSequence } } as never, {
    focusRefusal: async () => null,
  })
  const page = (id: number) => ({ id, on: () => () => {} })
  return { waits, settle, page }
}

it('keeps one wait per id, within its limits, which only its own page can cancel', async () => {
  const { waits, settle, page } = setUp()
  const request = { requestId: 'a', quietMs: 900, maxMs: -5 }
  const first = waits.handlePerceptionSettle(page(1), request)
  await soon(() => settle.mock.lastCall?.[0]).toMatchObject({ quietMs: 500, maxMs: 0 })
  waits.cancelSettle(page(2), 'a')
  expect(await waits.handlePerceptionSettle(page(1), request)).toMatchObject({ reason: 'bad-request' })
  expect(settle.mock.lastCall?.[0].signal.aborted).toBe(false)

  waits.cancelSettle(page(1), 'a')
  expect(await first).toMatchObject({ ok: false, status: 'aborted' })
  // The id is free again because the first wait has been answered and has left the table.
  const second = waits.handlePerceptionSettle(page(1), request)
  waits.cancelSettle(page(1), 'a')
  expect(await second).toMatchObject({ status: 'aborted' })
})

it.each([
  [1.5, { ok: false, reason: 'bad-request', seq: -1 }],
  [-1, { ok: false, reason: 'bad-request', seq: -1 }],
  [3, { ok: true, status: 'timeout', seq: 4 }],
])('answers a wait for the sequence %d', async (minSeq, reply) => {
  const { waits, page } = setUp()
  expect(await waits.handlePerceptionAfter(page(1), { minSeq })).toMatchObject(reply)
})
