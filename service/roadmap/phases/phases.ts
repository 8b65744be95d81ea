/*
 * Builds one context and merges the step lists that three builders write from it into a single
 * record by phase.
 */
import type { PhaseId } from '../../../src/shared/roadmap/phase-graph.ts'
import type { Stack } from '../stack.ts'
import type { Subject } from '../subject.ts'
import { buildingSteps } from './building.ts'
import { phaseContext, type StepRule } from './context.ts'
import { foundationSteps } from './foundation.ts'
import { openingSteps } from './opening.ts'

/** Lists the steps of every phase that fit this kind of project. */
export function stepsOf(subject: Subject, stack: Stack, site: string | null): Record<PhaseId, StepRule[]> {
  const context = phaseContext(subject, stack, site)
  // The return type makes the compiler reject a phase id without a list. For a repeated key the
  // later spread would win.
  return { ...foundationSteps(context), ...buildingSteps(context), ...openingSteps(context) }
}
