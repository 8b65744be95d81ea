import { reportError } from '../../../../logging/error-reports.ts'
import type { PlannerResult } from '../../planner/records.ts'
import type { Ask, Shortcut, SideCall } from '../ask.ts'
import { planOnce } from './plan-once.ts'
import type { createStreamedStart } from './streamed-start.ts'

/**
 * Calls the planner and the side calls at once, and aborts all but the winner. A side call cannot win once the
 * planner's stream has started a step or an answer.
 */
export async function racePlanner(
  ask: Ask,
  turn: number,
  streamed: ReturnType<typeof createStreamedStart>,
  sideCalls: readonly SideCall[],
): Promise<PlannerResult | Shortcut> {
  const entrants: AbortController[] = []
  const winner = Promise.withResolvers<PlannerResult | Shortcut>()
  let isDecided = false

  async function enter(
    call: (signal: AbortSignal) => Promise<PlannerResult | Shortcut | undefined>,
  ): Promise<void> {
    const own = new AbortController()
    entrants.push(own)
    const result = await call(AbortSignal.any([ask.stops.soft, own.signal]))
    if (
      !result ||
      isDecided ||
      (typeof result === 'function' && (streamed.isUnderWay() || ask.stops.soft.aborted))
    )
      return
    isDecided = true
    for (const other of entrants) if (other !== own) other.abort()
    winner.resolve(result)
  }

  enter((signal) => planOnce(ask, streamed.hooks, signal)).catch(winner.reject)
  for (const call of sideCalls)
    enter((signal) => call(ask, turn, signal, streamed.startAhead)).catch((error) =>
      reportError(error, { where: 'loop.side_call' }),
    )
  return winner.promise
}
