import { expect, it } from 'vitest'
import type { CommandDecision } from '../../../safety/commands/verdict.ts'
import { createFinishChecks } from './finish-checks.ts'
import { handBackStep } from './hand-back.ts'
import { offeredStep } from './offered-step.ts'
import { askUserParts } from './question-parts.ts'

const checks = (goal: string, decision?: Partial<CommandDecision>) =>
  createFinishChecks(goal, decision && (() => decision as CommandDecision), {
    nudged: false,
    handBack: false,
  })

it.each([
  ["I couldn't reach the log. Please run `tail -n 50 app.log` and send me the output.", 'tail -n 50 app.log'],
  ['Can you run `npm test` and tell me what it prints?', 'npm test'],
  ["Once you've run `docker ps`, share the output and I'll continue.", 'docker ps'],
  ['Paste the output of `cat package.json` so I can continue.', 'cat package.json'],
  ["I haven't run the tests. Please run `npm test` to confirm.", 'npm test'],
  ['I was unable to execute the tests here. You can run them with `npm test`.', 'npm test'],
  ['Check the server log and tell me whether the error is still there.', ''],
  ['Could you share the stack trace from the crash?', ''],
])('recognises work that is handed back: %s', (answer, command) => {
  expect(handBackStep(answer)).toBe(command)
})

it.each([
  ['The page is fixed. Would you like me to run the tests?', 'run the tests'],
  ['Should I also update the snapshot?', 'update the snapshot'],
  ["Let me know if you'd like me to fix the remaining two errors.", 'fix the remaining two errors'],
  ['If you want, I can delete the old migration and rerun it.', 'delete the old migration and rerun it'],
  ["I can update package.json if you'd like.", 'update package.json'],
  ["Just say the word and I'll push the branch.", 'push the branch'],
  ["Once you confirm, I'll run npm publish.", 'run npm publish'],
  ['The next step would be to run the migration.', 'run the migration'],
])('recognises a step that is offered: %s', (answer, step) => {
  expect(offeredStep(answer)).toBe(step)
})

it.each([
  'I fixed the failing test in src/cart.ts: the total now includes tax. All 42 tests pass.',
  'Fixed. `npm test` passes (18 of 18). You can start the server with `npm run dev`.',
  'Your changes are ready. After you apply them, run `npm install`, because package.json has a new dependency.',
  'The README says "run npm test and tell us what you see". I left that line as it was.',
  'Let me know if you have any other questions.',
  'If you want to undo this, run `git revert HEAD`.',
  'The page asks "Do you want to continue?" before it deletes anything.',
  'The command will run each night and post the results to the channel.',
  "Sign in to GitHub, then tell me when you're done.",
  'Check-out now works: the total is right and the errors are gone.',
  'I can reproduce the bug with Node 18 and not with Node 20.',
  'The next step in the pipeline is the deploy job, which I did not touch.',
])('accepts a report: %s', (answer) => {
  expect(checks('Fix the test').nudge(answer, [])).toBeNull()
})

it('names the parts of a request when one of them failed', () => {
  const finish = checks('Install the dependencies, then run the tests and report the results.')
  const answer = 'The dependencies are installed, but the tests could not run.'
  expect(finish.nudge(answer, [])).toContain(
    'has 3 parts: 1) Install the dependencies 2) run the tests 3) report the results. Your report says',
  )
  expect(finish.nudge(answer, [])).toBeNull()
  const tests = checks('Write tests for the converter, and leave the converter as it is.')
  expect(tests.nudge('All five pass. Each failed once against broken code.', [])).toBeNull()
  expect(checks('Fix the login bug').nudge('The build failed at first; it passes now.', [])).toBeNull()
})

it('sends an offered step that needs the user through a question', () => {
  const offer = 'Shall I delete the old backups?'
  const refused = {
    verdict: 'refuse',
    reason: 'deletes files',
    command: 'rm -r old',
    matched: 'command',
  } as const
  expect(checks('Clean up', refused).nudge(offer, [])).toMatch(/That step deletes files, so .* `rm -r old`/)
  expect(checks('Clean up', { verdict: 'ask', matched: 'phrase' }).nudge(offer, [])).toContain(
    'Ask with ask_user',
  )
  expect(checks('Clean up', { verdict: 'allow' }).nudge(offer, [])).toContain('instead of doing it')
})

it('asks once for the line numbers that the user wanted', () => {
  const finish = checks('Where is the total computed? Give line numbers.')
  expect(finish.nudge('In src/cart.ts:12.', [])).toBeNull()
  expect(finish.nudge('In src/cart.ts.', [])).toContain('The user asked for line numbers.')
  expect(finish.nudge('In src/cart.ts.', [])).toBeNull()
})

it('removes sentences that repeat the instruction files, unless the goal is about them', () => {
  const bundle = {
    files: [{ text: '- **Never** edit the generated files in `src/gen`, and run the linter.' }],
  }
  const answer =
    'Fixed the total.\nFollowing the project rules:\nI will never edit the generated files in src/gen, and run the linter.'
  expect(checks('Fix the total').cleaned(answer, bundle)).toBe('Fixed the total.')
  expect(checks('Which rules apply here?').cleaned(answer, bundle)).toBe(answer)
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
  const { question, context } = askUserParts('One more sentence here. '.repeat(1000))
  expect(question).toMatch(/^One more sentence/)
  expect(question.length).toBeLessThanOrEqual(1200)
  expect(context).toHaveLength(14_000)
})
