import type { StepResult, StepState } from '../steps.ts'
import type { PlanInterpretation } from './interpretation.ts'
import type { LoopPlan, LoopStep } from './loop-plan.ts'
import type { LoopToolName } from './vocabulary.ts'

export const loopStep = (tool: LoopToolName, given: Partial<LoopStep> = {}): LoopStep => ({
  id: tool,
  tool,
  input: {},
  uses: [],
  after: [],
  wait_for: [],
  done_when: [],
  effect: 'read',
  ...given,
})

export const loopPlan = (steps: LoopStep[], given: Partial<LoopPlan> = {}): LoopPlan => ({
  steps,
  ack: '',
  reading: '',
  next: 'done',
  ...given,
})

export const interpretationOf = (given: Partial<PlanInterpretation> = {}): PlanInterpretation => ({
  mode: 'do',
  speak: 'result',
  referents: [],
  content: [],
  constraints: {},
  ...given,
})

export const stepResult = (
  { id, tool }: Pick<StepResult, 'id' | 'tool'>,
  state: StepState = 'verified',
  given: Partial<StepResult> = {},
): StepResult => ({ id, tool, state, ms: 1, checks: [], ...given })
