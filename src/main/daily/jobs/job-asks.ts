import { parseJobAsk } from '../../../shared/daily/job-asks/parse-job-ask.ts'
import { onlyReads } from '../../../shared/daily/job-asks/reading-task.ts'
import { mayNeedScreen } from '../../../shared/daily/job-asks/screen-task.ts'
import { namesJob, routineSteering } from '../../../shared/daily/job-asks/steering.ts'
import { isJobOfPreset } from '../../../shared/daily/routine-presets.ts'
import type { JobCommand, JobCommandResult } from '../../../shared/daily/scheduled-job.ts'
import { phrase } from '../../../shared/util/phrase-pattern.ts'
import { jobWords } from './find-jobs.ts'
import type { CommandJobs } from './job-commands.ts'
import { isOnce, type JobStore } from './job-store.ts'

const NOT_HANDLED: JobCommandResult = { ok: false, handled: false, line: '' }
const PAUSE_RE = phrase`^\W*(?:un)?pause\b|^\W*resume\b`

interface JobAsksDeps {
  store: JobStore
  command: CommandJobs
  /** Whether another application plays music or a video. */
  isPlaying(): Promise<boolean>
  /** Whether a background task runs that is no run of a job. */
  isWorking(): boolean
}

interface JobAskOptions {
  surface?: 'desk'
  /** The planner wrote the text, and not the user. */
  isPlanned?: true
  /** The id of the job that gets the time and the task, in place of a new one. */
  changes?: string
}

export function createJobAsks({ store, command, isPlaying, isWorking }: JobAsksDeps) {
  /** Whether "pause it" and the like mean music, a background task or what is on the screen. */
  async function meansOther(text: string, wanted: JobCommand): Promise<boolean> {
    if (!('ref' in wanted)) return false
    const isNamed = jobWords(wanted.ref).length > 0
    // "The morning one"
    if (isNamed && !namesJob(text) && /\bone\b/i.test(wanted.ref)) return !store.last.isTalkedOf
    if (isNamed || wanted.kind === 'confirm' || wanted.kind === 'apply') return false
    if (namesJob(text)) return !store.last.isTalkedOf && isWorking()
    if (PAUSE_RE.test(text)) return (await isPlaying()) || (!store.last.isTalkedOf && isWorking())
    return !store.last.isTalkedOf
  }

  /** Reads "stop the morning brief". "Turn on the morning brief" also makes its job. */
  function routineCommand(text: string): JobCommand | null {
    const steered = routineSteering(text)
    if (!steered) return null
    const { kind, preset, withResults } = steered
    const job = store.own().find((each) => isJobOfPreset(preset, each))
    if (job) return { kind, jobId: job.id, withResults }
    const { ask, trigger, askFirst } = preset
    return kind === 'resume' ? { kind: 'create', draft: { ask, trigger, askFirst } } : null
  }

  /** Carries out an ask that makes, lists or steers jobs. Any other is not handled. */
  return async function handleJobAsk(
    text: string,
    { surface, isPlanned, changes }: JobAskOptions = {},
  ): Promise<JobCommandResult> {
    const wanted = (!isPlanned && routineCommand(text)) || parseJobAsk(text, { isPlanned })
    // What the planner has read must not keep or delete a job of the user's.
    if (!wanted || (isPlanned && wanted.kind !== 'create')) {
      if (!isPlanned) store.last.movedOn()
      return NOT_HANDLED
    }
    if (await meansOther(text, wanted)) return NOT_HANDLED
    if (wanted.kind !== 'create') return command(wanted)
    const { draft } = wanted
    // The planner makes it a job or a reminder. A repeated job has a trial run, which finds out what it can't do.
    const isForPlanner = isOnce(draft) ? !onlyReads(draft.ask) : mayNeedScreen(draft.ask)
    if (!isPlanned && isForPlanner) return NOT_HANDLED
    return command({
      kind: 'create',
      draft: {
        ...draft,
        ...(surface && { surface }),
        ...(isPlanned && { isPlanned }),
        ...(changes && { changes }),
      },
    })
  }
}

export type AskJobs = ReturnType<typeof createJobAsks>
