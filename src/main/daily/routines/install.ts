import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { JOB_STEPS } from '../../../shared/daily/routines.ts'
import { DAILY_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { BackgroundTaskManager } from '../../tasks/contract/task-manager.ts'
import { createBackgroundAsk } from '../background-ask.ts'
import type { Jobs } from '../jobs/install.ts'
import { createRoutines } from './routines.ts'

interface RoutinesDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Lifecycle
  jobs: Pick<Jobs, 'command' | 'store'>
  tasks: Pick<BackgroundTaskManager, 'start'>
}

/** The island's list of routines and jobs. */
export function installRoutines({ platform, lifecycle, jobs, tasks }: RoutinesDeps): void {
  const routines = createRoutines({ jobs, startBackgroundAsk: createBackgroundAsk(tasks.start) })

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
      // The question before a deletion names the results too.
      (_event, jobId, kind) => jobs.command({ kind, jobId, withResults: kind === 'delete' }),
    )
  })
}
