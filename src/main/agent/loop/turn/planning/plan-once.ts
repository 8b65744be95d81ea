import { span } from '../../../../telemetry/trace/spans.ts'
import { PLANNER_DEADLINE_MS } from '../../planner/planner.ts'
import type { PlannerError, PlannerRequest, PlannerResult } from '../../planner/records.ts'
import type { Ask } from '../ask.ts'
import { Timer } from '../timer.ts'

/** Ends a call whose client failed to keep its own deadline. */
export const PLANNER_CALL_MAX_MS = PLANNER_DEADLINE_MS + 5000

/** What differs between the planner calls of one ask. */
export type PlanCall = Partial<Omit<PlannerRequest, 'v' | 'ask' | 'askId' | 'msLeft'>>

/** The loop's only way to call the planner. */
export async function planOnce(ask: Ask, call: PlanCall, signal = ask.stops.soft): Promise<PlannerResult> {
  const { input, deps } = ask
  const began = deps.clock()
  const msLeft = Math.floor(ask.budget.msLeft())
  const request: PlannerRequest = {
    v: deps.protocol,
    ask: input.said,
    askId: input.ask_id,
    situation: ask.situation,
    log: [...ask.state.turns],
    ...(Number.isFinite(msLeft) && { msLeft }),
    ...call,
    ...(call.onText && { onPiece }),
  }

  const controller = new AbortController()
  const interrupted = Promise.withResolvers<PlannerResult>()
  const interrupt = (error: PlannerError) => {
    interrupted.resolve({ ok: false, error, ms: Math.max(0, Math.round(deps.clock() - began)) })
    controller.abort()
  }
  const onAbort = () => interrupt('aborted')
  const watchdog = new Timer()
  const startWatchdog = () => watchdog.start(PLANNER_CALL_MAX_MS, () => interrupt('timeout'))
  function onPiece(): void {
    // The client keeps its deadline between two pieces of the plan, however many there are.
    if (watchdog.running) startWatchdog()
    ask.budget.notePlanPiece()
  }
  startWatchdog()
  if (signal.aborted) onAbort()
  else signal.addEventListener('abort', onAbort, { once: true })
  try {
    const race = () => Promise.race([interrupted.promise, deps.plan(request, controller.signal)])
    return await span('model.turn', undefined, race, { lane: 'main', endArgs: ({ ok }) => ({ ok }) })
  } finally {
    watchdog.clear()
    signal.removeEventListener('abort', onAbort)
  }
}
