/*
 * Turns a computed day plan into a single answer step and runs it as a turn, with no model call.
 * The ask must match the plan-day words and stand alone before any work is done. The card's
 * content is then recorded as read, the turn is counted, and the short spoken line follows once
 * the card's turn has run.
 */
import { isPlanDayAsk } from '../../../../shared/daily/plan/plan-day-ask.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../../../../shared/loop/plan/wire-plan.ts'
import type { DayPlan, PlanAnswer } from '../../../daily/plan/day-plan.ts'
import type { FastStart } from '../../loop/turn/ask.ts'
import { ABORTED, unlessAborted } from '../../loop/turn/stops.ts'
import type { FastDeps } from './deps.ts'
import { planShortcut, standsAlone } from './fast-turn.ts'

/**
 * The step, the mark that it has been said and the spoken line share this id, so they must stay
 * equal.
 */
const STEP = 'day'
const LANE = 'plan_day'

function answerWith({ card }: PlanAnswer) {
  const { text, sections, chips } = card
  // Each chip is an ask the user can send next, marked as changing something.
  const input = JSON.stringify({ sections, chips: chips.map((ask) => ({ ask, effect: 'change' })) })
  return wirePlan({
    reading: 'plan the day',
    interpretation: emptyInterpretation('answer', 'answer'),
    steps: [wireStep({ id: STEP, tool: 'answer', target: 'Your day', text, input })],
  })
}

/** Answers "plan my day" without a model. */
export const planDayStart =
  (fast: Pick<FastDeps, 'hasAttachments'>, planDay: DayPlan['planDay']): FastStart =>
  async (ask) => {
    const { input, deps, state, stops, speech, outflow } = ask
    if (!isPlanDayAsk(input.said) || !standsAlone(ask, fast)) return undefined
    const began = deps.clock()
    const plan = await unlessAborted(planDay(input.said), stops.soft)
    if (plan === ABORTED) return undefined

    const wire = answerWith(plan)
    // Recorded before the plan runs, so what came from projects and calendar is known to the
    // outflow by the time the answer goes out.
    outflow.read({
      text: `${wire.steps[0]!.text}\n${wire.steps[0]!.input}`,
      from: 'your projects and calendar',
    })
    const ms = Math.round(deps.clock() - began)
    const run = planShortcut(ask, wire, state.turnsUsed, { lane: LANE, ms, model: `fast:${LANE}` })
    if (!run) return undefined
    state.turnsUsed++
    // The card says more than can be listened to.
    state.saidSteps.add(STEP)
    const ending = await run()
    speech.say('answer', plan.spoken, STEP)
    return ending
  }
