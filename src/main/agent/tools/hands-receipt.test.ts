/*
 * Checks how the result of a run is shortened to a length limit, and which receipt each status
 * that is not "done" gives.
 */
import { expect, it } from 'vitest'
import type { HandsResult } from './hands-contract.ts'
import { handsResultToReceipt, STOPPED_SUMMARY, serializeHandsOut } from './hands-receipt.ts'

it('shortens a long run by its oldest acts, then its frame, then its summary', () => {
  const receipts = Array.from({ length: 60 }, (_, step) => ({
    step,
    action: 'type',
    verified: true,
    note: 'n'.repeat(200),
  }))
  const result: HandsResult = { status: 'done', summary: 's'.repeat(401), receipts, lastFrameRef: 'fr_1' }
  // Parsing the text again proves that shortening leaves valid JSON, which cutting the finished
  // string would not.
  const within = (limit: number) => {
    const text = serializeHandsOut(result, limit)
    expect(text.length).toBeLessThanOrEqual(limit)
    return JSON.parse(text)
  }
  // The summary of 401 characters is over its own limit of 400, so 397 of them and three dots
  // remain.
  expect(within(2000)).toMatchObject({ summary: `${'s'.repeat(397)}...`, lastFrameRef: 'fr_1' })
  expect(within(2000).receipts.at(-1).step).toBe(59)
  // Without acts and frame, the JSON around a summary takes 28 characters. 428 is over 400, so one
  // cut of 64 follows, which takes the dots too and leaves 336.
  expect(within(400)).toEqual({ summary: 's'.repeat(336), receipts: [] })
})

it.each([
  [
    { status: 'needs_user', summary: 'Which?' },
    { error: 'needs_user', out: 'Which?', data: { question: 'Which?' } },
  ],
  [
    { status: 'needs_user', heldQuestion: { question: 'Pay?', kind: 'post', danger: 'money' } },
    { out: 'Pay?', data: { question_kind: 'post', danger: 'money' } },
  ],
  [{ status: 'stopped' }, { error: 'stopped', out: STOPPED_SUMMARY }],
  [{ status: 'failed' }, { error: 'hands_failed' }],
] as const)('turns %j into a failed receipt', (given, receipt) => {
  expect(handsResultToReceipt({ summary: '', receipts: [], ...given })).toMatchObject({
    ok: false,
    ...receipt,
  })
})
