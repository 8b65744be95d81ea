/*
 * Verifies one finished step and returns a row per check, with the tool's own checks ahead of the
 * plan's. Rows start unread with `pass: null`, get one full reading, and then the ones that still
 * lag are read again after each sleep. Polling stops when no row lags, the time is spent, the pass
 * count runs out or the signal aborts. An abort returns the rows as they stand.
 */
import { LOOP_LIMITS } from '../../../../shared/loop/limits.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { isOneOf, RECEIPT_CHECK_KINDS } from '../../../../shared/loop/plan/vocabulary.ts'
import type { CheckSpec } from '../../../../shared/loop/plan/wire-plan.ts'
import type { StepCheck } from '../../../../shared/loop/steps.ts'
import { awakeTime } from '../../../../shared/util/awake-time.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import type { ToolReceipt } from '../tool-contract.ts'
import { isFirefox, openedFirefox } from './firefox-title.ts'
import { hostedCheck, ownChecks, writtenFileCheck } from './own-checks.ts'
import { readCheck } from './read-check.ts'
import type { CheckContext } from './reading.ts'

export const COLD_OPEN_VERIFY_MS = 8000
/** Firefox's address can never be read, so waiting longer gains nothing. */
export const FIREFOX_VERIFY_CAP_MS = 1500

export interface VerifyContext extends CheckContext {
  now(): number
  sleep(ms: number): Promise<unknown>
  signal?: AbortSignal
  /** 0 reads each check once. */
  verifyMs?: number
  pollMs?: number
}

/**
 * The cold-open minimum is applied before the Firefox cap, so the cap wins: a cold Firefox open
 * given 4000 ms is raised to 8000 and then cut to 1500. Zero stays zero, even for a cold open.
 */
function verifyTimeMs(step: LoopStep, receipt: ToolReceipt, givenMs: number): number {
  if (step.tool !== 'open' || givenMs === 0) return givenMs
  const ms = receipt.data?.cold === true ? Math.max(givenMs, COLD_OPEN_VERIFY_MS) : givenMs
  return openedFirefox(receipt) || isFirefox(step.target) ? Math.min(ms, FIREFOX_VERIFY_CAP_MS) : ms
}

const unreadRow = ({ kind, target, value }: CheckSpec, owner: StepCheck['owner']): StepCheck => ({
  kind,
  target,
  value,
  owner,
  pass: null,
})

/** Reads the tool's checks and then the plan's, polling those that have not passed until the time is up. */
export async function verifyStep(
  step: LoopStep,
  receipt: ToolReceipt,
  context: VerifyContext,
): Promise<StepCheck[]> {
  const { now, sleep, signal } = context
  let rows = [
    ...ownChecks(step, receipt).map((check) => unreadRow(check, 'tool')),
    ...step.done_when.map((check) => unreadRow(check, 'plan')),
  ]
  if (signal?.aborted) return rows

  const withReceipt = { ...context, receipts: new Map(context.receipts).set(step.id, receipt) }
  async function read(row: StepCheck): Promise<StepCheck> {
    // Only the plan's checks are adapted to what the step wrote or opened; the row itself keeps
    // the planned kind, target and value unless the reading replaces them.
    const check = row.owner === 'plan' ? writtenFileCheck(step, hostedCheck(row, receipt), receipt) : row
    return { ...unreadRow(row, row.owner), ...(await readCheck(check, withReceipt, receipt, row.owner)) }
  }
  // Both false and null count as lagging. Kinds answered from the receipt are left out, since
  // another pass would read the same receipt.
  const lags = (row: StepCheck) => row.pass !== true && !isOneOf(RECEIPT_CHECK_KINDS, row.kind)

  const verifyMs = verifyTimeMs(step, receipt, context.verifyMs ?? LOOP_LIMITS.verifyMs)
  const pollMs = Math.max(1, context.pollMs ?? LOOP_LIMITS.pollMs)
  const spentMs = awakeTime(now)
  rows = await Promise.all(rows.map(read))
  // The pass count bounds the loop even if the clock hardly moves: 1000 ms polled every 300 ms
  // allows at most 5 passes.
  for (let passesLeft = Math.ceil(verifyMs / pollMs) + 1; passesLeft > 0; passesLeft--) {
    if (!rows.some(lags) || signal?.aborted || spentMs() >= verifyMs) break
    // The rejection on abort is swallowed so that the next line can leave the loop with the last
    // rows.
    await (signal ? untilAborted(sleep(pollMs), signal).catch(() => {}) : sleep(pollMs))
    if (signal?.aborted) break
    rows = await Promise.all(rows.map((row) => (lags(row) ? read(row) : row)))
  }
  return rows
}
