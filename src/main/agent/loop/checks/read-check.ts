/*
 * Reads one check and reports true, false or null for unknown, with a short note of what was seen.
 * The kind of the check selects a reader: screen and state kinds ask the probe, receipt kinds look
 * at what a step returned. Errors and unsupported kinds end as unknown, so a failed reading does
 * not count as a failed step.
 */
import { hasReference } from '../../../../shared/loop/plan/references.ts'
import { isOneOf, RECEIPT_CHECK_KINDS } from '../../../../shared/loop/plan/vocabulary.ts'
import type { CheckSpec } from '../../../../shared/loop/plan/wire-plan.ts'
import type { StepCheck } from '../../../../shared/loop/steps.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import type { ToolReceipt } from '../tool-contract.ts'
import { type CheckContext, type CheckReading, UNREAD } from './reading.ts'
import { receiptCheck } from './receipt-checks.ts'
import { frontIs, textVisible, urlIs, windowExists } from './screen-checks.ts'
import { fileIs, memoryHas, sessionGot } from './state-checks.ts'

const OBSERVED_MAX = 120

async function readKind(
  check: CheckSpec,
  context: CheckContext,
  receipt: ToolReceipt | undefined,
  owner: StepCheck['owner'],
): Promise<CheckReading> {
  const { probe } = context
  // A reference that is still unresolved would be compared as literal text and give a false
  // failure. It must be caught before a reader sees it.
  if (hasReference([check.target, check.value])) return UNREAD
  switch (check.kind) {
    case 'front_is':
      return frontIs(check, probe)
    case 'url_is':
      return urlIs(check, probe, receipt, owner)
    case 'window_exists':
      return windowExists(check, probe)
    case 'text_visible':
      return textVisible(check, probe)
    case 'file_is':
      return fileIs(check, probe, context.startedAt)
    case 'session_got':
      return sessionGot(check, context)
    case 'memory_has':
      return memoryHas(check, probe)
    default:
      return isOneOf(RECEIPT_CHECK_KINDS, check.kind) ? receiptCheck(check, context) : UNREAD
  }
}

/** Reads one check once. Never rejects. A `wait_for` condition is read without a receipt. */
export async function readCheck(
  check: CheckSpec,
  context: CheckContext,
  receipt?: ToolReceipt,
  owner: StepCheck['owner'] = 'plan',
): Promise<CheckReading> {
  // This catch is what keeps the promise from rejecting: a probe that throws gives null.
  const { pass, observed } = await readKind(check, context, receipt, owner).catch(() => UNREAD)
  // A site may redirect to another host, so only the plan's own address check can fail a step.
  const excused = pass === false && owner === 'tool' && check.kind === 'url_is'
  // An excused check keeps its observed address, so the mismatch stays visible although it decides
  // nothing.
  return { pass: excused ? null : pass, ...(observed && { observed: cutCharsSafe(observed, OBSERVED_MAX) }) }
}
