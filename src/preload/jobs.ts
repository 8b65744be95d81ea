import type { TrustRungRequest } from '../shared/daily/scheduled-job.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import { JOBS_IPC } from '../shared/ipc/jobs.ts'
import type { IpcClient } from './client.ts'

const { background } = IPC_DOMAIN

/** Asks that run by themselves, for the pages that start and steer work. */
export const jobMembers = ({ invokeOp }: IpcClient) => ({
  /** `handled` is false when the text is about no job. */
  jobAsk: (text: string, options?: { surface?: 'desk' }) => invokeOp(background, JOBS_IPC.ask, text, options),
  jobs: {
    list: () => invokeOp(background, JOBS_IPC.list),
    setRung: (request: TrustRungRequest) => invokeOp(background, JOBS_IPC.setRung, request),
  },
})
