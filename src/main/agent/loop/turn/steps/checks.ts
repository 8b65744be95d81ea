import { LOOP_LIMITS } from '../../../../../shared/loop/limits.ts'
import type { LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import type { CheckSpec } from '../../../../../shared/loop/plan/wire-plan.ts'
import type { StepCheck, StepResult, StepState } from '../../../../../shared/loop/steps.ts'
import { readCheck } from '../../checks/read-check.ts'
import { verifyStep } from '../../checks/verify-step.ts'
import type { ToolReceipt } from '../../tool-contract.ts'
import type { Ask } from '../ask.ts'
import type { CheckedStep } from '../state.ts'
import { ABORTED, unlessAborted } from '../stops.ts'

/** How long the last reads may delay the end of an ask. */
export const FINAL_READ_MS = 1500

function checkContext({ deps, state, artifacts }: Ask, step: LoopStep, startedAt: number) {
  const { probe, now, sleep } = deps
  return {
    probe,
    now,
    sleep,
    receipts: state.receipts,
    artifacts: artifacts.texts,
    startedAt,
    sent: step.text,
  }
}

function stateOfChecks(checks: readonly StepCheck[], { data }: ToolReceipt): StepState {
  if (checks.some(({ pass }) => pass === false)) return 'failed'
  if (checks.some(({ pass }) => pass === null)) return 'unverified'
  // Without any check, the tool's own word counts.
  return checks.length === 0 && (data?.unread || data?.unresolved) ? 'unverified' : 'verified'
}

/** Polls the checks of a step whose tool reported success. */
export async function checkStep(ask: Ask, { step, receipt, startedAt }: CheckedStep) {
  const { soft, hard } = ask.stops
  const context = { ...checkContext(ask, step, startedAt), signal: soft }
  const reading = verifyStep(step, receipt, context)
  const read = await (hard.aborted ? reading : unlessAborted(reading, hard))
  if (read === ABORTED) return { checks: [], state: 'unverified' as const }
  const state = stateOfChecks(read, receipt)
  // A check whose polling was cut short might still have passed.
  return { checks: read, state: state === 'failed' && soft.aborted ? 'unverified' : state }
}

/** Reads the checks of unverified steps once more, and upgrades the results whose checks now pass. */
export async function rereadSteps(ask: Ask, results: readonly StepResult[]): Promise<void> {
  const reads = results.map(async (result) => {
    const unread = ask.state.unread.get(result.id)
    if (!unread) return
    const { step, receipt, startedAt } = unread
    const checks = await verifyStep(step, receipt, { ...checkContext(ask, step, startedAt), verifyMs: 0 })
    if (ask.state.ended || stateOfChecks(checks, receipt) !== 'verified') return
    Object.assign(result, { state: 'verified', checks })
  })
  if (reads.length === 0) return
  await unlessAborted(
    Promise.race([Promise.allSettled(reads), ask.deps.sleep(FINAL_READ_MS)]),
    ask.stops.hard,
  )
}

/** Waits for a step's `wait_for` conditions. Returns those that are still false when the time is up. */
export async function awaitConditions(ask: Ask, step: LoopStep): Promise<StepCheck[] | typeof ABORTED> {
  const { deps, stops } = ask
  const began = deps.clock()
  const context = checkContext(ask, step, ask.state.t0)
  const read = async (check: CheckSpec): Promise<StepCheck> => ({
    ...check,
    owner: 'plan',
    ...(await readCheck(check, context)),
  })
  for (;;) {
    const rows = await unlessAborted(Promise.all(step.wait_for.map(read)), stops.soft)
    if (rows === ABORTED) return ABORTED
    const unmet = rows.filter(({ pass }) => pass === false)
    // A condition that cannot be read is unknown, not false, so it only delays the step.
    const limitMs = unmet.length > 0 ? LOOP_LIMITS.waitForMs : LOOP_LIMITS.verifyMs
    if (rows.every(({ pass }) => pass) || deps.clock() - began >= limitMs) return unmet
    if ((await unlessAborted(deps.sleep(LOOP_LIMITS.pollMs), stops.soft)) === ABORTED) return ABORTED
  }
}
