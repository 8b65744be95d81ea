/*
 * Holds ready-made routines as plain data, each pairing a trigger with an ask, and tells whether a
 * given job stems from one of them. Nothing here creates or runs a job. A job with a `presetId` is
 * matched by that id alone, and one without it by its ask and the kind of its trigger, so ids and
 * asks serve as keys as well as content.
 */
import type { JobSchedule, JobTrigger } from './job-wording.ts'
import type { ScheduledJob } from './scheduled-job.ts'

/** A recipe for a scheduled job that the user can switch on. */
export interface RoutinePreset {
  /**
   * Jobs refer to it through `presetId`, so a changed id cuts the tie to jobs that carry the old
   * one.
   */
  id: string
  title: string
  subtitle: string
  /**
   * Written by hand and not derived from `trigger`, so both must change together: hour 13 and
   * minute 30 on `WEEKDAYS` reads "Weekdays 1:30 PM".
   */
  scheduleLabel: string
  category: 'brief' | 'inbox' | 'files'
  /** Its trial run changes nothing. */
  dryRunSafe: boolean
  /** The job asks before it acts. The others only read. */
  askFirst: boolean
  /**
   * Only its kind is compared with a job's, so a job moved from 8:30 to 10:00 still matches.
   */
  trigger: JobTrigger
  /**
   * Also identifies a job without a `presetId`. The comparison ignores case but trims only the
   * job's text, so an ask with spaces around it would match none.
   */
  ask: string
  /** The applications, hosts of sites and folders that it works with, for their icons. */
  tools: readonly string[]
}

/**
 * Days count from 0 for Sunday, so these are Monday to Friday. Several presets share this one
 * array, and changing it in place would reach them all.
 */
const WEEKDAYS = [1, 2, 3, 4, 5]
const clock = (schedule: JobSchedule): JobTrigger => ({ kind: 'clock', schedule })

/**
 * Asks must stay distinct among presets of one trigger kind, or two of them would claim the same
 * job without a `presetId`.
 */
export const ROUTINE_PRESETS: readonly RoutinePreset[] = [
  {
    id: 'morning_brief',
    title: 'Morning brief',
    subtitle: 'Meetings, priority emails, and top tasks for today',
    scheduleLabel: 'Weekdays 8:30 AM',
    category: 'brief',
    dryRunSafe: true,
    askFirst: false,
    trigger: clock({ kind: 'daily', hour: 8, minute: 30, days: WEEKDAYS }),
    ask: "Summarize today's meetings, priority emails, and top tasks into a concise morning brief. Read only; do not send messages or modify files.",
    tools: ['Calendar', 'Mail', 'Reminders'],
  },
  {
    id: 'afternoon_checkin',
    title: 'Afternoon check-in',
    subtitle: 'Remaining meetings, open blockers, and afternoon focus',
    scheduleLabel: 'Weekdays 1:30 PM',
    category: 'brief',
    dryRunSafe: true,
    askFirst: false,
    trigger: clock({ kind: 'daily', hour: 13, minute: 30, days: WEEKDAYS }),
    ask: 'Check my remaining afternoon meetings and open priority tasks, and flag any blockers. Read only; do not send messages or modify files.',
    tools: ['Calendar', 'Reminders', 'Notes'],
  },
  {
    id: 'eod_wrap',
    title: 'End-of-day wrap',
    subtitle: 'What finished today and what carries over to tomorrow',
    scheduleLabel: 'Weekdays 5:30 PM',
    category: 'brief',
    dryRunSafe: true,
    askFirst: false,
    trigger: clock({ kind: 'daily', hour: 17, minute: 30, days: WEEKDAYS }),
    ask: 'Summarize what finished today and list open items that carry over to tomorrow. Read only; do not send messages or modify files.',
    tools: ['Calendar', 'Notes', 'Terminal'],
  },
  {
    id: 'inbox_triage_drafts',
    title: 'Inbox triage (Drafts only)',
    subtitle: 'Prepares reply drafts for urgent emails without sending',
    scheduleLabel: 'Weekdays 9:00 AM',
    category: 'inbox',
    dryRunSafe: true,
    askFirst: true,
    trigger: clock({ kind: 'daily', hour: 9, minute: 0, days: WEEKDAYS }),
    ask: 'Triage unread priority emails and prepare reply drafts only. Never send any message or archive anything without my explicit approval.',
    tools: ['Mail', 'mail.google.com'],
  },
  {
    id: 'followup_watch',
    title: 'Follow-up watch',
    subtitle: 'Finds unanswered threads and drafts gentle follow-ups',
    scheduleLabel: 'M/W/F 11:00 AM',
    category: 'inbox',
    dryRunSafe: true,
    askFirst: true,
    trigger: clock({ kind: 'daily', hour: 11, minute: 0, days: [1, 3, 5] }),
    ask: 'Check for unanswered follow-ups older than 3 days and propose draft replies only. Never send anything without my explicit approval.',
    tools: ['Mail', 'mail.google.com', 'app.slack.com'],
  },
  {
    id: 'downloads_tidy',
    title: 'Downloads tidy',
    subtitle: 'Watches Downloads and proposes safe file organization',
    scheduleLabel: 'Folder watch',
    category: 'files',
    dryRunSafe: true,
    askFirst: true,
    trigger: { kind: 'folder', folder: 'Downloads' },
    ask: 'Inspect new files in Downloads and propose a clean rename or destination folder. Ask before moving or changing any file.',
    tools: ['Finder', '~/Downloads'],
  },
]

/** Whether the job was made from the preset. The user may have changed its time, and its task too. */
export const isJobOfPreset = (
  { id, ask, trigger }: RoutinePreset,
  job: Pick<ScheduledJob, 'ask' | 'trigger' | 'presetId'>,
): boolean =>
  job.presetId
    ? job.presetId === id
    : job.ask.trim().toLowerCase() === ask.toLowerCase() && job.trigger.kind === trigger.kind
