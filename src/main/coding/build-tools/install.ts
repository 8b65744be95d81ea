import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { AgentWork } from '../agent-work.ts'
import { readDeveloperTools } from './developer-tools.ts'
import { createSimctl } from './simctl.ts'
import { createLiveSimulators } from './simulators.ts'

interface BuildToolsDeps {
  platform: Pick<Platform, 'messages' | 'os'>
  lifecycle: Lifecycle
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'commandLineToolsSync'>
  agentWork: Pick<AgentWork, 'readDevServers'>
  tasks(): readonly BackgroundTask[]
}

export type BuildTools = ReturnType<typeof installBuildTools>

/** The simulators and builds of this Mac. */
export function installBuildTools({ platform, lifecycle, toolchain, agentWork, tasks }: BuildToolsDeps) {
  const { os, messages } = platform
  const runSimctl = createSimctl({ os, toolchain })
  const simulators = createLiveSimulators({ os, runSimctl, tasks })

  lifecycle.onStart('build tools', () => {
    const ipc = createDomainIpcShim(messages, IPC_DOMAIN.background)
    ipc.handle('jarn:liveSimulators:list', { callers: TASK_PAGES }, () => simulators.list())
    ipc.handle(
      'jarn:liveSimulators:open',
      { callers: TASK_PAGES, args: [z.string().max(100)] },
      (_event, id) => simulators.open(id),
    )
  })
  return {
    read: (project?: string) =>
      readDeveloperTools({ os, runSimctl, servers: agentWork.readDevServers }, project),
  }
}
