/*
 * Decides whether an ask is over once a plan's steps have run, and speaks the closing line that
 * some endings need. `endingAfter` tests the cases in a fixed order: a stop, the user's refusal or
 * missing answer, failed steps, the plan's own question, and last whether output is still unread.
 * The first case that holds settles it, and undefined hands the ask back to the planner. It reads
 * the turn log and the receipts, so the plan must have been run and logged before the call.
 */
import type { LoopPlan } from '../../../../../shared/loop/plan/loop-plan.ts'
import { isActingTool, type StepResult } from '../../../../../shared/loop/steps.ts'
import { LINES } from '../../../../../shared/loop/wording/lines.ts'
import { ellipsize } from '../../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import { uncheckedCommand } from '../../plan/shape-steps.ts'
import { claimsWork } from '../../policy/claimed-work.ts'
import { isAnswer, wantsWords } from '../../policy/plan-shape.ts'
import { onlyGathers } from '../../policy/routes.ts'
import type { Ask } from '../ask.ts'
import type { Ending } from '../deps.ts'
import { budgetEnd } from '../ending.ts'
import { unfinishedLine } from '../reports.ts'
import { NO_ANSWER } from '../steps/approval.ts'
import { didRun } from '../steps/ran.ts'

const DECLINED_LINE = "Okay, I won't do that."
const UNSENT_LINE = "Okay, I didn't send it."
const UNPAID_LINE = "Okay, I didn't pay."
const DRAFT_SHOWN_MAX = 60
const UNANSWERED_LINE = "I didn't get an answer, so I didn't do that."

function endWithQuestion(ask: Ask, question: string, options: string[], why: string): Ending {
  ask.speech.say('question', question)
  return { status: 'needs_user', question, options, why }
}

export function giveUp(ask: Ask, why: string): Ending {
  ask.speech.say('fail', unfinishedLine(LINES.could_not_finish, ask.state))
  return { status: 'failed', why }
}

/** The ending that the user's answers, or a tool's question to the user, force on the ask. */
function userEnding(ask: Ask, plan: LoopPlan, results: StepResult[]): Ending | undefined {
  const { state, speech } = ask
  const declined = results.find((result) => result.state === 'declined')
  if (declined) {
    const isSend = plan.steps.some(({ id, effect }) => id === declined.id && effect === 'send')
    const receipt = declined.tool === 'computer' ? state.receipts.get(declined.id) : undefined
    // The text was typed before the question, and a press of Return would still send it.
    const draft = receipt?.data?.draft
    const rest =
      draft && ` "${ellipsize(oneLine(draft.text), DRAFT_SHOWN_MAX)}" still stands in ${draft.app}.`
    const isPayment = plan.steps.some(({ id, effect }) => id === declined.id && effect === 'money')
    const unsent = rest || (receipt && isSend) ? `${UNSENT_LINE}${rest ?? ''}` : DECLINED_LINE
    const line = receipt && isPayment ? UNPAID_LINE : unsent
    // Heard alone, "I didn't send it" would also deny what was sent before.
    const length = state.committed.size > 0 ? 'answer' : line === UNPAID_LINE ? 'question' : 'decline'
    speech.say('decline', unfinishedLine(line, state), undefined, length)
    return { status: 'stopped' }
  }
  if (results.some(({ error }) => error === NO_ANSWER)) {
    // Without a recorded question there is nothing to put to the user again, so the ask only says
    // that nothing was done. Both ways end as `needs_user`.
    if (state.unansweredQuestion)
      return endWithQuestion(ask, state.unansweredQuestion, ['Yes', 'No'], NO_ANSWER)
    speech.say('fail', unfinishedLine(UNANSWERED_LINE, state))
    return { status: 'needs_user', why: NO_ANSWER }
  }
  const asking = results.find(({ error }) => error === 'needs_user')
  const data = asking && state.receipts.get(asking.id)?.data
  // The question in a tool's receipt wins over its plain output. When both are missing, nothing is
  // forced and `endingAfter` goes on.
  const question = data?.question ?? asking?.out
  return question ? endWithQuestion(ask, question, data?.choices ?? [], 'tool_ask') : undefined
}

/** A skipped answer that only reports a change leaves nothing undone. */
function didWork(steps: readonly { id: string; text?: string }[], results: readonly StepResult[]): boolean {
  const onlyReports = ({ id, tool, state }: StepResult) =>
    tool === 'answer' && state === 'skipped' && claimsWork(steps.find((step) => step.id === id)?.text)
  return results.every((result) => didRun(result) || onlyReports(result))
}

/** Ends an ask whose planner has nothing to add to what was left undone. */
function endUndone(ask: Ask, results: readonly StepResult[]): Ending {
  const failed = results.filter((result) => !didRun(result) && result.state !== 'skipped')
  const wasDeclined = ({ id }: StepResult) => ask.state.receipts.get(id)?.data?.declined
  // Steps that were merely skipped leave `failed` empty, and `every` is true of an empty list.
  // Without the length test, such an ask would end as declined by the user.
  if (failed.length === 0 || !failed.every(wasDeclined)) return giveUp(ask, 'steps_failed')
  ask.speech.say('decline', unfinishedLine(DECLINED_LINE, ask.state))
  return { status: 'stopped', stopCause: 'user_declined' }
}

/** Decides how the ask ends after a plan has run. Resolves to nothing when the planner gets another turn. */
export async function endingAfter(
  ask: Ask,
  plan: LoopPlan,
  results: StepResult[],
  turn: number,
): Promise<Ending | undefined> {
  const { state, stops, budget } = ask
  // A plan without steps counts as having run, because `every` is true of an empty list. The look
  // back at the turn log further down catches what an earlier turn left undone.
  const allRan = results.every(didRun)
  const allDone = didWork(plan.steps, results)
  const isFinished = plan.next === 'done' && allDone && !plan.ask
  if (stops.soft.aborted) {
    // After a soft stop a finished plan may still end as done, but not after a hard one.
    if (stops.hard.aborted || !isFinished) return { status: 'stopped' }
    return results.some(({ tool }) => isActingTool(tool)) ? budgetEnd(ask) : { status: 'done' }
  }
  const forced = userEnding(ask, plan, results)
  if (forced) return forced
  // The planner wrote its question or its "done" before it knew that a step would fail.
  if (!allRan && !budget.isLastTurn(turn)) return undefined
  if (!allDone) return endUndone(ask, results)
  if (plan.ask) return endWithQuestion(ask, plan.ask.question, plan.ask.options, 'plan_ask')
  if (!isFinished) return undefined

  const last = state.turns.findLast((entry) => entry.results.length > 0)
  if (last && !didWork(last.plan.steps, last.results)) return endUndone(ask, last.results)
  const onlyGathered = plan.steps.length > 0 && plan.steps.every(onlyGathers)
  const lacksAnswer = wantsWords(plan) && !plan.steps.some(isAnswer) && plan.steps.slice(-1).some(onlyGathers)
  // Results beyond the plan's own steps come from follow-on steps. Unless these only opened
  // something, the planner has yet to see their output.
  const hasUnreadOutput =
    onlyGathered ||
    lacksAnswer ||
    uncheckedCommand(plan.steps, state.receipts) ||
    results.slice(plan.steps.length).some(({ tool }) => tool !== 'open')
  if (hasUnreadOutput && !budget.isLastTurn(turn)) return undefined
  // On the last turn an ask can get here with output still unread. If its plans have done nothing
  // but gather, it ends as failed.
  return onlyGathered && !state.hasServed ? giveUp(ask, 'no_answer') : { status: 'done' }
}
