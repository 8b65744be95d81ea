/*
 * Builds the gallery samples of background tasks, as lists and as the page of a single task.
 * `task` fills in times and a goal, and `fix` adds the story that many of them share: a failing
 * test in a shop, mended in a copy of its folder. `STATES` has one task for each situation, and
 * the samples pick from it. `showing` starts with the click that leads to the tasks, and `page`
 * adds the click on the task itself.
 */
import { sampleStep, sampleTask } from '../../../src/renderer/island/tasks/task.testing.ts'
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import type { BackgroundTask } from '../../../src/shared/tasks/task.ts'
import type { Sample } from './sample.ts'

const { background } = IPC_DOMAIN
/**
 * Counts back from the call. The constants below call it while the module loads, so their times
 * are as old as the module.
 */
const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
/**
 * The title serves as the goal unless `fields` has its own. `page` finds a task by its goal, so a
 * task shown that way needs one of the two.
 */
const task = (fields: Partial<BackgroundTask>) =>
  sampleTask({ createdAt: ago(4), updatedAt: ago(0), goal: fields.title, ...fields })

/**
 * The step fails on any exit code but 0. The process inside the JSON counts as stopped either way,
 * so only `exitCode` tells the two outcomes apart there.
 */
const run = (line: string, exitCode: number, output = '') =>
  sampleStep(`run command ${line}`, 'run_command', {
    status: exitCode === 0 ? 'completed' : 'failed',
    exitCode,
    output: JSON.stringify({ kind: 'process', title: line, status: 'stopped', exitCode, output }),
  })

/**
 * The story up to the fix: the test fails, the files are read, one is written. `DONE` appends the
 * run that passes.
 */
const STEPS = [
  run('npm test', 1, '1 of 14 tests failed'),
  sampleStep('search', 'search'),
  sampleStep('Read src/cart/totals.ts', 'read_file'),
  sampleStep('Read src/cart/tax.ts', 'read_file'),
  sampleStep('Write src/cart/totals.ts', 'write_file'),
]

/**
 * The change that `RESULT` describes: the tax is added once instead of twice. The space before the
 * unchanged lines is part of the diff format and has to stay.
 */
const DIFF = `diff --git a/src/cart/totals.ts b/src/cart/totals.ts
--- a/src/cart/totals.ts
+++ b/src/cart/totals.ts
@@ -8,6 +8,6 @@ export function total(items: Item[], coupon: number) {
   const net = sum(items) - coupon
-  return withTax(withTax(net))
+  return withTax(net)
 }
`

/**
 * Mixes inline code, a relative link, a list and raw HTML, to show how a summary is rendered.
 */
const RESULT = `I fixed the failing test. \`total\` in [totals.ts](src/cart/totals.ts) added the tax twice:

- it now adds it **once**
- the 14 tests pass

<b>Nothing else</b> was changed.`

/**
 * The task works in a folder of its own, apart from the `source` it was copied from. It has spent
 * 0.62 of at most 5 dollars.
 */
const COPY: Partial<BackgroundTask> = {
  workspacePath: '/Users/ada/Library/tasks/1/checkout',
  resultPath: '/Users/ada/Library/tasks/1/checkout',
  workspaceContract: {
    kind: 'git',
    source: '/Users/ada/code/shop',
    includesUncommitted: true,
    dependencies: 'linked',
  },
  budget: { maxCostUsd: 5 },
  usage: { costUsd: 0.62 },
}

/**
 * `fields` replaces whole values: `limit` swaps the entire `usage`, and `DONE` has to repeat
 * `STEPS` to keep them.
 */
const fix = (fields: Partial<BackgroundTask>) =>
  task({
    title: 'Fix the failing test',
    goal: 'Fix the failing test in shop, and tell me what was wrong',
    ...COPY,
    steps: STEPS,
    ...fields,
  })

/**
 * Shared by `review`, `conflict` and `applied`, which differ in what became of the proposed
 * changes.
 */
const DONE: Partial<BackgroundTask> = {
  status: 'completed',
  summary: RESULT,
  steps: [...STEPS, run('npm test', 0, '14 of 14 tests passed')],
  workspaceChanges: true,
  outcome: 'proposed',
}

/**
 * The tasks set no id here, so a sample that shows several has to give each its own. The key
 * serves as the id where all are shown. In `limit`, 5.02 dollars are spent, just over the 5 from
 * `COPY`.
 */
const STATES: Record<string, BackgroundTask> = {
  running: fix({ activity: 'Running npm test' }),
  starting: task({ title: 'Fix the failing test' }),
  planned: fix({
    activity: 'Reading src/cart/tax.ts',
    planSteps: [
      { text: 'Find out why the test fails', status: 'done' },
      { text: 'Mend the totals', doneWhen: 'all tests pass', status: 'active' },
      { text: 'Write down what was wrong', status: 'pending' },
    ],
    resources: [{ id: 'p', kind: 'process', title: 'npm run dev', status: 'running' }],
  }),
  asks: fix({
    status: 'waiting_for_input',
    question: 'Should the tax be rounded for each line, or once for the whole order?',
  }),
  command: fix({
    status: 'waiting_for_input',
    question: 'May I run `npm publish --access public`?',
    heldCommand: {
      key: 'k',
      command: 'npm publish --access public',
      reason: 'publishes the package',
      verdict: 'ask',
    },
  }),
  limit: fix({ status: 'paused', budgetStop: { kind: 'paused' }, usage: { costUsd: 5.02 } }),
  interrupted: fix({
    status: 'paused',
    summary: 'Paused when Jarn stopped. Resume to go on.',
    outcome: 'uncertain',
    recovery: {
      required: true,
      calls: [{ id: 'c', name: 'run_command', label: 'run_command npm run build' }],
    },
  }),
  failed: fix({
    status: 'failed',
    error: 'The disk is full. Free some space and try again.',
    outcome: 'failed',
  }),
  review: fix(DONE),
  conflict: fix({
    ...DONE,
    applyConflict: {
      files: [
        { path: 'src/cart/totals.ts', yours: '  return round(withTax(net))', task: '  return withTax(net)' },
      ],
    },
  }),
  applied: fix({ ...DONE, applied: true, outcome: 'applied' }),
  web: task({
    title: 'Compare three standing desks',
    surface: 'web',
    projectName: '',
    searches: [
      {
        id: 's',
        query: 'standing desks under 500 dollars',
        engine: 'exa',
        sourceUrl: '',
        status: 'completed',
        startedAt: ago(1),
        results: ['larkspur', 'birch', 'alder', 'rowan'].map((name) => ({
          title: `The ${name} desk, tested for a year`,
          url: `https://www.${name}.example/desk`,
        })),
      },
    ],
  }),
}

/**
 * Index 4 waits for an answer, 6 to 13 are queued, and 14 to 29 are completed, last updated 14 to
 * 29 hours ago. The other five keep the default status. A condition that is false spreads nothing.
 */
const MANY = Array.from({ length: 30 }, (_, index) =>
  task({
    id: `many ${index}`,
    projectPath: `/Users/ada/code/${['shop', 'billing', 'docs'][index % 3]}`,
    projectName: ['shop', 'billing', 'docs'][index % 3],
    title: ['Fix the failing test', 'Update the packages', 'Write the release notes'][index % 3],
    ...(index === 4 && {
      status: 'waiting_for_input',
      question: 'Which of the two databases holds the orders?',
    }),
    ...(index > 5 && index < 14 && { status: 'queued' }),
    ...(index >= 14 && {
      status: 'completed',
      summary: 'Updated 12 packages. All tests pass.',
      updatedAt: ago(index * 60),
    }),
  }),
)

const showing = (tasks: BackgroundTask[], ...clicks: string[]): Sample => ({
  tasks,
  clicks: ['[data-tour="live"]', ...clicks],
})
/**
 * Matches a title that starts with the goal, and leaves out the element whose label ends in `Open
 * tasks`. The goal goes into the selector as it is, so it must not contain a double quote.
 */
const page = (state: BackgroundTask, ...clicks: string[]) =>
  showing([state], `[title^="${state.goal}"]:not([aria-label$="Open tasks"])`, ...clicks)

/**
 * The two finished tasks get their index as id, and the click on `summary` comes after the one
 * that opens the list. Samples with a diff add it beside the result of `page`, as `showing` sets
 * only tasks and clicks.
 */
export const TASKS: Record<string, Sample> = {
  'tasks one': showing([STATES.running!]),
  'tasks every state': showing(Object.entries(STATES).map(([id, state]) => ({ ...state, id }))),
  'tasks thirty': showing(MANY),
  'tasks finished': showing(
    [fix({ ...DONE, outcome: 'verified', applied: true, verification: { at: ago(1) } }), STATES.failed!].map(
      (state, index) => ({ ...state, id: String(index) }),
    ),
    'summary',
  ),
  'task planned': page(STATES.planned!),
  'task command': page(STATES.command!),
  'task spending limit': page(STATES.limit!),
  'task interrupted': page(STATES.interrupted!),
  'task conflict': { ...page(STATES.conflict!), diff: DIFF },
  'task web': page(STATES.web!),
  'task diff': { ...page(STATES.review!), diff: DIFF },
  'task cleared': {
    ...page(STATES.conflict!, 'article > div:last-child > button:last-of-type'),
    diff: DIFF,
    // The last click of this sample is on the last button of the article. The answer is registered
    // beforehand, so it is there when the page asks to dismiss the task.
    events: (main) =>
      main.answer(background, 'jarn:backgroundTasks:dismiss', () => {
        // Sends the task with the time it was dismissed before the call returns, so the update
        // reaches the page first. The list has one entry because the sample shows one task.
        main.emit(background, 'jarn:backgroundTasks:update', [{ ...STATES.conflict!, dismissedAt: ago(0) }])
        return true
      }),
  },
}
