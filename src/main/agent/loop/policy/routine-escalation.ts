import type { LoopPlan } from '../../../../shared/loop/plan/loop-plan.ts'
import { answersShort, asksUser } from './plan-shape.ts'

const FULL_PLANNER_TOOLS = ['computer', 'delegate', 'memory_write', 'guide']

/** Why a plan of the routine model must be made again by the full planner; null when it may run. */
export function routineEscalation(plan: LoopPlan): string | null {
  if (asksUser(plan)) return 'ask'
  if (plan.interpretation?.mode === 'clarify') return 'clarify'
  if (plan.interpretation?.referents.some(({ confidence }) => confidence === 'guess')) return 'guess'
  if (answersShort(plan)) return 'partial'
  for (const { tool, effect } of plan.steps) {
    if (FULL_PLANNER_TOOLS.includes(tool)) return `tool:${tool}`
    if (effect !== 'read' && !(tool === 'open' && effect === 'change')) return `effect:${tool}`
  }
  return null
}
