import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { operationId } from '../../../shared/daily/operations.ts'
import { JOB_STEPS } from '../../../shared/daily/routines.ts'
import { DAILY_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { BackgroundTaskManager } from '../../tasks/contract/task-manager.ts'
import { createBackgroundAsk } from '../background-ask.ts'
import type { Jobs } from '../jobs/install.ts'
import type { OperationHub } from '../operations/hub.ts'
import { createRoutines } from './routines.ts'

interface RoutinesDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Lifecycle
  jobs: Pick<Jobs, 'command' | 'store'>
  tasks: Pick<BackgroundTaskManager, 'eraseJob' | 'list' | 'start'>
  hub: Pick<OperationHub, 'acknowledge' | 'forget' | 'snapshot'>
}

/** The island's list of routines and jobs. */
export function installRoutines({ platform, lifecycle, jobs, tasks, hub }: RoutinesDeps): void {
  const routines = createRoutines({ jobs, startBackgroundAsk: createBackgroundAsk(tasks.start) })

  /** Deletes what the job's runs have found, and what the user was to be told of it. */
  async function eraseResults(jobId: string): Promise<void> {
    const runs = tasks
      .list()
      .flatMap(({ id, job }) => (job?.id === jobId ? operationId('background', id) : []))
    const isOfJob = ({ id }: { id: string }) =>
      runs.includes(id) || id.startsWith(operationId('notify', `${jobId}:`))
    await tasks.eraseJob(jobId)
    for (const { id } of hub.snapshot().operations.filter(isOfJob)) hub.acknowledge(id)
    hub.forget(isOfJob)
  }

  lifecycle.onStart('routines', () => {
    const ipc = createDomainIpcShim(platform.messages, IPC_DOMAIN.background)
    const callers = { callers: TASK_PAGES }
    const id = z.string()
    ipc.handle(DAILY_IPC.routinesList, callers, () => routines.list())
    ipc.handle(
      DAILY_IPC.routineToggle,
      { ...callers, args: [id, z.boolean().optional()] },
      (_event, preset, wanted) => routines.toggle(preset, wanted),
    )
    ipc.handle(DAILY_IPC.routineRun, { ...callers, args: [id] }, (_event, preset) => routines.run(preset))
    ipc.handle(DAILY_IPC.routineTime, { ...callers, args: [id, z.string()] }, (_event, preset, time) =>
      routines.setTime(preset, time),
    )
    ipc.handle(
      DAILY_IPC.jobStep,
      { ...callers, args: [id, z.enum(JOB_STEPS)] },
      async (_event, jobId, kind) => {
        const reply = await jobs.command({ kind, jobId })
        // The question before it names the results too.
        if (kind === 'delete' && reply.ok) await eraseResults(jobId)
        return reply
      },
    )
  })
}
