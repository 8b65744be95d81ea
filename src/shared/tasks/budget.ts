/** In US dollars. The task stops and asks before it costs more. */
export const DEFAULT_WORKER_BUDGET = { maxCostUsd: 5 }
const MOST_USD = 50

export function validateBudget(input: unknown): { maxCostUsd: number } {
  const { maxCostUsd } = { ...DEFAULT_WORKER_BUDGET, ...(input as object | undefined) }
  if (typeof maxCostUsd !== 'number' || !(maxCostUsd > 0 && maxCostUsd <= MOST_USD))
    throw new Error(`Invalid maxCostUsd budget (maximum ${MOST_USD}).`)
  return { maxCostUsd }
}
