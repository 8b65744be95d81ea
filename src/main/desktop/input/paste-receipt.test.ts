/*
 * Checks the sentence made from a paste receipt, and the decision whether the text may be typed
 * after a failed paste. The cases vary one receipt, that of a paste whose keys were not pressed.
 */
import { expect, test } from 'vitest'
import { FRONT_CHANGED } from '../focus/front-change.ts'
import { describeInsertion, type PasteReceipt, pasteNeverDispatched } from './paste-receipt.ts'

const receipt: PasteReceipt = {
  inputDispatched: 'no',
  clipboardConsumed: 'unknown',
  fieldVerified: 'unreadable',
  clipboardRestore: 'not-written',
}

test('mentions lost formats only for a restored clipboard', () => {
  expect(describeInsertion({ ...receipt, lossy: true })).toBe(
    'paste not delivered; the field could not be read; clipboard untouched. Nothing was sent or submitted by the paste itself.',
  )
  expect(describeInsertion({ ...receipt, lossy: true, clipboardRestore: 'restored' })).toContain(
    '; clipboard restored (some formats could not be kept). ',
  )
})

// Typing after a paste that may have arrived could enter the text twice, so "unknown" forbids it.
// A stop or a change of the front application forbids it as well, even where the receipt says
// "no".
test.each([
  [true, { ok: false, error: 'no room', insertion: receipt }],
  [true, { ok: false, error: 'input-unavailable' }],
  [false, { ok: false, error: 'key-failed', insertion: { ...receipt, inputDispatched: 'unknown' as const } }],
  [false, { ok: false, error: 'aborted' }],
  [false, { ok: false, error: FRONT_CHANGED, insertion: receipt }],
  [false, { ok: true, insertion: { ...receipt, inputDispatched: 'yes' as const } }],
])('allows typing the text instead: %s after %j', (may, reply) => {
  expect(pasteNeverDispatched(reply)).toBe(may)
})
