import { join } from 'node:path'
import type { Platform } from '../../platform/platform.ts'
import type { BackgroundTask } from '../../shared/tasks/task.ts'
import type { Backend } from '../backend/install.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { createBackgroundRoute } from '../mailbox/routes.ts'
import type { TaskMailbox } from '../mailbox/task-mailbox.ts'
import type { CommandPolicy } from '../safety/commands/policy.ts'
import { createEnvironmentNote } from './environment-note.ts'
import type { TaskManagerDeps } from './manager/deps.ts'
import { createTaskManager } from './manager/task-manager.ts'
import { createRedact } from './redact.ts'
import { createReportFiler, type RootOf } from './reports/report-file.ts'
import { registerTaskOps } from './task-ops.ts'
import { createWorkerTurn } from './worker/turns/turn-client.ts'

const TASKS_FOLDER = 'tasks'
const REPORTS_FOLDER = 'reports'
const HISTORY_FILE = 'task-history.json'

/** What the manager is given by the folders beside it. */
type TaskParts = Pick<
  TaskManagerDeps,
  | 'runtime'
  | 'createTools'
  | 'connectedServices'
  | 'inputs'
  | 'places'
  | 'projectSecrets'
  | 'spokenOutcomeOf'
  | 'values'
  | 'crews'
  | 'agentTerminals'
  | 'commandTasks'
> & { commandSteps: Pick<TaskManagerDeps['stepRunner'], 'resolveSpawn' | 'killTree'> }

interface TasksDeps {
  platform: Pick<Platform, 'application' | 'messages' | 'os'>
  lifecycle: Lifecycle
  backend: Pick<Backend, 'access'>
  memory: TaskManagerDeps['memory']
  mailbox: TaskMailbox
  commandPolicy: CommandPolicy
  toolchain: Toolchain
  parts: TaskParts
  /** Returns the root of the project that holds the path, or the path itself. */
  rootOf: RootOf
  /** Further notes for a worker about its goal. */
  notes?: readonly ((goal: string) => Promise<string>)[]
  onReport(task: BackgroundTask, file: string): void
  onConnectorReport?: TaskManagerDeps['onConnectorReport']
}

export type Tasks = ReturnType<typeof installTasks>

/** Work in the background: its queue, its workers and its history. */
export function installTasks(deps: TasksDeps) {
  const { platform, lifecycle, backend, mailbox, commandPolicy, toolchain, parts, rootOf } = deps
  const { os, application, messages } = platform
  const { userData } = application.paths
  const { commandSteps, ...given } = parts
  const manager = createTaskManager({
    ...given,
    folder: join(userData, TASKS_FOLDER),
    historyPath: join(userData, HISTORY_FILE),
    policy: commandPolicy,
    turn: createWorkerTurn(backend.access),
    mailbox,
    memory: deps.memory,
    environmentNote: createEnvironmentNote({ os, toolchain, notes: deps.notes }),
    redact: createRedact(process.env),
    fileReport: createReportFiler({
      folder: join(userData, REPORTS_FOLDER),
      rootOf,
      onReport: deps.onReport,
    }),
    onConnectorReport: deps.onConnectorReport,
    stepRunner: {
      ...commandSteps,
      os,
      env: process.env,
      childPath: toolchain.childPath,
      resolveExecutable: toolchain.resolveExecutable,
    },
  })

  lifecycle.onStart('tasks', () => {
    void toolchain.primeLoginPath()
    manager.load()
    registerTaskOps({ messages, manager })
    mailbox.route('background', createBackgroundRoute(manager.answer))
  })
  for (const phase of ['will-quit', 'relaunch', 'process-exit'] as const)
    lifecycle.onCleanUp(phase, 'tasks', manager.dispose)

  return {
    manager,
    /** Whether an update must wait. */
    backgroundBusy: () => manager.list().some(({ status }) => status === 'running' || status === 'queued'),
  }
}
