import { PREVIEW_MAX } from '../../../../../shared/loop/events.ts'
import { isHandleId } from '../../../../../shared/loop/plan/ids.ts'
import type { LoopStep } from '../../../../../shared/loop/plan/loop-plan.ts'
import { isActingTool } from '../../../../../shared/loop/steps.ts'
import { itemsPreview } from '../../../../../shared/loop/wording/confirm/items.ts'
import { confirmOutcomeOf } from '../../../../../shared/loop/wording/confirm/outcome.ts'
import { carriesText, runQuestion, sendCardText } from '../../plan/card-texts.ts'
import type { Ask } from '../ask.ts'
import type { ConfirmAnswer } from '../confirmations.ts'
import { cancelled, notRun, type Ran } from './ran.ts'

/** The error of a step whose card or question nobody answered. */
export const NO_ANSWER = 'no_answer'
/** The error with which a tool refuses a step that the user has not approved. */
export const NEEDS_CONFIRM = 'needs_confirm'
/** The errors that send a step back to the planner, to be repeated with its true effect. */
export const WANTS_TRUE_EFFECT: readonly (string | undefined)[] = [NEEDS_CONFIRM, 'held']

/** Whether a step only reads or answers, so that a card of an earlier ask can stay open. */
export function isClarifyingStep({ tool, effect, action }: LoopStep): boolean {
  if (!isActingTool(tool)) return true
  if (tool === 'session') return effect === 'read' && (!action || action === 'read')
  if (tool === 'delegate') return action === 'status' || action === 'changes'
  return effect === 'read' && ['service', 'files', 'run', 'projects'].includes(tool)
}

export function markModifying({ state, deps }: Ask): void {
  if (state.modifying) return
  state.modifying = true
  deps.onModifying?.()
}

async function removedBy({ deps, situation }: Ask, step: LoopStep): Promise<string[]> {
  try {
    return (await deps.tools[step.tool]?.removes?.(step, situation)) ?? []
  } catch {
    // The card names the step instead.
    return []
  }
}

function namesOf({ state }: Ask, step: LoopStep): string[] {
  // The target of work on the screen is only the window that it happens in.
  if (step.target && !isHandleId(step.target) && step.tool !== 'computer') return [step.target]
  const name =
    step.tool === 'computer'
      ? confirmOutcomeOf(step, state.interp?.destination?.display ?? '')
      : step.text || step.say
  return [name || step.target || step.id]
}

/** Shows the step's confirm card. Returns the step's record unless the user approves. */
export async function holdStep(ask: Ask, step: LoopStep): Promise<Ran | undefined> {
  markModifying(ask)
  const removed = await removedBy(ask, step)
  const items = removed.length > 0 ? removed : namesOf(ask, step)
  const preview = (carriesText(step) && sendCardText(step, ask.state.interp)) || itemsPreview(items)
  const question = runQuestion(step, removed)
  const answer = await ask.confirmations.open({
    step,
    preview,
    items,
    ...(question && { question }),
    recipient: carriesText(step) ? ask.state.recipient : undefined,
  })
  if (answer === 'yes') return undefined
  ask.speech.planAck.drop()
  if (answer === 'aborted') return cancelled(step)
  return answer === 'no' ? notRun(step, 'declined', 'declined') : notRun(step, 'cancelled', NO_ANSWER)
}

export type StepQuestions = ReturnType<typeof createStepQuestions>

/** The questions that a tool asks in the middle of one step. */
export function createStepQuestions(ask: Ask, step: LoopStep) {
  const answers = new Set<ConfirmAnswer>()
  return {
    answers: answers as ReadonlySet<ConfirmAnswer>,

    async midConfirm(given: string): Promise<boolean | null> {
      if (ask.stops.hard.aborted) return false
      markModifying(ask)
      const question = given.slice(0, PREVIEW_MAX)
      const answer = await ask.confirmations.open({
        step,
        // A button such as "Buy" tells neither what is bought nor which of its options were chosen.
        preview: (step.effect === 'money' && step.say) || question,
        question,
        recipient: carriesText(step) ? ask.state.recipient : undefined,
        speak: true,
      })
      answers.add(answer)
      if (answer === 'yes') ask.speech.planAck.arm()
      else ask.speech.planAck.drop()
      if (answer !== 'no_answer') return answer === 'yes'
      ask.state.unansweredQuestion ??= question
      return null
    },
  }
}
