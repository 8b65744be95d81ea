/*
 * Pins down what the task list of the island shows: which tasks are listed and grouped, and the
 * words, steps, evidence and main action of each. Tasks come from sampleTask with a few fields
 * replaced, so a case names just what matters to it, and the results are compared as plain values.
 * Times are offsets from one fixed moment that is passed in where a function takes the present
 * time, which keeps the queue and expiry cases independent of the real clock.
 */
import { expect, it } from 'vitest'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { sampleStep, sampleTask } from '../task.testing.ts'
import { backgroundTaskCardFacts, backgroundTaskPrimaryAction } from './card-facts.ts'
import { backgroundTaskEvidence } from './evidence.ts'
import { createJustFinishedTracker, JUST_FINISHED_MS } from './just-finished.ts'
import { backgroundTaskViews, groupBackgroundTasks } from './lists.ts'
import { backgroundTaskLabel, backgroundTaskNowLine, backgroundTaskTone } from './status.ts'
import { backgroundTaskPlanRows, backgroundTaskStepsView } from './steps.ts'
import { backgroundTaskHeadline, backgroundTaskTitle } from './titles.ts'
import {
  backgroundTaskQueuedBehind,
  backgroundTaskQueueRecheckAt,
  backgroundTaskWaitLine,
  QUEUE_GRACE_MS,
} from './waiting.ts'

const NOW = Date.parse('2026-03-02T12:00:00Z')
/**
 * Negative offsets lie in the past: at(-9) is nine milliseconds before NOW, older than at(-5).
 */
const at = (ms: number) => new Date(NOW + ms).toISOString()
type Fields = Partial<BackgroundTask>

it('lists the newest row of each task, and keeps a result to review in the live list', () => {
  // Both rows of "twice" have the same update time. On a tie the later row in the array wins, so
  // the failed one is kept and the task lands among the finished.
  const rows = [
    sampleTask({ id: 'old', createdAt: at(-9) }),
    sampleTask({ id: 'review', status: 'completed', workspaceChanges: true, createdAt: at(-5) }),
    sampleTask({ id: 'twice', updatedAt: at(-1) }),
    sampleTask({ id: 'twice', updatedAt: at(-1), status: 'failed', outcome: 'uncertain' }),
    sampleTask({ id: 'cleared', dismissedAt: at(0), updatedAt: at(-9) }),
  ]
  // Active tasks are sorted by creation, so "review" at -5 precedes "old" at -9. Finished ones are
  // sorted by their last update, -1 before -9.
  const { active, finished } = backgroundTaskViews(rows)
  expect([active, finished].map((list) => list.map(({ id }) => id))).toEqual([
    ['review', 'old'],
    ['twice', 'cleared'],
  ])
})

it('groups tasks by folder, but not those on the web or without a folder', () => {
  const task = (id: string, projectPath: string, surface?: 'web') => ({ id, projectPath, surface })
  const groups = groupBackgroundTasks([
    task('a', '/shop'),
    task('b', '/shop', 'web'),
    task('c', ''),
    task('d', '/shop/'),
    task('e', ''),
  ])
  // The trailing slash of "/shop/" is ignored, which joins d to a. Task b has the same folder but
  // is on the web, and c and e have no folder, so these three fall back to their own ids as keys.
  expect(groups.map((group) => group.map(({ id }) => id).join(''))).toEqual(['ad', 'b', 'c', 'e'])
})

// The columns are the case name, the replaced fields, then the expected label, tone and line. The
// paused rows cover the order of choice: a budget stop wins over the error text, and an error that
// already begins with "Paused" is not put after a second "Paused:".
it.each<[string, Fields, string, string, string]>([
  ['starts', {}, 'Starting', 'starting', 'Starting…'],
  [
    'works',
    { steps: [sampleStep('run command npm test', 'run_command')] },
    'Working',
    'working',
    'Ran npm test',
  ],
  ['says what it does', { activity: 'Running npm test' }, 'Working', 'working', 'Running npm test'],
  ['has a proposal', { status: 'completed', workspaceChanges: true }, 'Ready for review', 'needs', 'Done'],
  ['reached a part of it', { status: 'completed', success: 'partial' }, 'Not finished', 'needs', 'Done'],
  [
    'fails, though unsure',
    { status: 'failed', outcome: 'uncertain', error: 'No disk. Free some.' },
    'Failed',
    'failed',
    'No disk. Free some.',
  ],
  [
    'holds a command',
    {
      status: 'waiting_for_input',
      question: 'Okay?',
      heldCommand: { key: '', command: 'npm publish', reason: '', verdict: 'ask' },
    },
    'Needs your input',
    'needs',
    'Wants your okay to run npm publish',
  ],
  [
    'was paused by the user',
    { status: 'paused', summary: 'Paused', error: 'Paused at noon.' },
    'Paused',
    'paused',
    'Paused. Resume when you are ready.',
  ],
  [
    'paused for a reason',
    { status: 'paused', error: 'The service is down today. Try later on.' },
    'Paused',
    'paused',
    'Paused: The service is down today.',
  ],
  [
    'reached its limit',
    { status: 'paused', error: 'x', budgetStop: { kind: 'paused' } },
    'Paused',
    'paused',
    'Paused at its spending safety net',
  ],
])('words a task that %s', (_, fields, label, tone, line) => {
  // The summary "Starting" counts as a startup text, so a running task reads as starting until a
  // step or an activity is there.
  const task = sampleTask({ summary: 'Starting', ...fields })
  const words = [backgroundTaskLabel(task), backgroundTaskTone(task), backgroundTaskNowLine(task)]
  // A completed task takes its line from the summary, which is "Starting" here, so those rows are
  // compared with that and not with the last column.
  expect(words).toEqual([label, tone, fields.status === 'completed' ? 'Starting' : line])
})

it('says why a queued task waits, and when to look again', () => {
  // The update time is set to NOW because the waiting checks below measure from it.
  const queued = (fields: Fields = {}) =>
    sampleTask({ id: 'queued', status: 'queued', updatedAt: at(0), ...fields })
  const running = sampleTask({ id: 'one', projectPath: '/Users/ada/code/shop/web', projectName: 'web' })
  expect(backgroundTaskWaitLine(queued(), [running], NOW)).toBe(
    'Waits for “Fix the failing test”, which works in web',
  )

  // Three running tasks in other folders hold the queued one back; the check after it shows that
  // two of them do not.
  const elsewhere = ['a', 'b', 'c'].map((id) => sampleTask({ id, projectPath: `/${id}` }))
  expect(backgroundTaskWaitLine(queued(), elsewhere, NOW)).toBe('Waits until one of 3 running tasks ends')
  expect(backgroundTaskQueuedBehind(queued(), elsewhere.slice(1))).toEqual([])

  // A task of the same crew does not count as being ahead in the queue, while one of another crew
  // does.
  const crew = (crewId: string, id: string): Fields => ({ id, crew: { crewId } as BackgroundTask['crew'] })
  const mate = sampleTask(crew('one', 'mate'))
  const stranger = sampleTask(crew('two', 'stranger'))
  const behind = backgroundTaskQueuedBehind(queued(crew('one', 'queued')), [mate, stranger])
  expect(behind.map(({ id }) => id)).toEqual(['stranger'])

  // At NOW the recheck is due after the grace period plus 50 ms. Once that moment has come there
  // is nothing left to schedule, hence null.
  const due = NOW + QUEUE_GRACE_MS + 50
  expect(backgroundTaskQueueRecheckAt([queued()], NOW)).toBe(due)
  expect(backgroundTaskQueueRecheckAt([queued()], due)).toBeNull()
  // No other task is passed, so the passing of time alone turns "Starting" into "Waiting".
  expect(backgroundTaskLabel(queued(), [], NOW)).toBe('Starting')
  expect(backgroundTaskLabel(queued(), [], due)).toBe('Waiting')
})

it('merges repeated steps and adds a row for what happens now', () => {
  const read = sampleStep('Read a.ts', 'read_file')
  const failed = sampleStep('run command npm test', 'run_command', { status: 'failed' })
  // The two equal reads share one row, yet the counter says 2 because it counts steps, not rows. A
  // failed step is not counted as done, and since no row is running, the "now" row is added.
  const view = backgroundTaskStepsView(sampleTask({ steps: [read, read, failed] }))
  expect(view).toEqual({
    title: 'Steps so far',
    counter: '2 done',
    rows: [
      { id: '0', label: 'Read a.ts (2)', status: 'done' },
      { id: '1', label: 'Ran npm test', status: 'failed' },
      { id: 'now', label: 'Working on the next step', status: 'running' },
    ],
  })
  // A coding agent gets no view even when it has steps, whereas another running task without steps
  // gets a note.
  expect(backgroundTaskStepsView(sampleTask({ provider: 'claude', steps: [read] }))).toBeUndefined()
  expect(backgroundTaskStepsView(sampleTask())?.note).toMatch(/^Starting\. Steps aren't known yet/)
})

it('marks the active step of the plan by the state of the task', () => {
  const planSteps: BackgroundTask['planSteps'] = [
    { text: 'Read', status: 'done' },
    { text: 'Mend', doneWhen: 'the tests pass', status: 'active' },
  ]
  // Only the second plan step is active, so index 1 is the row that follows the state of the task.
  const statuses = (['running', 'waiting_for_input', 'paused', 'failed'] as const).map(
    (status) => backgroundTaskPlanRows(sampleTask({ status, planSteps }))?.[1]?.status,
  )
  expect(statuses).toEqual(['running', 'needs_you', 'queued', 'failed'])
})

// A request that doesn't continue the title leaves it as it is, as in the second row. The third
// has 62 characters, more than the 60 passed below, and is cut after a whole word, giving 58 with
// the ellipsis. The last row brings its own title; the others use the default.
it.each([
  ['please fix the login page on staging. Then deploy it.', 'Fix the login page on staging'],
  ['look at the shop', 'Fix the login page'],
  [
    'fix the login page for the people who use the old address with',
    'Fix the login page for the people who use the old address…',
  ],
  ['fix the login page, i think it is broken please', 'Fix the login page, I think it is broken'],
  ['otwórz stronę i zapisz ją', 'Otwórz stronę i zapisz ją', 'Otwórz stronę'],
])('grows the title with the words of the request %j', (goal, headline, title = 'Fix the login page') => {
  expect(backgroundTaskHeadline(sampleTask({ title, goal }), 60)).toBe(headline)
})

it('names a task without a title of its own by its request, without the path of the project', () => {
  // The title "Background task" counts as none, so the request is used, with the path shortened to
  // its last folder.
  const goal = 'Update the packages in /Users/ada/code/shop'
  expect(backgroundTaskTitle(sampleTask({ title: 'Background task', goal }))).toBe(
    'Update the packages in shop',
  )
})

it('shows what was run, with the latest result of each command', () => {
  // The record has no id, so runs made here are matched by their title.
  const run = (title: string, exitCode: number, output = '') =>
    sampleStep('terminal', 'terminal', {
      output: JSON.stringify({ kind: 'process', title, status: 'stopped', exitCode, output }),
    })
  // Low stands before high and moderate is zero, to show that the line sorts by severity and omits
  // empty levels.
  const audit = JSON.stringify({ metadata: { vulnerabilities: { total: 3, low: 2, high: 1, moderate: 0 } } })
  const page = sampleStep('browser open', 'browser', {
    status: 'failed',
    output: '{"url":"https://shop.example/cart"}',
  })
  // Seven steps leave four items: mkdir is trivial, the two npm test runs merge, and the last
  // output is too long to be parsed.
  const steps = [
    run('npm test', 1, '2 tests failed\nmore'),
    run('mkdir out', 0),
    run('npm audit --json', 1, audit),
    run('npm test', 0, '5 tests passed'),
    page,
    sampleStep('Installing the dependencies', 'npm install', {
      output: '\nadded 1 package in 2s\n',
      exitCode: 0,
    }),
    sampleStep('x', 'terminal', { output: `{"kind":"process","title":"${'x'.repeat(200_000)}"}` }),
  ]
  // The result of the second npm test run stands first, because overwriting a Map entry keeps its
  // original position.
  expect(backgroundTaskEvidence({ steps })).toEqual([
    { label: 'npm test', detail: '5 tests passed · Exit 0', warning: false },
    { label: 'npm audit --json', detail: '3 vulnerabilities (1 high, 2 low) · Exit 1', warning: true },
    { label: 'shop.example/cart', detail: 'Browser request failed', warning: true },
    { label: 'npm install', detail: 'added 1 package in 2s · Exit 0', warning: false },
  ])
})

const DONE: Fields = { status: 'completed', resultPath: '/r', workspacePath: '/w' }

// An undefined label means that no main action is offered. Among the completed rows, changes to
// review come before a report, and an applied result asks for the check until a verification is
// there.
it.each<[Fields, string | undefined]>([
  [{ status: 'queued' }, 'Pause task'],
  [{ status: 'running', provider: 'codex' }, undefined],
  [{ status: 'paused' }, 'Resume'],
  [{ status: 'paused', recovery: { required: true, calls: [] } }, undefined],
  [{ status: 'failed' }, 'Try again'],
  [{ status: 'failed', kind: 'commands' }, undefined],
  [{ ...DONE, applied: true }, 'I checked that the problem is fixed'],
  [{ ...DONE, applied: true, verification: { at: '' } }, 'Open results folder'],
  [{ ...DONE, reportPath: '/r.md', workspaceChanges: false }, 'Open report'],
  [{ ...DONE, reportPath: '/r.md', workspaceChanges: true }, 'Review changes'],
  [DONE, 'Check changes'],
  [{ ...DONE, workspaceChanges: false }, 'Open results folder'],
])('offers for %j: %s', (fields, label) => {
  expect(backgroundTaskPrimaryAction(sampleTask(fields))?.label).toBe(label)
})

it('words the share of the budget', () => {
  // Against a budget of 5, a cost of 0.01 is 0.2% and reads "under 1%" instead of 0%, 2 is 40%,
  // and 7 would be 140% but stops at 100%.
  const shares = [0, 0.01, 2, 7].map(
    (costUsd) =>
      backgroundTaskCardFacts(sampleTask({ usage: { costUsd }, budget: { maxCostUsd: 5 } })).budget,
  )
  expect(shares.map((share) => share?.replace(' of its budget used', ''))).toEqual([
    '0%',
    'under 1%',
    '40%',
    '100%',
  ])
})

it('keeps a task that was seen running for a while after it has completed', () => {
  const tracker = createJustFinishedTracker()
  const rows = (status: BackgroundTask['status']) => [
    sampleTask({ id: 'seen', status }),
    sampleTask({ id: 'was over', status: 'completed' }),
  ]
  // The first call must see the task running, otherwise its completion leaves no mark. "was over"
  // is never seen active and so never appears.
  tracker.observe(rows('running'), NOW)
  tracker.observe(rows('completed'), NOW)
  expect(tracker.ids(NOW + JUST_FINISHED_MS - 1)).toEqual(['seen'])
  expect(tracker.nextExpiry(NOW)).toBe(NOW + JUST_FINISHED_MS)
  // The end is exclusive: the mark still holds one millisecond earlier and is gone at exactly
  // 60,000 ms.
  expect(tracker.ids(NOW + JUST_FINISHED_MS)).toEqual([])
})
