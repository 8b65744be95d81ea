/*
 * Builds the services that background tasks run on and returns them as one object. They share one
 * process ledger, one tasks folder and one way to run git, so all of these are created first and
 * handed on. Building reads no ledger: two start steps are registered with the lifecycle, one that
 * loads it and a later one that ends what an earlier run left. What differs from task to task is
 * returned as factories, which take the setting or folder of that task.
 */
import type { Platform } from '../../platform/platform.ts'
import type { TaskWindows } from '../browsers/hand-off/task-windows.ts'
import type { Menus } from '../desktop/menus/install.ts'
import { createFetchOrigin } from '../desktop/toolchain/git/fetch-origin.ts'
import { createRunGit } from '../desktop/toolchain/git/run-git.ts'
import { resolveCommandSpawn } from '../desktop/toolchain/spawn/resolve-spawn.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { projectSecretMask } from '../projects/files/project-secrets.ts'
import { bundledToolDirectories, findRipgrep } from '../projects/files/search/ripgrep.ts'
import type { BlockedFolders } from '../safety/blocked-folders/blocked-folders.ts'
import type { CommandPolicy } from '../safety/commands/policy.ts'
import { parseSsh } from '../safety/commands/remote/ssh.ts'
import { createAgentTerminals } from './agent-terminal/agent-terminals.ts'
import { createTaskBrowsers } from './browser/task-browsers.ts'
import { createCommandTasks } from './commands/command-tasks.ts'
import type { CreateRuntimeResources } from './contract/runtime-resource.ts'
import { desk } from './desk.ts'
import { createProcessLedger } from './processes/ledger/process-ledger.ts'
import { endWindowsTree } from './processes/ledger/windows-tree.ts'
import { createProcessSets } from './processes/task-processes.ts'
import { createProjectCopies } from './project-copy/project-copies.ts'
import { createRedact } from './redact.ts'
import { createIdleWatch } from './runtime/idle-watch.ts'
import { createSelfTests } from './script-host/self-tests.ts'
import { createSimulators } from './simulator/simulators.ts'
import { createUserInput } from './window/user-input.ts'
import { createWindowResource } from './window/window-resource.ts'
import { createFailureNotes } from './worker/tools/failure-notes.ts'
import { createWorkerTools } from './worker/tools/worker-tools.ts'

/** How long an unused task keeps its browser and its processes. */
const IDLE_RESOURCES_MS = 30 * 60_000

interface TaskPartsDeps {
  platform: Pick<Platform, 'application' | 'os' | 'screen'>
  lifecycle: Lifecycle
  toolchain: Toolchain
  commandPolicy: CommandPolicy
  blockedFolders: BlockedFolders
  /** Windows of the user's own browser. */
  taskWindows: TaskWindows
  menus: Menus
  /**
   * Taken from the parameter of `createWorkerTools`, to which it is passed on unchanged, so the
   * two types can't drift apart.
   */
  listAgentSessions: Parameters<typeof createWorkerTools>[0]['listAgentSessions']
}

/** Private copies, processes and tools of the workers. Processes that a crash left behind end at the start. */
export function createTaskParts(deps: TaskPartsDeps) {
  const { platform, lifecycle, toolchain, commandPolicy, blockedFolders } = deps
  const { os, application } = platform
  // The simulators and the agent terminals get this same folder, and it is one of the roots
  // searched for left processes.
  const tasksFolder = lifecycle.keep('tasks')
  const bundledTools = bundledToolDirectories(application.paths)
  const runGit = createRunGit({ os, toolchain })
  // The ledger writes nothing until `load` has run. Creating it here therefore can't overwrite the
  // entries that the next steps need from an earlier run.
  const ledger = createProcessLedger({ os, path: lifecycle.keep('taskProcesses') })

  // The runtime and the agent terminals both get this one factory, and with it the same ledger, so
  // that `killAll` covers the processes of both.
  const createProcesses = createProcessSets({
    os,
    toolchain,
    policy: commandPolicy,
    ledger,
    // Arguments that `parseSsh` can't read give undefined instead of a destination.
    sshDestination: (args) => parseSsh(args)?.destination,
  })

  const simulators = createSimulators({
    os,
    tasksFolder,
    agentFolder: lifecycle.keep('simulatorAgent'),
    assertNotBlocked: blockedFolders.assertNotBlocked,
  })

  const browsers = createTaskBrowsers({
    platform,
    lifecycle,
    toolchain,
    windows: deps.taskWindows,
    assertNotBlocked: blockedFolders.assertNotBlocked,
  })

  const { menus } = deps
  const createWindow = createWindowResource({ menus, followUserInput: createUserInput(menus) })

  // The removal of left simulators is not awaited, so a slow one doesn't hold up the loading of
  // the ledger.
  lifecycle.onStart('task processes', () => {
    void simulators.removeLeft()
    ledger.load()
  })
  const roots = [tasksFolder, lifecycle.placeOf('crews')]
  // Must come after `load`, which supplies the recorded entries. Before it, only processes working
  // inside the roots could be found. The promise never rejects, so a failed search doesn't break
  // the start.
  lifecycle.onStart('left processes', () => ledger.reapOrphans({ roots }), { last: true })

  return {
    runtime: {
      copies: createProjectCopies({
        os,
        runGit,
        fetchOrigin: createFetchOrigin(runGit, process.env),
        isBlockedPath: blockedFolders.isBlockedPath,
        blockedWithin: blockedFolders.within,
      }),
      createProcesses,
      // Made anew for each setting. On macOS, a setting with a window gets three resources while
      // background mutation is enabled; elsewhere, a setting without a window gets only the
      // browser. The desk is asked at each call, so a change there counts for the next setting.
      createResources: (setting: Parameters<CreateRuntimeResources>[0]) => [
        browsers.create(setting),
        ...(os.name === 'darwin' ? [simulators.create(setting)] : []),
        ...(setting.window && desk.backgroundMutationEnabled() ? [createWindow(setting.window)] : []),
      ],
      createFailureNotes: (root: string) => createFailureNotes({ root, system: os.name, toolchain }),
      idle: createIdleWatch(IDLE_RESOURCES_MS),
    },
    createTools: createWorkerTools({
      os,
      env: process.env,
      toolchain,
      policy: commandPolicy,
      blockedFolders,
      listAgentSessions: deps.listAgentSessions,
      bundledTools,
    }),
    agentTerminals: createAgentTerminals({
      os,
      env: process.env,
      toolchain,
      createProcesses,
      folder: tasksFolder,
      redact: createRedact(process.env),
    }),
    projectSecrets: projectSecretMask,
    commandTasks: createCommandTasks(blockedFolders.assertNotBlocked),
    commandSteps: {
      resolveSpawn: (command: string, args: readonly string[], env: Record<string, string | undefined>) =>
        resolveCommandSpawn(command, args, os.name, env),
      killTree: ({ pid }: { pid?: number }) => {
        // A child that could not be spawned has no pid, and then there is nothing to end. The call
        // is not awaited: `killTree` returns before the tree is gone.
        if (pid) void endWindowsTree(os, pid)
      },
    },
    killAll: ledger.killAll,
    selfTests: createSelfTests({
      os,
      userData: lifecycle.dataFolder,
      launch: (env) => os.startScript('node-script-host', env),
      environment: toolchain.backgroundEnvironment,
      // Looked up at each call, so the search uses the child path as it is then and not as it was
      // when the parts were built.
      ripgrep: () => findRipgrep(os.name, toolchain.childPath(), bundledTools),
    }),
    simulator: simulators.availability,
  }
}
