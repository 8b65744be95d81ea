import type { JobCommandResult, ScheduledJob, TrustRungRequest } from '../daily/scheduled-job.ts'
import './ipc.ts'

export const JOBS_IPC = {
  ask: 'jarn:jobs:ask',
  list: 'jarn:jobs:list',
  setRung: 'jarn:jobs:setRung',
} as const

declare module './ipc.ts' {
  interface BackgroundOps {
    /** Carries out a text that makes, lists or steers jobs. */
    [JOBS_IPC.ask]: (text: string, options?: { surface?: 'desk' }) => JobCommandResult
    [JOBS_IPC.list]: () => ScheduledJob[]
    /** Returns null when there is no such job, and throws when it may not stand on that rung. */
    [JOBS_IPC.setRung]: (request: TrustRungRequest) => ScheduledJob | null
  }
}
