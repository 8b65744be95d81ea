/*
 * Sends job asks to the main process and shows its line, either as a task of its own or beside one
 * that runs. Beside a task, only asks that are plainly about a job, or that follow talk of one,
 * are taken; the rest stay with the task. Whether a bare "keep it" counts depends on a flag that
 * is refreshed at mount, after a job ask and when the set of ended job runs changes. Opened job
 * notices are shown on the island too.
 */
import { parseJobAsk } from '../../../../shared/daily/job-asks/parse-job-ask.ts'
import { namesJob, routineSteering } from '../../../../shared/daily/job-asks/steering.ts'
import type { NotifyOpened } from '../../../../shared/daily/notifications.ts'
import type { JobCommandResult } from '../../../../shared/daily/scheduled-job.ts'
import { isFinished } from '../../../../shared/tasks/states.ts'
import { releaseAll } from '../../../../shared/util/release-all.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import type { About } from '../../../shared/conversation/transcript.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import { NO_ANSWER, NO_TASK } from '../../task/island/patches.ts'
import { answerBesideTask } from './beside-task.ts'

interface JobAsksDeps {
  jarn: Pick<Window['jarn'], 'jobAsk' | 'jobs' | 'onBackgroundTasksUpdate' | 'onNotifyOpened'>
  controller: GuideController
  recent: Pick<RecentConversation, 'recordConversationTurn' | 'recordJarnTurn' | 'spokenOf'>
}

/** Makes, lists and steers scheduled jobs without the loop. */
export function mountJobAsks({ jarn, controller, recent }: JobAsksDeps) {
  const { island, task, telemetry, local, questions } = controller
  /** A trial run or a file is waiting for "keep it" or "do the rename". */
  let isAnswerAwaited = false
  // The ids of the ended job runs from the last update, joined with commas, so that two updates
  // can be compared as strings.
  let endedRuns = ''

  async function answerTo(ask: string): Promise<JobCommandResult | null> {
    // A failed call and an ask that the main process did not handle both become null, so callers
    // have one case for "not a job".
    const result = await jarn.jobAsk(ask).catch(() => null)
    return result?.handled ? result : null
  }

  // Marks the recorded line as being about this job, which is what later lets "pause it" refer to
  // it. A result without a job gives undefined.
  const aboutJob = ({ job }: JobCommandResult): About | undefined => job && { kind: 'job', id: job.id }

  async function look(): Promise<void> {
    const jobs = await jarn.jobs.list()
    // An unconfirmed job counts once its trial run is done, and a job with a pending file action
    // counts even if confirmed. If the list cannot be read, the flag keeps its former value.
    isAnswerAwaited = jobs.some(
      ({ confirmed, dryRunDone, pendingFileAction }) => (!confirmed && dryRunDone) || pendingFileAction,
    )
  }

  /** Whether an ask can be about nothing else. "Pause it" may mean music, or what runs. */
  function isPlain(ask: string): boolean {
    if (routineSteering(ask)) return true
    const wanted = parseJobAsk(ask)
    if (!wanted) return false
    // "Keep it" is plain while something waits for it. Otherwise the ask has to name the job.
    if (wanted.kind === 'confirm' || wanted.kind === 'apply') return isAnswerAwaited || namesJob(ask)
    // Making and listing need no name, because their wording already speaks of jobs. The other
    // kinds, such as a pause, do.
    return wanted.kind === 'create' || wanted.kind === 'list' || namesJob(ask)
  }

  /** "Pause it" right after Jarn spoke of a job. */
  const isAboutLast = (ask: string) => recent.spokenOf(ask)?.kind === 'job' && parseJobAsk(ask) !== null

  async function answerBeside(ask: string, source: 'voice' | 'typed'): Promise<void> {
    const result = await answerTo(ask)
    // The claim was already taken when the main process declined, so the ask is started as a
    // normal task here; otherwise it would be lost.
    if (!result) {
      void controller.start(ask, { source })
      return
    }
    recent.recordConversationTurn('user', ask, source)
    recent.recordJarnTurn(result.line, 'local-answer', aboutJob(result))
    answerBesideTask(controller, { line: result.line })
  }

  function showNotice({ title, body, replies = [] }: NotifyOpened): void {
    island.islandUpdate({
      ...NO_TASK,
      ...NO_ANSWER,
      answer: body,
      answerTitle: title,
      answerChips: replies,
      contextChips: [],
    })
  }

  // Jobs may already be waiting for a reply when the window opens.
  withoutWaiting(look)
  return {
    release: releaseAll(
      jarn.onNotifyOpened((notice) => {
        if (notice.kind !== 'job') return
        // While a task or a question holds the island, the notice is only narrated, as showing it
        // would clear the task from view.
        if (task.active || questions.isUp) island.narrate(notice.body)
        else showNotice(notice)
      }),
      jarn.onBackgroundTasksUpdate((tasks) => {
        const ended = tasks
          .filter((each) => each.job && isFinished(each))
          .map(({ id }) => id)
          .join()
        // Going from no ended run to "a" looks at the jobs once; further updates that still give
        // "a" do not. A run that ends may have left something to confirm.
        if (ended !== endedRuns) withoutWaiting(look)
        endedRuns = ended
      }),
      controller.askClaims.register('jobs', {
        besideTask(ask, source) {
          // Claims must answer at once, so the decision rests on the words and the known flag, and
          // the main process is asked only afterwards.
          if (!task.active || questions.isUp || !(isPlain(ask) || isAboutLast(ask))) return false
          void answerBeside(ask, source)
          return true
        },
        async asTask(run) {
          const { userAsk } = task
          const isJobAsk = routineSteering(userAsk) !== null || parseJobAsk(userAsk) !== null
          // "Pause it" was meant for the task that ran.
          if (isJobAsk && task.replaced.length > 0 && !isPlain(userAsk)) return false
          // Sent for any ask that gets this far, but awaited only for a job ask, so others are not
          // held up. A failure is caught in answerTo and cannot surface as an unhandled rejection.
          const answer = answerTo(userAsk)
          // Any other ask only tells the main process that the user has gone on to something else.
          const result = isJobAsk ? await answer : null
          if (!result) return false
          withoutWaiting(look)
          // The main process has already carried out the command, so its line is still told if a
          // newer task runs. False is returned because this run has nothing left to finish.
          if (task.stale(run)) {
            if (task.active) answerBesideTask(controller, { line: result.line })
            return false
          }
          telemetry.routeLog('local', 'job')
          // A command that was handled but failed is still claimed: its line is shown and the task
          // ends as an error, instead of going on to the loop.
          local.finish(result.line, result.line, result.ok, aboutJob(result))
          telemetry.finalizeTask('local', result.ok ? 'done' : 'error')
          return true
        },
      }),
    ),
    concerns: isPlain,
  }
}
