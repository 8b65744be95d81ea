/*
 * Judges a check by the receipt of the step that its target names, without looking at the screen.
 * A missing receipt is unknown, while a receipt that is not ok fails the check before its kind
 * matters.
 */
import type { CheckSpec } from '../../../../shared/loop/plan/wire-plan.ts'
import type { ToolReceipt } from '../tool-contract.ts'
import { type CheckContext, type CheckReading, dataText, UNREAD } from './reading.ts'

/**
 * A verified handoff proves a start even when no task state was reported. Otherwise the state must
 * equal the wanted one exactly, so "serving" does not satisfy "started".
 */
function taskState(receipt: ToolReceipt, wanted: string): CheckReading {
  if (wanted === 'started' && receipt.data?.handoff_verified === true) return { pass: true, observed: wanted }
  const state = dataText(receipt, 'task_state') || (receipt.data?.serving === true ? 'serving' : '')
  return state ? { pass: state === wanted, observed: state } : UNREAD
}

/** Decides a check from the receipt of the step that it names. */
export function receiptCheck({ kind, target, value }: CheckSpec, context: CheckContext): CheckReading {
  const receipt = context.receipts.get(target)
  if (!receipt) return UNREAD
  if (!receipt.ok) return { pass: false, observed: receipt.error ?? 'failed' }
  switch (kind) {
    case 'task_state':
      return taskState(receipt, value.trim() || 'started')
    case 'service_readback': {
      const readback = dataText(receipt, 'readback')
      return readback ? { pass: readback === 'confirmed', observed: readback } : UNREAD
    }
    // The receipt is already known to be ok here, so success holds unless the step says that its
    // result was not read.
    case 'command_ok':
      return receipt.data?.unread === true ? UNREAD : { pass: true }
    case 'artifact_is':
      return { pass: !!receipt.artifact && context.artifacts.has(receipt.artifact) }
    default:
      return UNREAD
  }
}
