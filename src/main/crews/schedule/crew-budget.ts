import type { CrewRun } from '../../../shared/crews/crew.ts'
import { WORKER_BUDGET_MOST_USD } from '../../../shared/tasks/budget.ts'

/** The safety net of a new crew, and how much the user can add to it once. */
export const CREW_RUNAWAY_COST_USD = 20
/** The part of the net at which the user is asked, and from which no worker can go on that has used up its share. */
const CREW_BUDGET_ASK_SHARE = 0.8
const LEAST_BUDGET_USD = 0.01
const RAISED_BEFORE =
  'The crew already went past its spending safety net once. Stop it, or start a new crew to keep going.'

export const crewCost = ({ workers, leadCostUsd = 0 }: CrewRun): number =>
  workers.reduce((sum, { costUsd }) => sum + costUsd, leadCostUsd)

/**
 * Counts what the crew has cost, and decides whether the user is asked and whether the workers must pause. A worker stops
 * by itself before a turn that would pass its limit, which is what was left of the net.
 */
export function crewBudgetStep(run: CrewRun, hasSpentWorker = false): { ask: boolean; pause: boolean } {
  run.costUsd = crewCost(run)
  const isNear = run.costUsd >= run.budgetUsd * CREW_BUDGET_ASK_SHARE
  const pause = run.costUsd >= run.budgetUsd || (isNear && hasSpentWorker)
  const ask = !run.budgetAsk && isNear
  if (ask) run.budgetAsk = { at: new Date().toISOString() }
  return { ask, pause }
}

/** Raises the net once. Returns why not. */
export function raiseCrewBudget(run: CrewRun): string | undefined {
  if (run.budgetAsk?.answered) return RAISED_BEFORE
  run.budgetUsd += CREW_RUNAWAY_COST_USD
  run.budgetAsk = { at: run.budgetAsk?.at ?? new Date().toISOString(), answered: 'continue' }
  return undefined
}

/** What a worker may cost in all: what it has spent, and what is left of the crew's net. */
export function workerBudget(run: CrewRun, spentUsd = 0): { maxCostUsd: number } {
  const left = Math.max(LEAST_BUDGET_USD, run.budgetUsd - crewCost(run))
  return { maxCostUsd: Math.min(WORKER_BUDGET_MOST_USD, spentUsd + left) }
}
