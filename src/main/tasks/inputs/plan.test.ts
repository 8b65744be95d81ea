/*
 * Checks plans from the goal text to the finished step. `parsePlan` is tested alone, and its
 * result then feeds `trackPlan`, which changes the status of those same step objects.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import type { ToolCall } from '../contract/worker-tool.ts'
import { parsePlan } from './parse-plan.ts'
import { trackPlan } from './track-plan.ts'

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue())

/**
 * Joins text and condition with a bar, so that one string shows both.
 */
const steps = (goal: string) =>
  parsePlan(goal).map(({ text, doneWhen }) => (doneWhen ? `${text} | ${doneWhen}` : text))

it.each([
  [
    'Fix login. Plan: 1. Reproduce the crash (done when the test fails). 2. Patch it (keep the API; done: tests pass).',
    ['Reproduce the crash | the test fails', 'Patch it (keep the API) | tests pass'],
  ],
  [
    'Plan:\n1) Read version 2.5 of the notes (all of them)\n2) Write.\n\nReport: 1. what you saw',
    ['Read version 2.5 of the notes (all of them)', 'Write'],
  ],
  [
    'Go. Plan: 1. One. 2. Two. 3. Three. 4. Four. 5. Five. 6. Six. 7. Seven. 8. Eight. 9. Nine. 10. Ten.',
    ['One', 'Two', 'Three', 'Four', 'Five', 'Six', 'Seven', 'Eight'],
  ],
  ['See MyPlan: 1. This 2. That', []],
  ['Make a plan for 2. May', []],
])('reads the steps of the goal %j', (goal, expected) => {
  expect(steps(goal)).toEqual(expected)
})

function track(goal = 'Plan: 1. Read 2. Write 3. Test') {
  // The tracker reads only the id and the steps, so the cast task holds nothing else.
  const task = { id: 'task', planSteps: parsePlan(goal) } as unknown as BackgroundTask
  const call = { markRecorded() {} } as ToolCall
  const plan = trackPlan(task, () => {})
  return {
    plan,
    // Read anew at each call, because the tracker changes the steps in place.
    status: () => task.planSteps!.map((step) => step.status).join(' '),
    begin: (step: unknown) => plan.tools.plan_step!.run({ step }, call),
  }
}

it.each([
  ['Step 2: write the parser.', 'done active pending'],
  ['**Step 3**\nRunning the tests now', 'done done active'],
  ['The notes are read. Moving on to step 2.', 'done active pending'],
  ['Step 2 is done, so now I start step 3.', 'done done active'],
  ['I will come back to this after step 2.', 'pending pending pending'],
  ['Step 9: rest', 'pending pending pending'],
])('moves the plan by the note %j', (note, expected) => {
  const { plan, status } = track()
  plan.note(note)
  expect(status()).toBe(expected)
})

it('reminds a worker that has long not told its step, but not during the last one', async () => {
  const { plan, begin, status } = track()
  // No step is active yet, so even 50 calls bring no reminder.
  expect(plan.nudge(50)).toBeNull()
  // Beginning a step sets the count back to 0. The next 11 calls stay below the limit of 12, and
  // one more reaches it.
  await begin(2)
  expect(plan.nudge(11)).toBeNull()
  expect(plan.nudge(1)).toContain('shows step 2 (Write) in progress')
  await begin(3)
  // Step 3 is the last, so there is no later step to ask about.
  expect(plan.nudge(50)).toBeNull()
  await expect(begin(4)).rejects.toThrow('The plan has 3 steps')
  plan.finished()
  expect(status()).toBe('done done done')
})
