/*
 * Wires the simulator and developer-tool reads into the app. One simctl runner is shared by the
 * simulator service and the gather dependencies, and those dependencies serve both the IPC state
 * handler and the returned `read`. The IPC handlers are registered when the lifecycle starts,
 * whereas `read` can be called directly on the returned object.
 */
import { z } from 'zod'
import type { Platform } from '../../../platform/platform.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { Apps } from '../../desktop/apps/install.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'
import { createDomainIpcShim } from '../../ipc/domain-channels.ts'
import { TASK_PAGES } from '../../ipc/own-pages.ts'
import type { Lifecycle } from '../../lifecycle/lifecycle.ts'
import type { BlockedFolders } from '../../safety/blocked-folders/blocked-folders.ts'
import { protectedFolderOf } from '../../safety/blocked-folders/guarded-folders.ts'
import type { AgentWork } from '../agent-work.ts'
import { devToolsLines } from './fact.ts'
import { startDevToolsGather } from './gather.ts'
import { createSimctl } from './simctl.ts'
import { createLiveSimulatorService } from './simulators.ts'
import { devToolsStateHandler } from './state-handler.ts'

const PLANNER_BUDGET_MS = 6000
/**
 * A longer question is cut to this length by the schema, not rejected, so the request still gets
 * an answer.
 */
const ASK_MAX = 4000

interface BuildToolsDeps {
  platform: Pick<Platform, 'messages' | 'os'>
  lifecycle: Lifecycle
  toolchain: Pick<Toolchain, 'primeLoginPath' | 'commandLineToolsSync'>
  blockedFolders: Pick<BlockedFolders, 'isBlockedPath'>
  apps: Pick<Apps, 'installedAppsCached' | 'runningApps'>
  agentWork: Pick<AgentWork, 'readDevServers'>
  tasks(): readonly BackgroundTask[]
}

/**
 * Derived from the returned object, so a change to what installBuildTools returns changes this
 * type too.
 */
export type BuildTools = ReturnType<typeof installBuildTools>

/** The simulators and builds of this Mac. */
export function installBuildTools(deps: BuildToolsDeps) {
  const { platform, lifecycle, toolchain, blockedFolders, apps } = deps
  const { os, messages } = platform
  const runSimctl = createSimctl({ os, toolchain })
  const simulators = createLiveSimulatorService({ os, runSimctl, tasks: deps.tasks })
  const gather = {
    os,
    runSimctl,
    servers: deps.agentWork.readDevServers,
    // A folder may be read only if it passes both tests: it is not blocked, and it lies in no
    // protected folder.
    mayRead: (folder: string) => !blockedFolders.isBlockedPath(folder) && !protectedFolderOf(os, folder),
  }
  const devToolsState = devToolsStateHandler({
    gather,
    platform: os.name,
    installed: apps.installedAppsCached,
    running: apps.runningApps,
  })

  lifecycle.onStart('build tools', () => {
    const ipc = createDomainIpcShim(messages, IPC_DOMAIN.background)
    ipc.handle('jarn:liveSimulators:list', { callers: TASK_PAGES }, () => simulators.list())
    ipc.handle(
      'jarn:liveSimulators:open',
      { callers: TASK_PAGES, args: [z.string().max(100)] },
      (_event, id) => simulators.open(id),
    )
    ipc.handle(
      'jarn:devTools:state',
      {
        callers: TASK_PAGES,
        args: [
          z.string().transform((ask) => ask.slice(0, ASK_MAX)),
          z.object({ code: z.boolean(), warm: z.boolean() }).partial().optional(),
        ],
      },
      (_event, ask, request) => devToolsState(ask, request),
    )
  })

  return {
    /** Says what the developer tools do now. `project` is the name of the project whose build log is wanted first. */
    async read(project = ''): Promise<string> {
      // Comes before the gather, which would otherwise start Mac tools on another system.
      if (os.name !== 'darwin') return 'The developer tools can be read on a Mac only.'
      const { snapshot, done } = startDevToolsGather(gather, project)
      // The result is ignored on purpose: the reads write into `snapshot` as they end. When the
      // time is up the snapshot holds what has arrived, and `pending` names the rest. Anything
      // that arrives later misses this text.
      await settledWithin(done, PLANNER_BUDGET_MS, undefined)
      return devToolsLines(snapshot, Date.now(), os.homeFolder, project).join('\n')
    },
  }
}
