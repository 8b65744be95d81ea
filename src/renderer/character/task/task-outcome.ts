/*
 * Turns the result of a loop run into one of five task outcomes, with the extra fields that go
 * along with it. `taskOutcomeOf` picks by the loop's status, and for a `done` loop
 * `answersFailure` decides whether the task really counts as done. A missing result becomes
 * `error`.
 */
import type { LoopOutcome } from '../../../shared/loop/outcome.ts'
import { isActingTool } from '../../../shared/loop/steps.ts'

export type OutcomeClass = 'done' | 'needs_input' | 'gave_up' | 'aborted' | 'error'

export interface TaskOutcome {
  outcome: OutcomeClass
  extra: { done_basis: string; loop_status: string; give_up_class?: string; turns?: number }
  why?: string
  errorClass?: string
}

const PLANNER_FAILED = 'planner_failed_'
const PLANNER_ERROR_CLASS: ReadonlyMap<string, string> = new Map([
  ['signed-out', 'signed-out'],
  ['network', 'network'],
  ['timeout', 'timeout'],
  ['rate', 'budget'],
  ['invalid', 'planner'],
  ['declined', 'planner'],
  ['rejected', 'planner'],
  ['unavailable', 'planner'],
])

/** Whether the last act that was tried failed, and nothing else succeeded or the ask was left unfinished. */
function answersFailure({ done_basis, lacks, steps }: LoopOutcome): boolean {
  // Skipped steps are passed over: `verified, failed, skipped` yields the failed one, while
  // `failed, verified` yields the verified one and so is no failure.
  const last = steps.findLast(({ tool, state }) => isActingTool(tool) && state !== 'skipped')
  return last?.state === 'failed' && (done_basis === 'answer' || lacks !== undefined)
}

export function taskOutcomeOf(result: LoopOutcome | undefined): TaskOutcome {
  if (!result) return { outcome: 'error', extra: { done_basis: 'none', loop_status: 'none' } }
  const { status, why, turns } = result
  const extra = { done_basis: result.done_basis, loop_status: status }
  switch (status) {
    case 'done':
      return answersFailure(result)
        ? { outcome: 'gave_up', extra: { ...extra, give_up_class: 'step_failed' }, errorClass: 'step' }
        : { outcome: 'done', extra }
    case 'needs_user':
      // An acting step anywhere in the list, whatever its state, turns the question into
      // `gave_up`.
      return why === 'plan_ask' && !result.steps.some(({ tool }) => isActingTool(tool))
        ? { outcome: 'needs_input', extra: { ...extra, turns }, why }
        : { outcome: 'gave_up', extra: { ...extra, give_up_class: 'needs_user' }, why }
    case 'budget':
      return { outcome: 'gave_up', extra: { ...extra, give_up_class: 'budget' } }
    case 'stopped':
      return { outcome: 'aborted', extra }
    case 'failed': {
      // `planner_failed_rate` leaves `rate`, which maps to `budget`; another reason or an unknown
      // code gives no `errorClass`.
      const code = why?.startsWith(PLANNER_FAILED) ? why.slice(PLANNER_FAILED.length) : ''
      return { outcome: 'gave_up', extra, why, errorClass: PLANNER_ERROR_CLASS.get(code) }
    }
  }
}
