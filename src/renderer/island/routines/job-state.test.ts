/*
 * Checks the line and the step that jobState gives. Each row adds a few fields to the same hourly
 * job, and rows with several fields also pin down which state wins.
 */
import { expect, it } from 'vitest'
import type { ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { jobState } from './job-state.ts'

const run = { id: 'r', startedAt: '', dryRun: true }
const proposal = { at: '', runId: 'r', kind: 'rename' } as const

// A row without a third entry expects no step. The first row is paused too, which shows that a
// waiting file action comes before a pause.
it.each<[Partial<ScheduledJob>, string, string?]>([
  [
    {
      pendingFileAction: { ...proposal, from: '/home/ada/scan 1.pdf', to: '/home/ada/May.pdf' },
      paused: true,
    },
    'Wants to rename scan 1.pdf to May.pdf',
    'apply',
  ],
  [
    { pendingFileAction: { ...proposal, from: 'C:\\Ada\\scan.pdf', to: 'C:\\Ada\\May.pdf' } },
    'Wants to rename scan.pdf to May.pdf',
    'apply',
  ],
  [{ paused: true, pausedReason: 'failures' }, 'Paused after it failed'],
  [{ lastRun: { ...run, status: 'running' } }, 'Trial run, which changes nothing…'],
  [{ dryRunDone: true }, 'Tried once. Keep it, and it runs by itself.', 'confirm'],
  [{ dryRunDone: true, lastRun: { ...run, status: 'failed' } }, 'The trial run didn’t work', 'run'],
  [{}, 'Not tried yet', 'run'],
  [{ confirmed: true, nextRun: new Date(2027, 2, 6, 9).toISOString() }, 'Next run tomorrow at 9:00 AM'],
])('describes a job of %j', (fields, line, step) => {
  const trigger = { kind: 'clock', schedule: { kind: 'interval', everyMinutes: 60 } } as const
  // Months count from zero, so now is 5 March 2027 at 8:00 and the last row's next run is 6 March
  // at 9:00. Both are local times, so the result does not depend on the time zone.
  const state = jobState({ trigger, ...fields } as ScheduledJob, new Date(2027, 2, 5, 8).getTime())
  expect([state.line, state.step?.step]).toEqual([line, step])
})
