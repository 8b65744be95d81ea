import { expect, test } from 'vitest'
import { interpretationOf, loopPlan, loopStep, stepResult } from '../plan/builders.testing.ts'
import type { LoopPlan } from '../plan/loop-plan.ts'
import { stepLines } from './step-lines.ts'

const ANSWER = 'Canberra is the capital of Australia.'
const steps = [
  loopStep('files', { effect: 'change', say: 'Saved.' }),
  loopStep('open', { effect: 'change', say: 'Opened.' }),
  loopStep('answer', { say: 'Here.', text: ANSWER }),
  loopStep('computer', { effect: 'send', say: 'Sent.' }),
]
const results = steps.map((step) => stepResult(step, step.tool === 'computer' ? 'unverified' : 'verified'))

test.each<[string, Partial<LoopPlan>, string[]]>([
  ['the last two verified steps', {}, ['Opened.', 'Here.']],
  ['no open step while the plan goes on', { next: 'continue' }, ['Saved.', 'Here.']],
  ['nothing for ack_only', { interpretation: interpretationOf({ speak: 'ack_only' }) }, []],
  [
    'the answer in place of its short say line',
    { interpretation: interpretationOf({ speak: 'answer' }) },
    ['Opened.', ANSWER],
  ],
  [
    'an explanation like any other answer',
    { interpretation: interpretationOf({ speak: 'answer', mode: 'explain' }) },
    ['Opened.', ANSWER],
  ],
])('speaks %s', (_, given, texts) => {
  expect(stepLines(loopPlan(steps, given), results).map(({ text }) => text)).toEqual(texts)
})
