import { AskRequest, type LoopReply } from '../../../../src/shared/backend/protocol.ts'
import { answerInLines, json, MEGABYTE, readJson, withKey } from '../../endpoint.ts'
import { plainAnswer } from '../../plain-answer.ts'

const QUICK_PLANS: Record<string, object> = {
  fast: { tool: 'none', intent: 'answer', target: '', input: '', expect: '', say: '', cites: [] },
  quick_answer: { answered: 'no', answer: '' },
}

const answerPlan = (text: string) => ({
  reading: 'an ask for the practice service',
  why: 'there is no planner behind it',
  ack: '',
  steps: [
    {
      id: 's1',
      tool: 'answer',
      action: '',
      target: '',
      text,
      input: '',
      uses: [],
      after: [],
      wait_for: [],
      done_when: [],
      effect: 'read',
      say: '',
      channel: 'local',
      skill: '',
      content_ref: '',
    },
  ],
  next: 'done',
  // biome-ignore lint/suspicious/noThenProperty: the plan's own name for what follows the turn.
  then: [],
  ask: { question: '', options: [] },
})

/** The next turn of an ask. The quick lanes decline, so that the full plan, one step that answers, decides. */
export const POST = withKey((call, service) => {
  if (call.url.searchParams.has('warm')) return json({})
  const request = readJson(call, AskRequest)
  const lane = Object.keys(QUICK_PLANS).find((name) => request[name] === true)
  const plan = lane ? QUICK_PLANS[lane]! : answerPlan(plainAnswer(request.ask))
  const reply: LoopReply = {
    plan,
    model: 'practice',
    usage: { input: 0, cache_read: 0, cache_write: 0, output: 0 },
  }
  return answerInLines(call, service, JSON.stringify(plan), reply)
}, 20 * MEGABYTE)
