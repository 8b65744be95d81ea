/*
 * Checks the summary line of a receipt and the choice of the step for which a standing approval is
 * proposed. The cases start from one verified send and change only the fields that matter to them.
 */
import { expect, test } from 'vitest'
import type { ReceiptStep } from '../../../../shared/loop/controls.ts'
import { standingGrantForReceipt } from './standing-proposal.ts'
import { receiptSummaryLabel } from './summary.ts'

/**
 * These defaults make a step that can be proposed, so a null result in the last test comes from
 * the one field its row changes.
 */
const step = (fields: Partial<ReceiptStep> = {}): ReceiptStep => ({
  id: 's1',
  tool: 'service',
  effect: 'send',
  state: 'verified',
  checksPassed: 1,
  checksFailed: 0,
  checksUnread: 0,
  destinationId: 'Robin',
  ...fields,
})
const unverified = step({ state: 'unverified' })
/**
 * With `effectsCount` at 0, the automatic label has to count the steps, hence "3 actions" in the
 * last row below. That row also names no app, though it lists Mail.
 */
const receipt = { status: 'done', steps: [] as ReceiptStep[], apps: [] as string[], effectsCount: 0 } as const

test.each([
  [{ steps: [step(), step()], apps: ['Mail', 'Safari', 'Notes'] }, '✓ 2 steps verified · Mail, Safari +1'],
  [{ steps: [step(), unverified], status: 'failed' }, '1 step verified (failed)'],
  [{ steps: [unverified], status: 'stopped', apps: ['Mail'] }, '1 step (stopped) · Mail'],
  [{}, '✓ Done'],
  [{ status: 'stopped' }, 'stopped'],
  [{ steps: [step(), step(), step()], trustRung: 4, apps: ['Mail'] }, 'Auto (Runs quietly) · 3 actions'],
] as const)('sums up %o', (fields, label) => {
  expect(receiptSummaryLabel({ ...receipt, ...fields } as Parameters<typeof receiptSummaryLabel>[0])).toBe(
    label,
  )
})

test('proposes an approval for the send rather than for the change before it', () => {
  // The change stands first on purpose: taking simply the first fitting step would propose Notes
  // instead of Robin.
  const steps = [step({ effect: 'change', tool: 'files', destinationId: 'Notes' }), step()]
  expect(standingGrantForReceipt({ steps, standingEligible: true }, 3)).toEqual({
    classId: 'loop:service:Robin',
    effect: 'send',
    destination: 'Robin',
    channel: 'service',
    maxRung: 3,
  })
  expect(standingGrantForReceipt({ steps, standingEligible: false }, 3)).toBeNull()
})

// "W12" is refused as a handle although written with a capital, since the id is lowercased before
// the test. The row with an undefined destination covers a step that names no target at all.
test.each<Partial<ReceiptStep>>([
  { state: 'declined' },
  { effect: 'money' },
  { effect: 'delete' },
  { gateRules: ['P1', 'P3'] },
  { gateWhy: 'destination_from_read' },
  { destinationId: 'W12' },
  { destinationId: undefined },
])('proposes no approval for a step with %o', (fields) => {
  expect(standingGrantForReceipt({ steps: [step(fields)], standingEligible: true }, 3)).toBeNull()
})
