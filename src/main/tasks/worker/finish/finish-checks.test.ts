/*
 * Covers the line-number nudge, the cleanup of echoed rules and the split of a long question, with
 * plain strings and no model. The finish checks remember which nudges they gave, so the order of
 * calls on one instance matters.
 */
import { expect, it } from 'vitest'
import { createFinishChecks } from './finish-checks.ts'
import { askUserParts } from './question-parts.ts'

/**
 * Makes fresh flags for each call, so a nudge spent in one test doesn't silence another.
 */
const checks = (goal: string) => createFinishChecks(goal, undefined, { nudged: false, handBack: false })

it('asks once for the line numbers that the user wanted', () => {
  const finish = checks('Where is the total computed? Give line numbers.')
  // An answer that has its line number doesn't use up the nudge, which is why the next call still
  // gets it.
  expect(finish.nudge({ answer: 'In src/cart.ts:12.', messages: [] })).toBeNull()
  expect(finish.nudge({ answer: 'In src/cart.ts.', messages: [] })).toContain(
    'The user asked for line numbers.',
  )
  expect(finish.nudge({ answer: 'In src/cart.ts.', messages: [] })).toBeNull()
})

it('removes sentences that repeat the instruction files, unless the goal is about them', () => {
  const bundle = {
    files: [{ text: '- **Never** edit the generated files in `src/gen`, and run the linter.' }],
  }
  const answer =
    'Fixed the total.\nFollowing the project rules:\nI will never edit the generated files in src/gen, and run the linter.'
  expect(checks('Fix the total').cleaned(answer, bundle)).toBe('Fixed the total.')
  expect(checks('Which rules apply here?').cleaned(answer, bundle)).toBe(answer)
  // The sole sentence is a quote, so removing it would leave nothing and the original answer
  // returns.
  expect(
    checks('Fix it').cleaned('Never edit the generated files in src/gen, and run the linter.', bundle),
  ).toMatch(/^Never/)
})

it('separates a long text from the question at its end', () => {
  expect(askUserParts(' Which port? ')).toEqual({ question: 'Which port?' })
  expect(askUserParts(`${'Long finding. '.repeat(200)}\n\nWhich port?`)).toMatchObject({
    question: 'Which port?',
    context: expect.stringMatching(/^Long finding/),
  })
  // 24,000 characters without a blank line or question mark, more than both limits together can
  // hold.
  const { question, context } = askUserParts('One more sentence here. '.repeat(1000))
  expect(question).toMatch(/^One more sentence/)
  expect(question.length).toBeLessThanOrEqual(1200)
  expect(context).toHaveLength(14_000)
})
