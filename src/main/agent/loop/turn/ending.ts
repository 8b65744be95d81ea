/*
 * Closes an ask and turns its state into the outcome that the caller gets. budgetEnd makes a last
 * check when time has run out and returns an ending. Given an ending, end settles the final status
 * first, because the done basis, the stop cause and the closing question depend on it, and then
 * reads the rest from the recorded steps.
 */
import type { DoneBasis, LoopOutcome, LoopStatus, StopCause } from '../../../../shared/loop/outcome.ts'
import { isActingTool, type StepResult } from '../../../../shared/loop/steps.ts'
import { KEEP_GOING, LINES } from '../../../../shared/loop/wording/lines.ts'
import { NEEDS_SIGN_IN } from '../policy/hands-output.ts'
import type { Ask } from './ask.ts'
import type { Ending } from './deps.ts'
import { reportsBesideAnswer, reportsOf, uncheckedLine } from './reports.ts'
import { rereadSteps } from './steps/checks.ts'
import { didRun } from './steps/ran.ts'

/** The ending of an ask whose time ran out when only the checks of its last change were left. */
export async function budgetEnd(ask: Ask): Promise<Ending> {
  const last = ask.state.all.findLast(({ tool }) => isActingTool(tool))
  // Without an act that ran there is nothing to check again. The "stopped" is not final: end turns
  // it into "budget" when the budget is over and the user did not stop the ask.
  if (!last || !didRun(last) || ask.stops.hard.aborted) return { status: 'stopped' }
  await rereadSteps(ask, [last])
  // The state is read after the reread, so that what the reread settled counts. Both cases end as
  // "done", and doneBasisOf tells them apart.
  ask.speech.say('fail', last.state === 'verified' ? LINES.done_out_of_time : LINES.unverified)
  return { status: 'done' }
}

function doneBasisOf({ all: steps, tries }: Ask['state']): DoneBasis {
  // This is -1 when no act was verified, and then no unverified step is excused. With an
  // unverified link at 0 that the tries mark as read and a verified act at 1, the link is excused
  // and the basis is "verified".
  const lastDone = steps.findLastIndex(({ tool, state }) => state === 'verified' && isActingTool(tool))
  // A pressed link changes nothing, and the verified work after it shows that it led there.
  const onlyLedThere = ({ id }: StepResult, at: number) =>
    at < lastDone && tries.some((tried) => tried.id === id && tried.read)
  if (steps.some((step, at) => step.state === 'unverified' && !onlyLedThere(step, at))) return 'unverified'
  return steps.some(({ tool, state }) => state === 'verified' && isActingTool(tool)) ? 'verified' : 'answer'
}

function stopCauseOf({ state, input }: Ask, status: LoopStatus): StopCause | undefined {
  if (status === 'budget') return 'wall_cap'
  if (status === 'failed') return 'model_error'
  if (status !== 'stopped') return undefined
  // A declined step anywhere in the ask outranks the cause that the caller gives.
  if (state.all.some((result) => result.state === 'declined')) return 'user_declined'
  return input.stopCause?.() ?? 'user_stop'
}

/** A plan that only passes on what the hands reported may leave out what they lacked. */
function lackOf({ interp, all }: Ask['state']): LoopOutcome['lacks'] {
  const lastAct = all.findLast(({ tool }) => isActingTool(tool))
  return interp?.lacks ?? (lastAct?.error === NEEDS_SIGN_IN ? 'sign_in' : undefined)
}

/** Ends the ask: clears its timers, writes the "end" entry and builds the outcome. */
export function end(ask: Ask, ending: Ending): LoopOutcome {
  const { input, state, budget, speech } = ask
  const userStopped = input.signal.aborted
  const status = ending.status === 'stopped' && budget.isOver() && !userStopped ? 'budget' : ending.status
  // An ending can arrive as "budget" although the user has stopped the ask, and then no question
  // is put.
  const asksToContinue = status === 'budget' && !userStopped
  if (asksToContinue) speech.say('question', LINES.out_of_time)
  const { question, options } = asksToContinue
    ? { question: LINES.out_of_time, options: [KEEP_GOING] }
    : ending
  budget.dispose()
  speech.clearTimers()

  const done_basis = status === 'done' ? doneBasisOf(state) : 'none'
  const stopCause = ending.stopCause ?? stopCauseOf(ask, status)
  const lacks = lackOf(state)
  const reports = reportsOf(state)
  const besideAnswer = reportsBesideAnswer(state)
  const unseen = done_basis === 'unverified' && uncheckedLine(state)
  // A clock that was set back gives 0 and no negative time: with a t0 of 1000, 1450 gives 450 and
  // 990 gives 0.
  const sinceStart = (at: number) => Math.max(0, at - state.t0)
  const summary = { status, done_basis, turns: state.turnsUsed, ms: sinceStart(ask.deps.now()) } as const
  ask.artifacts.saveLinks()
  ask.log({
    t: 'end',
    ...summary,
    ...(state.lastFront && { front: state.lastFront }),
    ...(state.firstActAt !== undefined && { ttfa_ms: sinceStart(state.firstActAt) }),
    ...(state.spoken[0] && { ttfw_ms: sinceStart(state.spoken[0].at) }),
  })
  // Set before the soft stop is raised, so that whatever wakes on that stop finds the ask ended.
  state.ended = true
  // Ends whatever a fast start left running.
  ask.stops.raiseSoft()

  // The lists are copied, so that a later push to the state does not change the outcome.
  return {
    ask_id: input.ask_id,
    ...summary,
    steps: [...state.all],
    spoken: [...state.spoken],
    ...(reports.length > 0 && { reports }),
    ...(unseen && { unseen }),
    ...(besideAnswer.length > 0 && { besideAnswer }),
    ...(question && { question }),
    ...(options?.length ? { options } : {}),
    ...(state.interp && { mode: state.interp.mode, speak: state.interp.speak }),
    ...(lacks && { lacks }),
    ...(stopCause && { stopCause }),
    ...(input.pending_confirm && status === 'done' && !state.modifying && { clarifying: true }),
    ...(ending.why && { why: ending.why }),
  }
}
