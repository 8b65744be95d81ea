/*
 * Checks how values that a worker reports in JARN_VALUE lines are handed over, cut from its answer
 * and later purged from the task's record. A test first announces the expected names, then passes
 * an answer to take, then purges a record. The collector keeps what it has seen per task id, so a
 * new one stands for a restart.
 */
import { expect, it, vi } from 'vitest'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { createCollectedValues } from './collected-values.ts'

const recordWith = (fields: object) =>
  ({ id: 'task', status: 'completed', steps: [], ...fields }) as unknown as BackgroundTask

/**
 * The names must be announced before the answer is taken, or the callback has nobody to serve. The
 * result holds the cleaned answer as text.
 */
function collect(answer: string, names = ['API_KEY']) {
  const values = createCollectedValues()
  const take = vi.fn()
  values.expect('task', { names, take })
  return { values, take, text: values.take('task', answer) }
}

// Quotes, list marks and bold around the line are tolerated, and the first of two values wins. A
// name that was not asked for is still masked in the text but not handed over, and "N/A" or "none"
// counts as no value.
it.each([
  ["Done.\nJARN_VALUE API_KEY='sk-12\"34'\n", { API_KEY: 'sk-12"34' }, 'Done.'],
  [
    'The key sk-1234 is there.\n\nJARN_VALUE API_KEY=sk-1234',
    { API_KEY: 'sk-1234' },
    'The key [collected] is there.',
  ],
  ['Done.\n- `JARN_VALUE API_KEY=sk-1234`\n', { API_KEY: 'sk-1234' }, 'Done.'],
  ['**JARN_VALUE API_KEY = sk_1234**', { API_KEY: 'sk_1234' }, ''],
  ['Found abc.\nJARN_VALUE API_KEY=abc', { API_KEY: 'abc' }, 'Found abc.'],
  ['JARN_VALUE API_KEY=first\nJARN_VALUE API_KEY=second\nEnd.', { API_KEY: 'first' }, 'End.'],
  ['Other sk-9876.\nJARN_VALUE OTHER=sk-9876', undefined, 'Other [collected].'],
  ['No key.\nJARN_VALUE API_KEY=N/A', undefined, 'No key.'],
  ['No key.\nJARN_VALUE API_KEY=none (not shown)', undefined, 'No key.'],
])('takes the values out of the answer %j', (answer, taken, text) => {
  const result = collect(answer)
  expect(result.text).toBe(text)
  expect(result.take.mock.calls).toEqual(taken ? [[taken]] : [])
})

it('removes a value from the record in every form in which a command may have shown it', () => {
  // The quote, slash and plus make the JSON, URL and Base64 forms differ from the plain text, so
  // each form needs its own replacement.
  const secret = 'k"none/1+2'
  const { values } = collect(`JARN_VALUE API_KEY=${secret}`)
  const forms = [secret, JSON.stringify({ secret }), encodeURIComponent(secret), btoa(secret)]
  const task = recordWith({ summary: `Key ${secret}`, steps: forms.map((output) => ({ output })) })
  expect(values.purgeCollectedValues(task)).toBe(true)
  expect(task.summary).toBe('Key [redacted]')
  expect(task.steps.map(({ output }) => output)).toEqual([
    '[redacted]',
    '{"secret":"[redacted]"}',
    '[redacted]',
    '[redacted]',
  ])
})

it('removes the values of every answer, and leaves alone what the application finds the task by', () => {
  const { values } = collect('JARN_VALUE API_KEY=shop')
  values.take('task', 'JARN_VALUE OTHER=2026')
  // Both fields contain a collected value, "shop" and "2026". Replacing them there would break the
  // lookup of the task, so they must come through unchanged.
  const own = { projectPath: '/code/shop', createdAt: '2026-05-01' }
  const task = recordWith({ ...own, summary: 'shop 2026' })
  values.purgeCollectedValues(task)
  expect(task).toMatchObject({ ...own, summary: '[redacted] [redacted]' })
})

it('waits for the values over a question, and after a restart still keeps them out of the answer', () => {
  const values = createCollectedValues()
  values.expect('task', { names: ['API_KEY'], take() {} })
  const task = recordWith({
    collectsValues: true,
    status: 'waiting_for_input',
    steps: [{ output: 'sk-1234' }],
  })
  // A task that waits for an answer may still need its steps, so nothing is purged yet.
  expect(values.purgeCollectedValues(task)).toBe(false)
  // Nothing was reported, but the worker's folder and its steps may hold what it has read.
  task.status = 'completed'
  // The order matters: the first purge empties the output, and the second finds nothing left to
  // do.
  expect([
    values.purgeCollectedValues(task),
    task.steps[0]!.output,
    values.purgeCollectedValues(task),
  ]).toEqual([true, '', false])
  const dismissed = { collectsValues: true, status: 'failed', dismissedAt: '2026-05-01' }
  expect(createCollectedValues().purgeCollectedValues(recordWith(dismissed))).toBe(true)

  const restarted = createCollectedValues()
  // This collector was never told which names to expect, yet the line must not reach the user.
  expect(restarted.take('task', 'Done.\nJARN_VALUE API_KEY=sk-1234')).toBe('Done.')
  expect(restarted.purgeCollectedValues(recordWith({}))).toBe(true)
})
