import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'

/** A reply for the scripted model's queue: a plan that answers with this text. */
export const answerWith = (text: string) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('answer', 'answer'),
    steps: [wireStep({ id: 'reply', tool: 'answer', text })],
  }),
})

export { filesUnder, loggedAsk } from '../practice/action-log.ts'
