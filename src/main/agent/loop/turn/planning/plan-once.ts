import { LINES } from '../../../../../shared/loop/wording/lines.ts'
import { span } from '../../../../telemetry/trace/spans.ts'
import { PLANNER_DEADLINE_MS } from '../../planner/planner.ts'
import type { PlannerError, PlannerRequest, PlannerResult } from '../../planner/records.ts'
import type { Ask } from '../ask.ts'
import { Timer } from '../timer.ts'

/** Ends a call whose client failed to keep its own deadline. */
export const PLANNER_CALL_MAX_MS = PLANNER_DEADLINE_MS + 5000

/** The first piece of a plan usually comes within some seconds. */
export const SERVICE_SILENT_MS = 15_000

/** Tells the user why nothing happens while the service is silent, and then that the ask goes on. */
function watchForSilence({ deps, speech }: Ask) {
  const timer = new Timer()
  let isWaiting = true
  let told = false

  async function tell(): Promise<void> {
    // The character's page tells of a lost connection itself.
    const isOffline = await deps.isOffline?.().catch(() => false)
    if (isWaiting && !isOffline) told = speech.say('step', LINES.service_silent)
  }
  timer.start(SERVICE_SILENT_MS, () => void tell())
  return {
    noteAnswer(): void {
      if (told) speech.say('step', LINES.service_answers)
      this.end()
    },
    end(): void {
      isWaiting = false
      told = false
      timer.clear()
    },
  }
}

/** What differs between the planner calls of one ask. */
export type PlanCall = Partial<Omit<PlannerRequest, 'v' | 'ask' | 'askId' | 'msLeft'>>

/** The loop's only way to call the planner. */
export async function planOnce(ask: Ask, call: PlanCall, signal = ask.stops.soft): Promise<PlannerResult> {
  const { input, deps } = ask
  const began = deps.clock()
  ask.state.hasPlanned = true
  if (ask.outflow.hasReadOutside()) ask.outflow.readings.start()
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
  // Only a streamed plan shows early that the service works on it.
  const silence = call.onText && watchForSilence(ask)
  const startWatchdog = () => watchdog.start(PLANNER_CALL_MAX_MS, () => interrupt('timeout'))
  function onPiece(): void {
    silence?.noteAnswer()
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
    silence?.end()
    signal.removeEventListener('abort', onAbort)
  }
}
