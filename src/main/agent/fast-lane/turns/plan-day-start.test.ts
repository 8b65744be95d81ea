/*
 * Checks that an ask to plan the day shows the whole card but speaks only its short line, and that
 * other asks fall through to the planner. `run` puts the start before a scripted planner answer,
 * so the text of the first call tells which of the two served the ask.
 */
import { expect, it, vi } from 'vitest'
import { answerPlan, fakeClockForTests, startScriptedAsk } from '../../loop/turn/loop.testing.ts'
import { planDayStart } from './plan-day-start.ts'

fakeClockForTests()

/**
 * Also the first line of the card's text, so the cases can tell the spoken part from the shown
 * part.
 */
const SPOKEN = 'Morning. First up in shop: push 3 commits.'
const card = {
  text: `${SPOKEN}\n\n1. shop: Push 3 commits.\n2. blog: nothing open`,
  sections: [
    {
      text: '',
      visual: { kind: 'spec' as const, title: '1. shop', rows: [{ label: 'Next step', value: 'Push' }] },
    },
  ],
  chips: ['Push my commits in shop'],
}

async function run(said: string, follows?: string) {
  const planDay = vi.fn(async () => ({ spoken: SPOKEN, card }))
  const running = startScriptedAsk([answerPlan('From the planner.')], {
    request: { said, ...(follows && { follows }) },
    fastStarts: [planDayStart({ hasAttachments: () => false }, planDay)],
  })
  const { status, spoken } = await running.finish()
  return { status, spoken: spoken.map(({ text }) => text), step: running.calls[0]?.step, planDay }
}

it('shows the plan for the day with its sections, and says only its first line', async () => {
  const { status, spoken, step } = await run('Plan my day')
  expect([status, spoken]).toEqual(['done', [SPOKEN]])
  expect(step).toMatchObject({ tool: 'answer', text: card.text, input: { sections: card.sections } })
})

// The first row has other words. The second has the right words but follows an earlier ask, so it
// does not stand alone and no plan may even be computed.
it.each([
  ['tidy the notes', undefined],
  ['plan my day', 'an-earlier-ask'],
])('leaves %j after %j to the planner', async (said, follows) => {
  const { planDay, step } = await run(said, follows)
  expect(planDay).not.toHaveBeenCalled()
  expect(step?.text).toBe('From the planner.')
})
