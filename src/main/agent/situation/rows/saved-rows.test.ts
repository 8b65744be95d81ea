/*
 * Checks the lines that tell the planner about saved workspaces, jobs and timers: their wording,
 * how much of a long text is kept, and which jobs remain when there are many.
 */
import { expect, it } from 'vitest'
import type { ScheduledJob } from '../../../../shared/daily/scheduled-job.ts'
import { savedRows } from './saved-rows.ts'

it('tells the whole task, the state and the last result of each job, and when each timer ends', () => {
  // Local time, 8:00 on March 10, so the timer due a minute later reads 8:01 AM in whatever zone
  // the test runs.
  const now = new Date(2026, 2, 10, 8).getTime()
  // Both long texts end in words that the pattern below looks for, so cutting either would fail.
  // The summary's line breaks must come out as " / ".
  const job = {
    name: 'Mail summary',
    ask: `summarize my mail, ${'and the news, '.repeat(20)}and the weather`,
    trigger: { kind: 'clock', schedule: { kind: 'daily', hour: 9, minute: 0 } },
    confirmed: true,
    paused: false,
    lastRun: { status: 'failed', summary: `Two mails:\n${'Ben wrote. '.repeat(100)}\nMara wrote.` },
  } as unknown as ScheduledJob
  const timer = { id: 't', label: 'tea', durationMs: 60_000, createdAt: now, dueAt: now + 60_000 }
  const rows = savedRows({ workspaces: [{ name: 'Trip to Oslo' }], jobs: [job], timers: [timer] }, now)
  expect(rows).toEqual([
    'workspace "Trip to Oslo"',
    expect.stringMatching(
      /^job "Mail summary": .*9.*, on; its task: summarize .* and the weather; last run failed: Two mails: \/ .* Mara wrote\.$/,
    ),
    '1 minute timer for tea: at 8:01 AM',
  ])
})

it('names the latest of many jobs', () => {
  const trigger = { kind: 'clock', schedule: { kind: 'daily', hour: 9, minute: 0 } }
  // Only 12 jobs get a row, so Job 8 to Job 19 should remain.
  const jobs = Array.from(
    { length: 20 },
    (_, n) => ({ name: `Job ${n}`, trigger }) as unknown as ScheduledJob,
  )
  expect(savedRows({ workspaces: [], jobs, timers: [] }).join()).toContain('"Job 19"')
})
