import { describeTrigger } from '../../../shared/daily/job-wording.ts'
import type { ScheduledJob } from '../../../shared/daily/scheduled-job.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { quoted } from '../../safety/orders/quoted.ts'

/** The whole answer of a run whose file is none that the job is about, such as a photo for a job about invoices. */
export const OTHER_FILE = 'Not a file for this job.'

/** The whole answer of a run when the user wants to hear only of something that is not so yet, such as a tent on sale. */
export const NOTHING_TO_TELL = 'Nothing to tell yet.'

export interface RunContext {
  dryRun: boolean
  /** The file that started the run. */
  file?: string
  /** The clock has started the run, so that nobody waits for its answer. */
  isDue?: true
  /** For a run that was due while the computer slept or Jarn was closed. */
  late?: { dueAt: number }
}

/** Written otherwise, these commands would wait for the user's yes in each run. */
const CHECKS =
  'To learn what git knows of a project, use `sh -c "cd PROJECT && git status"` or the like (`git -C` would wait for the user). To learn whether the tests or other checks of a project pass, copy the project into your own folder with `cp -R`, run them there with `sh -c "cd COPY && npm test"` or the like (`npm --prefix` would wait for the user), and delete the copy.'

/** What the background task of one run is told to do. */
export function jobRunGoal(
  { ask, trigger }: ScheduledJob,
  { dryRun, file, isDue, late }: RunContext,
): string {
  const isOnce = trigger.kind === 'clock' && trigger.schedule.kind === 'once'
  const lead = isOnce
    ? 'This is a delayed task the user asked you to run now'
    : 'This is a scheduled job the user set up'
  return [
    `${lead} (${describeTrigger(trigger)}): ${trimEndChars(ask, '.!?')}.`,
    file &&
      `The file that started this run: ${quoted(file)}. Never change, move or delete the user's original file yourself. If the job means renaming or moving it, finish your answer with the line "RENAME TO: <new file name>", the line "MOVE TO: <folder path>", or both, and the user is asked before anything changes. When the file is none that the job is about, answer only "${OTHER_FILE}".`,
    late &&
      `This run is late: it was due ${new Date(late.dueAt).toLocaleString('en-US')} while the Mac was asleep or Jarn was closed. Say so in one short clause.`,
    isDue &&
      !isOnce &&
      `When the job says that the user wants to hear of something only if or once it is so, and you have seen that it is not, answer only "${NOTHING_TO_TELL}"${late ? ', without that clause' : ''}, and call it done. In every other case, also when you could not look, report.`,
    CHECKS,
    dryRun
      ? "THIS IS A TRIAL RUN before the job goes live. Do not send, write, create, change, move or delete anything anywhere, except for such a copy in your own folder. Read only what you need. Then say first what you found this time, just as each run will tell it, and after that in one short sentence what this job will do each time it runs. Each run works unattended in a folder of its own: it reads the user's files and their connected services, and its answer reaches them as a notice. It cannot use the apps on their screen, and the only change that it can propose for their files is a new name or place for the one that started it. When the job needs more than that, such as a line in a list that no connected service holds, or when it cannot work here because a service is not connected or a folder does not exist, say only what is missing, and call it not done: the trial has then failed."
      : "The user is not watching. Do not touch their screen. Any write, send, purchase or delete still needs the user's yes, as always.",
  ]
    .filter(Boolean)
    .join(' ')
}
