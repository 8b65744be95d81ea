import { spokenFullAnswer } from '../../speech/full-answer.ts'
import type { LoopPlan, LoopStep } from '../plan/loop-plan.ts'
import type { StepResult } from '../steps.ts'

export interface StepLine {
  step: string
  text: string
}

const LINES_MAX = 2
const SHORT_SAY_MAX = 40

function answerLine(step: LoopStep): string {
  const full = spokenFullAnswer(step.text ?? '')
  const say = step.say?.trim() ?? ''
  // A short say line in front of a much longer answer only announces it.
  return say.length <= SHORT_SAY_MAX && full.length >= 3 * say.length ? full : say
}

/** What to say for the verified steps among `results`. `answerSentence` counts only without an interpretation. */
export function stepLines(
  plan: LoopPlan,
  results: readonly StepResult[],
  answerSentence = false,
): StepLine[] {
  const { interpretation } = plan
  const speak = interpretation?.speak
  if (speak === 'nothing' || speak === 'ack_only') return []
  const speaksAnswers = interpretation ? speak === 'answer' : answerSentence

  function lineOf(step: LoopStep): string {
    if (step.tool === 'answer') return speaksAnswers ? answerLine(step) : (step.say ?? '')
    const onlyPrepares = plan.next === 'continue' && (step.tool === 'open' || step.effect === 'read')
    return onlyPrepares ? '' : (step.say ?? '')
  }

  return plan.steps
    .filter((step) => results.some(({ id, state }) => id === step.id && state === 'verified'))
    .map((step) => ({ step: step.id, text: lineOf(step) }))
    .filter(({ text }) => text)
    .slice(-LINES_MAX)
}
