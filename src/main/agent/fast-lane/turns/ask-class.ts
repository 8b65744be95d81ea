import type { SideCall } from '../../loop/turn/ask.ts'
import { screenActEligible } from '../asks/screen-act.ts'
import { dispatchAskClass, dispatchGuidanceHint } from '../judge/verdicts.ts'
import { screenActPlan } from '../plans.ts'
import type { FastDeps } from './deps.ts'
import { planShortcut } from './fast-turn.ts'

/** Asks the hosted judge what kind of ask it is. It carries out a direct act on the screen without a plan. */
export const askClassCall =
  ({ judgeAskClass }: Pick<FastDeps, 'judgeAskClass'>): SideCall =>
  async (ask, turn, signal) => {
    const { input, situation } = ask
    const verdict = await judgeAskClass(
      { ask: input.said, front: situation.front.app },
      { askId: input.ask_id, signal },
    )
    const askClass = dispatchAskClass(verdict)
    if (askClass === 'screen_act' && screenActEligible(input.said, situation))
      return planShortcut(ask, screenActPlan(input.said), turn, {
        lane: 'screen_act',
        ms: verdict!.ms,
        model: 'fast:judge',
      })
    // This turn's planner call has been sent already, so the hint is for the following ones.
    if (!signal.aborted) situation.knowledge = dispatchGuidanceHint(askClass, situation.knowledge)
    return undefined
  }
