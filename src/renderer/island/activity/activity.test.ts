/*
 * Fixes the wording and the order of what the activity list shows: which session a tool belongs
 * to, how projects, steps and ages are named, and what calls for attention. Times count back from
 * one fixed moment, so the results don't depend on the clock.
 */
import { expect, it } from 'vitest'
import type { AgentSession, RunningTool } from '../../../shared/coding/live-work.ts'
import { sampleSession } from '../../../shared/coding/session.testing.ts'
import type { BackgroundTask, TaskCrewLink } from '../../../shared/tasks/task.ts'
import { sampleTask } from '../tasks/task.testing.ts'
import { attentionCallFor, attentionItems } from './attention.ts'
import { foldRunningTools, projectLabels, relativeTime, sessionActivityLine } from './sessions.ts'
import { friendlyStep } from './steps.ts'

const NOW = Date.parse('2026-03-02T12:00:00Z')
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString()

const session = (sessionId: string, fields: Partial<AgentSession> = {}) =>
  sampleSession({ sessionId, agent: 'codex', ...fields })

const task = (id: string, fields: Partial<BackgroundTask> = {}) =>
  sampleTask({ id, createdAt: ago(5), updatedAt: ago(1), ...fields })

// The session 'elsewhere' is the newest but runs in another app, so the tool goes to 'new', the
// newer of the two that are left.
it('places a tool under the newest session of its folder that runs in the same terminal app', () => {
  const tool = (projectPath: string) => ({ projectPath, hostApp: 'Terminal' }) as RunningTool
  const sessions = [
    session('old'),
    session('new', { updatedAt: 2 }),
    session('elsewhere', { updatedAt: 3, hostApp: 'iTerm' }),
  ]
  // The second path begins with the same letters as a folder named shop but isn't inside it, so a
  // plain prefix comparison would fail here.
  const [inside, beside] = [tool('/code/shop/web'), tool('/code/shop-admin')]
  expect(foldRunningTools(sessions, [inside, beside])).toEqual({
    tools: [beside],
    hosted: new Map([['new', [inside]]]),
  })
})

// The second case has one folder written with and without a closing slash, which is no clash, so
// the parent folder isn't added.
it('adds the parent folder only to projects whose names clash', () => {
  const labels = (...paths: string[]) => [
    ...projectLabels(paths.map((path, index) => session(`${index}`, { projectPath: path }))).values(),
  ]
  expect(labels('/office/shop', '/home/shop')).toEqual(['office/shop', 'home/shop'])
  expect(labels('/office/shop', '/office/shop/')).toEqual(['shop', 'shop'])
})

// After "Bash", a description is kept as it stands, while a command line is replaced by a general
// phrase.
it.each([
  ['Edit src/cart/totals.ts', 'Edited totals.ts'],
  ['Bash Run the tests', 'Run the tests'],
  ['Bash npm test -- cart', 'Ran a command'],
  ['mcp__google-drive__list_files reports', 'Used Google Drive'],
  ['Said "all done"', 'all done'],
  ['Note: two left', 'Note: two left'],
  ['Thinking', 'Thinking'],
])('words the tool line %j as %j', (line, step) => {
  expect(friendlyStep(line)).toBe(step)
})

// The last two cases settle which source wins: a session that waits without a question shows its
// tool, and a working session shows its latest activity line before its tool.
it.each<[Partial<AgentSession>, string]>([
  [{}, 'Done: Result ready'],
  [
    { doneSummary: '## Fixed\n- the **tax** in `totals.ts`\n```\ncode\n```' },
    'Done: Fixed: the tax in totals.ts',
  ],
  [{ state: 'awaiting_input', question: { text: 'Go on?', options: [] } }, 'Needs you: Go on?'],
  [{ state: 'awaiting_input', currentTool: 'Read a/b.ts' }, 'Reading b.ts'],
  [
    { state: 'working', currentTool: 'Read b.ts', recentActivity: [{ at: 1, line: 'now the tests' }] },
    'now the tests',
  ],
])('words the activity of session %#', (fields, line) => {
  expect(sessionActivityLine(session('one', fields))).toBe(line)
})

// Units are cut off and not rounded: 90 minutes are 1h and 49 hours are 2d. A time 5 seconds ahead
// still reads as just now, and a time of 0 gives no words.
it('words ages in whole units', () => {
  const ages = [-5, 59, 60, 90 * 60, 49 * 3600].map((seconds) => relativeTime(NOW - seconds * 1000, NOW))
  expect([...ages, relativeTime(0)]).toEqual(['just now', 'just now', '1m ago', '1h ago', '2d ago', ''])
})

// Left out are the session Jarn hosts, the failed task, the one silent for 600 minutes and the
// interrupted one.
it('lists what waits first, counts a crew once, and leaves out what is not live', () => {
  const crew = { crewId: 'crew' } as TaskCrewLink
  const items = attentionItems(
    [
      session('finished'),
      session('own', { hostedByJarn: true }),
      session('asks', { state: 'awaiting_input' }),
    ],
    [
      task('alone'),
      task('lead', { crew }),
      task('worker', { crew, status: 'waiting_for_input' }),
      task('failed', { status: 'failed' }),
      task('silent', { updatedAt: ago(600) }),
      task('interrupted', {
        status: 'paused',
        execution: { mode: 'local-background', recoverable: true, interruptedAt: ago(1) },
      }),
    ],
    NOW,
  )
  // The crew appears under its first task, 'lead', but waits because its worker does. The worker
  // is the one child.
  expect(items.map(({ id, why, children }) => [id, why, children])).toEqual([
    ['lead', 'waiting', 1],
    ['asks', 'waiting', undefined],
    ['alone', 'working', undefined],
    ['finished', 'finished', undefined],
  ])
})

// The id 'gone' has no session and 'busy' is working, so the call passes over both and names
// 'done'.
it('calls for the first known session that is not working', () => {
  const call = attentionCallFor(
    ['gone', 'busy', 'done'],
    [session('done'), session('busy', { state: 'working' })],
  )
  expect(call).toEqual({
    sessionId: 'done',
    name: 'shop',
    status: 'finished',
    summary: 'Result ready',
    mark: 'Codex',
  })
})
