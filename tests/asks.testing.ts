import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'

/** A reply for the scripted model's queue: a plan that answers with this text, and with extras such as sections. */
export const answerWith = (text: string, extras?: object) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('answer', 'answer'),
    steps: [wireStep({ id: 'reply', tool: 'answer', text, input: extras ? JSON.stringify(extras) : '' })],
  }),
})

export { filesUnder, loggedAsk } from '../practice/action-log.ts'
