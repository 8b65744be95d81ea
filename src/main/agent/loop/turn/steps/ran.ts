import type { LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import type { StepResult, StepState } from '../../../../../shared/loop/steps.ts'

/** What running one step left behind. */
export interface Ran {
  result: StepResult
  /** The step as its tool received it. */
  resolved?: LoopStep
  /** The window, tab, session, path or app that the step acted on. */
  target?: string
  shots?: { before?: string; after?: string }
}

/** A step that was started while its plan was still streaming. */
export interface PreStarted {
  id: string
  ran: Promise<Ran>
}

/** The error of a step that quotes an output which does not exist. */
export const MISSING_REF = 'missing_ref'

/** The record of a step whose tool was not called. */
export function notRun({ id, tool }: LoopStep, state: StepState, error: string, out?: string): Ran {
  return { result: { id, tool, state, ms: 0, checks: [], ...(out && { out }), error } }
}

export const cancelled = (step: LoopStep): Ran => notRun(step, 'cancelled', 'cancelled')

export const didRun = ({ state }: Pick<StepResult, 'state'>): boolean =>
  state === 'verified' || state === 'unverified'

/** A step that started before the output it quotes never reached its tool, so the planner may repeat it. */
export const wasTried = ({ state, error }: StepResult): boolean =>
  state !== 'skipped' && state !== 'cancelled' && !error?.startsWith(MISSING_REF)
