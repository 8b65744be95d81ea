/*
 * Checks when an earlier yes still covers an act found later. Each row patches a consent and an
 * act that otherwise match, and the pair is compared at a fixed time.
 */
import { expect, test } from 'vitest'
import { consentCovers, type DangerConsent, type HeldAct } from './danger-consent.ts'

const held: HeldAct = { danger: 'destructive', label: 'OK', pid: 7, windowId: 3 }
const yes: DangerConsent = { ...held, until: 1000, allowMoney: false }

// The first row passes because quotes, spaces and a closing ellipsis are stripped and case is
// ignored: both labels become "ok".
test.each<[string, Partial<DangerConsent>, Partial<HeldAct>, boolean]>([
  ['the act itself', {}, { label: ' “ok”… ' }, true],
  ['another button', {}, { label: 'Delete' }, false],
  ['the same label in another application', {}, { pid: 8 }, false],
  ['the same label in another window', {}, { windowId: 4 }, false],
  ['the same label with another danger', {}, { danger: 'publish' }, false],
  [
    'another message',
    { danger: 'publish', draft: 'To Mara|Hi' },
    { danger: 'publish', draft: 'To Tomas|Hi' },
    false,
  ],
  ['a payment that wasn’t named', { danger: 'money' }, { danger: 'money' }, false],
  ['a payment that was', { danger: 'money', allowMoney: true }, { danger: 'money' }, true],
  ['a terminal', { danger: 'terminal' }, { danger: 'terminal' }, false],
  ['a button without a label', { label: '…' }, { label: '' }, false],
  ['a late press', { until: 499 }, {}, false],
])('a yes covers one act: %s', (_, consent, act, expected) => {
  // With now at 500, until 1000 still holds, while 499 has expired.
  expect(consentCovers({ ...yes, ...consent }, { ...held, ...act }, 500)).toBe(expected)
})
