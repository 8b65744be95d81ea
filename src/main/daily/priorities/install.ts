import type { Platform } from '../../../platform/platform.ts'
import { DAILY_IPC } from '../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import { createPrioritize, type PrioritizeDeps } from './prioritize.ts'

interface PrioritiesDeps extends PrioritizeDeps {
  platform: Pick<Platform, 'messages'>
  lifecycle: Pick<Lifecycle, 'onStart'>
}

/** Lists for the island what the user could do next. */
export function installPriorities({ platform, lifecycle, ...sources }: PrioritiesDeps): void {
  const prioritize = createPrioritize(sources)
  lifecycle.onStart('priorities', () => {
    const { handle } = createDomainIpcShim(platform.messages, IPC_DOMAIN.background)
    handle(DAILY_IPC.prioritize, { callers: TASK_PAGES }, prioritize)
  })
}
