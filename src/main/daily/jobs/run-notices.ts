/*
 * Builds the notice a user gets when a scheduled job runs on trial, ends, waits for approval,
 * fails, is paused or comes due as a reminder. The functions send nothing: they take the job and
 * the outcome of a run and return a JobNotice. Run output and error reasons are cut before they go
 * into a body, so a long run can't flood the notice.
 */
import { basename } from 'node:path'
import { describeTrigger } from '../../../shared/daily/job-wording.ts'
import type { JobRun, PendingFileAction, ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { finishedSentence } from '../../../shared/speech/tasks/summary-sentences.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { capitalised } from '../../../shared/util/words.ts'
import {
  fileActionLine,
  pausedForFailuresLine,
  taskInWords,
  trialDoneLine,
  trialFailedLine,
} from './job-lines.ts'
import type { JobNotice } from './job-notice.ts'
import type { RunEnd } from './job-runs.ts'

const RESULT_CHARS = 600
/** Leaves room for what the user can do with the job. */
const TRIAL_CHARS = 400
const REASON_CHARS = 200
/**
 * Used for a single failure and for a pause, so the wording has to stay true of both.
 */
const FAILED_WHY = 'Told you because this scheduled check ran into an error.'

/**
 * Spread into the notices that carry the job's own name as title; the trial and the reminder set a
 * title of their own.
 */
const of = ({ id, name }: ScheduledJob) => ({ jobId: id, title: name })

/**
 * Any status other than 'completed' takes the failure wording, with `why` in place of the run's
 * text, and the offered reply becomes another run instead of keeping the job.
 */
export const trialNotice = (
  job: ScheduledJob,
  { status, text, why }: RunEnd,
  proposed: PendingFileAction | null,
): JobNotice => ({
  type: 'job-trial',
  jobId: job.id,
  title: `Trial run: ${job.name}`,
  body:
    status === 'completed'
      ? trialDoneLine(job, ellipsize(text, TRIAL_CHARS), proposed, Date.now())
      : trialFailedLine(job, ellipsize(why, TRIAL_CHARS)),
  why: 'Told you because the trial run finished so you can keep or remove this job.',
  actionTag: 'Needs review',
  replies: [status === 'completed' ? 'Keep it' : `Run the ${job.name} job`],
})

/**
 * Text that is empty after the cut falls back to a plain "finished" line, so the body is never
 * blank. A run with a file is explained by the file's bare name: /home/mia/scan.pdf shows as
 * scan.pdf.
 */
export function resultNotice(job: ScheduledJob, { file }: JobRun, text: string): JobNotice {
  const trigger = describeTrigger(job.trigger)
  return {
    type: 'job-result',
    ...of(job),
    urgency: job.trustRung === 4 ? 'low' : 'normal',
    body: ellipsize(text, RESULT_CHARS) || `"${job.name}" finished.`,
    why: file
      ? `Told you because ${basename(file)} matched your ${trigger} rule.`
      : `Told you because this scheduled check (${trigger}) finished.`,
    actionTag: 'FYI',
  }
}

export const fileActionNotice = (job: ScheduledJob, action: PendingFileAction): JobNotice => ({
  type: 'job-file-action',
  ...of(job),
  body: fileActionLine(action),
  why: `Told you because ${basename(action.from)} matched your ${describeTrigger(job.trigger)} rule and needs your go-ahead before changing it.`,
  actionTag: 'Needs review',
  replies: [`Do the ${action.kind}`],
})

/**
 * The reason is cut before it becomes a sentence, so the cut can't remove the ending. Without a
 * reason the body closes with a full stop instead of a colon.
 */
export function failureNotice(job: ScheduledJob, reason: string): JobNotice {
  const told = finishedSentence(ellipsize(reason, REASON_CHARS))
  return {
    type: 'job-failed',
    ...of(job),
    body: `"${job.name}" didn't work this time${told ? `: ${told}` : '.'}`,
    why: FAILED_WHY,
    actionTag: 'Needs review',
  }
}

export const pausedNotice = (job: ScheduledJob): JobNotice => ({
  type: 'job-paused',
  ...of(job),
  body: pausedForFailuresLine(job),
  why: FAILED_WHY,
  actionTag: 'Needs review',
  replies: [`Resume the ${job.name} job`],
})

/**
 * Only a lead-in at the very start is removed, in upper or lower case. Space must follow it, so
 * "Remind me tomorrow" loses "Remind me " but keeps the "to" of "tomorrow".
 */
export function reminderNotice(job: ScheduledJob): JobNotice {
  const task = taskInWords(job.ask.replace(/^remind me(?: to| that| about)?\s+/i, ''))
  return { type: 'job-reminder', jobId: job.id, title: 'Reminder', body: `${capitalised(task)}.` }
}
