/*
 * Builds the small calls that compete with the planner's for a turn. Each one returns a shortcut
 * that would run the turn, or nothing to leave it to the planner. The calls for the start of an
 * ask share one gate, and the quick answer has its own condition on what was read. The first move
 * is the exception: it starts a step ahead of the plan and never claims the turn.
 */
import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { hasFutureScheduleCue } from '../../loop/plan/future-schedule.ts'
import { opensUnfocusedApp } from '../../loop/plan/unfocused-app.ts'
import type { Ask, SideCall } from '../../loop/turn/ask.ts'
import { planOnce } from '../../loop/turn/planning/plan-once.ts'
import { isQuestionAsk } from '../../loop/turn/speech/ask-kinds.ts'
import { fastCardEligible } from '../asks/quick-card.ts'
import { savedFactsMatter } from '../asks/saved-facts.ts'
import { fastPlanRefusal } from '../plans.ts'
import { answerSituation, fastSituation, firstSituation } from '../situations.ts'
import { isResearch } from '../web/search-plan.ts'
import { askClassCall } from './ask-class.ts'
import type { FastDeps } from './deps.ts'
import { decisionShortcut, giveBack, planShortcut, standsAlone } from './fast-turn.ts'
import { checkedFirstOpen } from './first-open.ts'
import { quickAnswerCall } from './quick-answer.ts'

/** "Open Notes and write…": one step cannot finish the ask, but its first step is certain. */
const opensAndGoesOn = ({ input, situation }: Ask): boolean =>
  /,|\b(?:and|then)\b/i.test(stripRequestWords(input.said)) &&
  opensUnfocusedApp(input.said, situation.front.app)

/** The small calls that run beside the planner's. */
export function createSideCalls(fast: FastDeps): SideCall[] {
  const judge: SideCall = async (ask, turn, signal) => {
    const decision = await fast.lane.judge(ask.situation, signal)
    // A plan picked by the judge must be a single open step that passes the address checks. A
    // refused one becomes undefined, so it cannot reach the shortcut below.
    const plan = decision.plan && (await checkedFirstOpen(ask, fast, decision.plan, 'judge'))
    if (decision.note.judge_status === 'ok')
      console.log('[jarn-loop] lane judge', JSON.stringify(decision.note))
    return decisionShortcut(ask, { ...decision, plan }, turn)
  }

  /** A search tells another company what the user asks. */
  const research: SideCall = async (ask, turn, signal) => {
    // The instant start passes over a search plan without running it or counting a turn, so the
    // lane is asked again here.
    const decision = await fast.lane.instant(ask.situation, signal)
    return isResearch(decision.plan) && (await ask.outflow.readings.orders('public'))
      ? decisionShortcut(ask, decision, turn)
      : undefined
  }

  const cardAnswer: SideCall = async (ask, turn, signal) => {
    const { input, situation } = ask
    if (!fast.hasUserCard() || !isQuestionAsk(input.said) || !fastCardEligible(input.said, situation))
      return undefined
    const reply = await planOnce(ask, { situation: answerSituation(situation), cardAnswer: true }, signal)
    // Exactly one answer step is accepted; a reply that wants to do more is left to the planner.
    if (!reply.ok || reply.plan.steps.length !== 1 || reply.plan.steps[0]?.tool !== 'answer') return undefined
    return planShortcut(ask, reply.plan, turn, { lane: 'card_answer', ms: reply.ms, model: reply.model })
  }

  const oneStep: SideCall = async (ask, turn, signal) => {
    // Such an ask belongs to the first move. The two tests are opposites, so only one of these
    // calls asks the model.
    if (opensAndGoesOn(ask)) return undefined
    const situation = fastSituation(ask.situation)
    const reply = await planOnce(ask, { situation, fast: true }, signal)
    if (!reply.ok) return undefined
    const refusal = fastPlanRefusal(
      reply.plan,
      situation.services.flatMap(({ hot }) => hot),
    )
    if (refusal) return giveBack(ask, 'fast', refusal)
    const { tool } = reply.plan.steps[0]!
    // The small model saw a reduced situation, so its answer counts only for questions that need
    // no more than that.
    if (tool === 'answer' && !fastCardEligible(ask.input.said, ask.situation))
      return giveBack(ask, 'fast', 'needs_context')
    if (tool === 'answer' && savedFactsMatter(ask.input.said, ask.situation.memory))
      return giveBack(ask, 'fast', 'needs_memory')
    const plan = tool === 'open' ? await checkedFirstOpen(ask, fast, reply.plan, 'fast') : reply.plan
    return plan && planShortcut(ask, plan, turn, { lane: 'fast', ms: reply.ms, model: reply.model })
  }

  // Opens the certain first target while the planner still thinks. It always returns undefined, as
  // the rest of the ask needs the plan.
  const firstMove: SideCall = async (ask, _turn, signal, startAhead) => {
    if (!opensAndGoesOn(ask)) return undefined
    const reply = await planOnce(ask, { situation: firstSituation(ask.situation), first: true }, signal)
    const plan = reply.ok && (await checkedFirstOpen(ask, fast, reply.plan, 'first'))
    // Checking the address can take time, and after an abort nothing may be started any more.
    if (!plan || signal.aborted) return undefined
    // The callback undoes the step if the plan does not use it.
    startAhead(plan.steps[0]!, ({ ok, reused, data = {} }) => {
      const { app, url, link } = data
      // Only a tab that this step created may be named for removal. For a reused tab or a failed
      // open, the rollback gets just the window that was in front.
      const isNewTab = ok && !reused && !link && url && typeof app === 'string'
      return fast.rollBack(isNewTab ? { app, url } : undefined, ask.situation.front.window)
    })
    return undefined
  }

  // Limits a call to the first turn of an ask whose words stand alone and set no later time, so a
  // fast path cannot act now on something meant for later.
  const atStart =
    (call: SideCall): SideCall =>
    async (ask, turn, ...rest) =>
      turn === 0 && standsAlone(ask, fast) && !hasFutureScheduleCue(ask.input.said)
        ? call(ask, turn, ...rest)
        : undefined
  const afterReads: SideCall = async (ask, ...rest) =>
    standsAlone(ask, fast) ? quickAnswerCall(ask, ...rest) : undefined

  // The quick answer stays outside the gate because it needs a turn that has already read
  // something.
  return [...[research, judge, askClassCall(fast), cardAnswer, oneStep, firstMove].map(atStart), afterReads]
}
