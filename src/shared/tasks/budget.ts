/** In US dollars. The task stops and asks before it costs more. */
export const DEFAULT_WORKER_BUDGET = { maxCostUsd: 5 }
export const WORKER_BUDGET_MOST_USD = 50

export function validateBudget(input: unknown): { maxCostUsd: number } {
  const { maxCostUsd } = { ...DEFAULT_WORKER_BUDGET, ...(input as object | undefined) }
  if (typeof maxCostUsd !== 'number' || !(maxCostUsd > 0 && maxCostUsd <= WORKER_BUDGET_MOST_USD))
    throw new Error(`Invalid maxCostUsd budget (maximum ${WORKER_BUDGET_MOST_USD}).`)
  return { maxCostUsd }
}
