/*
 * Starts the task of one worker and writes the outcome on that worker instead of throwing. The
 * goal, title, surfaces and budget come from the crew's record and the plan, and a start that
 * fails becomes a failed state with a report. Either way the crew is told of the change once, at
 * the end.
 */
import type { CrewWorker } from '../../../shared/crews/crew.ts'
import type { CrewWorkerSpec } from '../../../shared/crews/plan.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { CrewManagerDeps } from '../manager/deps.ts'
import type { LiveCrew } from '../record/live-crew.ts'
import { workerBudget } from '../schedule/crew-budget.ts'
import { STOPPED_BEFORE_START } from '../schedule/scheduler.ts'
import { PROGRESS_MAX } from '../schedule/worker-report.ts'
import { workerGoal } from './worker-goal.ts'

interface StartWorkerDeps extends Pick<CrewManagerDeps, 'tasks' | 'workspaces'> {
  changed(live: LiveCrew): void
}

/** Returns the function that starts the background task of one worker. */
export const createStartWorker =
  ({ tasks, workspaces, changed }: StartWorkerDeps) =>
  async (live: LiveCrew, spec: CrewWorkerSpec, worker: CrewWorker): Promise<void> => {
    const { record } = live
    const { id, label, role, surfaces } = worker
    try {
      const task = await tasks.start(
        {
          kind: 'agent-task',
          projectPath: record.run.projectPath,
          goal: workerGoal(live, spec, workspaces),
          title: label,
          trigger: 'crew',
          crew: { crewId: record.run.id, workerId: id, label, role, surfaces: [...surfaces] },
          budget: workerBudget(record.run),
        },
        // Another account may have signed in since the crew began.
        { ownerScope: record.run.account },
      )
      worker.taskId = task.id
      // The user may have stopped it while its task was made.
      if (record.stopped || worker.state !== 'waiting') {
        // The task exists by now, so it has to be canceled, or it would work on for a worker that
        // was stopped.
        tasks.cancel(task.id)
        worker.state = 'canceled'
        // A reason that was already given is kept.
        worker.blockedReason ??= STOPPED_BEFORE_START
        live.ended.add(id)
      } else {
        worker.state = task.status
        worker.progress = 'Starting'
      }
    } catch (error) {
      worker.state = 'failed'
      // The report below reuses this shortened text, so a long error message cannot swell it
      // either.
      worker.progress = cutCharsSafe(messageOf(error), PROGRESS_MAX)
      record.reports[id] = `Could not start: ${worker.progress}`
      live.ended.add(id)
    }
    changed(live)
  }
