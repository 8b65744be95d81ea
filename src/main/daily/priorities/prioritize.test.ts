import { expect, it } from 'vitest'
import type { HeadsUp } from '../../../shared/daily/meetings.ts'
import type { ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { questionItem, toDoItem } from '../plan/items.ts'
import { createPrioritize, type PrioritizeDeps } from './prioritize.ts'

const NOW = new Date(2026, 2, 3, 9).getTime()
const timeAt = (hour: number, day = 3) => new Date(2026, 2, day, hour).toISOString()

const meetingOf = (title: string, startsAt: string): HeadsUp => ({
  key: title,
  title,
  startsAt,
  line: `${title} starts soon.`,
})
const jobOf = (name: string, given: Partial<ScheduledJob>): ScheduledJob => ({
  id: name,
  name,
  ask: `Do ${name}`,
  trigger: { kind: 'folder', folder: '/in' },
  runs: [],
  failures: 0,
  createdAt: '',
  updatedAt: '',
  paused: false,
  dryRunDone: true,
  confirmed: true,
  askFirst: false,
  ...given,
})
const runOf = (status: 'failed' | 'completed') => ({
  id: 'r',
  taskId: 't',
  status,
  startedAt: '',
  dryRun: false,
  summary: 'The site was down.',
})

const prioritize = (given: Partial<PrioritizeDeps>) =>
  createPrioritize({
    openItems: async () => [],
    headsUps: () => [],
    jobs: () => [],
    now: () => NOW,
    ...given,
  })()

it('is all clear when nothing is open, also when the open work cannot be read', async () => {
  const clear = { ok: true, items: [], headline: 'All clear right now. No urgent tasks queued.' }
  expect(await prioritize({})).toMatchObject(clear)
  expect(await prioritize({ openItems: () => Promise.reject(new Error('no disk')) })).toMatchObject(clear)
})

it('ranks open work, meetings and routines by urgency, and lists each title once', async () => {
  const { headline, items } = await prioritize({
    openItems: async () => [
      toDoItem({ id: '1', text: 'Prep for Standup', stated: true }),
      questionItem({ id: 'q', taskId: 'delegated:1', text: 'May I publish?' }),
      { ...toDoItem({ id: '2', text: 'Tidy the old branch', stated: true }), stale: true },
    ],
    headsUps: () => [meetingOf('Standup', timeAt(8)), meetingOf('Dinner with Ada', timeAt(10))],
    jobs: () => [jobOf('Report', { lastRun: runOf('failed') })],
  })
  expect(items.map(({ title, urgency, bucket, score }) => [title, urgency, bucket, score])).toEqual([
    ['Check failed routine: Report', 'overdue', 'work', 125],
    ['Answer the coding agent that waits for you', 'today', 'work', 100],
    ['Prep for Dinner with Ada', 'today', 'personal', 75],
    ['Prep for Standup', 'today', 'work', 60],
    ['Tidy the old branch', 'upcoming', 'work', 20],
  ])
  expect(headline).toBe('1 overdue and 3 for today. Start with: Check failed routine: Report')
})

it('tells the same work in two projects apart', async () => {
  const push = { ...toDoItem({ id: 'unpushed', text: 'Push 1 commit on main', stated: true }), ask: 'Push' }
  const inProject = (projectName: string) => ({ ...push, projectName, projectId: `path:/${projectName}` })
  const { items } = await prioritize({ openItems: async () => ['blog', 'shop'].map(inProject) })
  expect(items.map(({ title }) => title)).toEqual([
    'Push 1 commit on main in blog',
    'Push 1 commit on main in shop',
  ])
  expect(new Set(items.map(({ id }) => id)).size).toBe(2)
})

it.each<[string, Partial<ScheduledJob>, object | undefined]>([
  [
    'a proposed change of a file, even while paused',
    {
      paused: true,
      pendingFileAction: { kind: 'rename', from: '/in/a.pdf', to: '/in/b.pdf', at: '', runId: '' },
    },
    { title: 'Review proposed rename for Tidy', subtitle: '/in/a.pdf', urgency: 'today', blocking: true },
  ],
  [
    'failures that paused it',
    { paused: true, pausedReason: 'failures' },
    { title: 'Check failed routine: Tidy', urgency: 'overdue' },
  ],
  [
    'a run that is late',
    { nextRun: timeAt(8) },
    { title: 'Routine: Tidy', urgency: 'overdue', ask: 'Do Tidy' },
  ],
  ['a run today', { nextRun: timeAt(23), lastRun: runOf('completed') }, { urgency: 'today' }],
  ['a run tomorrow', { nextRun: timeAt(1, 4) }, { urgency: 'upcoming' }],
  ['a pause of the user', { paused: true, nextRun: timeAt(10) }, undefined],
])('lists a routine with %s', async (_case, given, expected) => {
  const { items, headline } = await prioritize({ jobs: () => [jobOf('Tidy', given)] })
  if (!expected) return expect(items).toEqual([])
  expect(items).toEqual([expect.objectContaining(expected)])
  if (items[0]?.urgency === 'today') expect(headline).toMatch(/^1 prioritized task ready\. Start with: /)
})
