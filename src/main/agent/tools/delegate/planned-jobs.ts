import { parseJobAsk } from '../../../../shared/daily/job-asks/parse-job-ask.ts'
import {
  isReminderJob,
  JOB_CHANGES,
  type JobChange,
  type JobCommand,
  type JobCommandResult,
  type ScheduledJob,
} from '../../../../shared/daily/scheduled-job.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { isCalled } from '../../../daily/jobs/find-jobs.ts'
import { isDone } from '../../../daily/jobs/job-store.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'

export interface PlannedJobsDeps {
  /** Makes a scheduled job of a text such as "every weekday at 9am, check the build". */
  askJobs(text: string, options: { isPlanned: true; changes?: string }): Promise<JobCommandResult>
  jobs(): readonly ScheduledJob[]
  commandJobs(command: JobCommand): Promise<JobCommandResult>
}

const failure = (error: string, out: string): ToolReceipt => ({
  ok: false,
  error,
  out,
  data: { task_state: 'none' },
})

/** The user gets the line of the job store in place of the plan's words. */
const receiptOf = ({ ok, line }: JobCommandResult): ToolReceipt =>
  ok ? { ok, out: line, data: { task_state: 'started', report: line } } : failure('declined', line)

/** What a plan can do with the user's scheduled jobs. */
export function createPlannedJobs({ askJobs, jobs, commandJobs }: PlannedJobsDeps) {
  async function changeJob(
    { id, name }: ScheduledJob,
    change: JobChange,
    { holdUnordered, signal }: ToolRunContext,
  ): Promise<ToolReceipt> {
    const refusal = await holdUnordered?.({ does: 'job', change, name })
    if (refusal) return refusal
    if (signal.aborted) return { ok: false, error: 'cancelled' }
    const result = await commandJobs({ kind: change === 'keep' ? 'confirm' : change, jobId: id })
    return result.handled ? receiptOf(result) : failure('no_job', `there is no job "${name}" any more`)
  }

  function jobNamed(name: string): ScheduledJob | undefined {
    const words = normText(name)
    return words ? jobs().find((job) => normText(job.name) === words) : undefined
  }

  function noJobCalled(name: string): ToolReceipt {
    const names = jobs().map((each) => `"${each.name}"`)
    const known = names.length > 0 ? `The jobs are called ${names.join(', ')}` : 'There are none'
    return failure(
      'no_job',
      `no job is called "${name}"; nothing was changed. ${known}. If a reminder in Reminders is meant, only the user can change it: say so`,
    )
  }

  return {
    /** With `moves`, the text is the new time and task of a job that there is. */
    async schedule(text: string, { step, holdUnordered }: ToolRunContext): Promise<ToolReceipt> {
      const { target = '', input } = step
      const changed = input.moves === true ? jobNamed(target) : undefined
      if (input.moves === true && !changed) return noJobCalled(target)
      const job = parseJobAsk(text, { isPlanned: true })
      const reminds = job?.kind === 'create' && isReminderJob(job.draft)
      // Its runs ask before they change anything.
      const refusal = await holdUnordered?.({ does: 'repeat', text, reminds, changes: changed?.name })
      if (refusal) return refusal
      const result = await askJobs(text, { isPlanned: true, ...(changed && { changes: changed.id }) })
      return result.handled
        ? receiptOf(result)
        : failure(
            'not_a_schedule',
            'the job store did not read that as a schedule: write it as "in 5 minutes, <task>", "at 3pm, <task>", "every weekday at 9am, <task>", "every 2 hours, <task>" or "when a PDF lands in Downloads, <task>". A job that runs every few hours does so on all days, and a job for some days runs at one time: tell the user when they want something else',
          )
    },

    /** Takes only a whole name, so that no job is changed in place of another one. */
    async change(context: ToolRunContext): Promise<ToolReceipt> {
      const { target = '', input } = context.step
      const change = JOB_CHANGES.find((each) => each === input.does)
      if (!change) return failure('no_change', `pass one of these as input.does: ${JOB_CHANGES.join(', ')}`)
      const job = jobNamed(target)
      return job ? changeJob(job, change, context) : noJobCalled(target)
    },

    /** Returns undefined where the name means no job, or several. */
    async pauseCalled(name: string, context: ToolRunContext): Promise<ToolReceipt | undefined> {
      const called = jobs().filter((each) => !isDone(each) && isCalled(each, name))
      const job = called.length > 1 ? jobNamed(name) : called[0]
      return job && changeJob(job, 'pause', context)
    },
  }
}
