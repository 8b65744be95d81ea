/*
 * Builds the background task area and ties it to the application's lifecycle. The cloud driver,
 * the manager and the updates need one another, so some of their links are closures that look up
 * `manager` or `updates` only when called. Nothing is loaded or open to pages until the lifecycle
 * starts the area. From then on pages start and steer tasks through messages, the manager's
 * changes flow to the updates, and answers come back through the mailbox. Clean-up hooks end the
 * work when the application goes.
 */
import { existsSync } from 'node:fs'
import type { Platform } from '../../platform/platform.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import { createCallAsUser } from '../backend/call-as-user.ts'
import type { Backend } from '../backend/install.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { createBackgroundRoute } from '../mailbox/routes.ts'
import type { TaskMailbox } from '../mailbox/task-mailbox.ts'
import type { BlockedFolders } from '../safety/blocked-folders/blocked-folders.ts'
import type { CommandPolicy } from '../safety/commands/policy.ts'
import { createOrdersReader } from '../safety/orders/orders-reader.ts'
import type { Storage } from '../storage/install.ts'
import { getDeviceId } from '../telemetry/analytics/device-id.ts'
import { track } from '../telemetry/analytics/track.ts'
import { createManagedSessionDriver } from './cloud/cloud-turns.ts'
import { createResearch } from './cloud/research.ts'
import { createSessionClient } from './cloud/session-client.ts'
import { asCommandTask } from './commands/command-tasks.ts'
import { DELEGATE_DRAFT_FILE } from './contract/project-copies.ts'
import { delegateFollowup } from './delegation/follow-up.ts'
import { createEnvironmentNote } from './environment-note.ts'
import { createCollectedValues } from './inputs/collected-values.ts'
import { createTaskInputs } from './inputs/task-inputs.ts'
import type { TaskManagerDeps } from './manager/deps.ts'
import { createTaskManager } from './manager/task-manager.ts'
import { ownTasks } from './own-tasks.ts'
import { createRedact } from './redact.ts'
import { reportPlanUpdate, type TaskPlanUpdate, taskResultPlanUpdate } from './reports/plan-rows.ts'
import { createReportFiler } from './reports/report-file.ts'
import { registerTaskOps } from './task-ops.ts'
import { registerTaskStart, type TaskStartDeps } from './task-start.ts'
import { createTaskUpdates, type TaskUpdatesDeps } from './task-updates.ts'
import { createBackgroundTelemetry } from './telemetry.ts'
import { createWorkerTurn } from './worker/turns/turn-client.ts'

/** What the manager is given by the folders beside it. */
type TaskParts = Pick<
  TaskManagerDeps,
  | 'runtime'
  | 'createTools'
  | 'connectedServices'
  | 'searchWeb'
  | 'namesAccountSite'
  | 'places'
  | 'projectSecrets'
  | 'spokenOutcomeOf'
  | 'crews'
  | 'agentTerminals'
  | 'commandTasks'
> & {
  /**
   * Goes into the `stepRunner` of the manager, together with the system, the environment and the
   * toolchain.
   */
  commandSteps: Pick<TaskManagerDeps['stepRunner'], 'resolveSpawn' | 'killTree'>
  /** Ends every process that a task has started, when the application ends. */
  killAll(reason: string): unknown
}

/** What pages may start, and who hears of the changes. */
interface TaskNeighbours<Skill extends { version: string }, Runtime> {
  /**
   * The two omitted members are filled in at the start: the message channel, and a `startTask`
   * that leads to the manager.
   */
  start: Omit<TaskStartDeps<Skill, Runtime>, 'messages' | 'startTask'>
  /**
   * What is omitted here is supplied by `installTasks` from the manager, the telemetry and the
   * reports.
   */
  updates: Omit<
    TaskUpdatesDeps<TaskPlanUpdate>,
    | 'list'
    | 'own'
    | 'recordTelemetry'
    | 'reportPlanUpdate'
    | 'taskResultPlanUpdate'
    | 'markDelivered'
    | 'draftFile'
    | 'delegateFollowup'
  >
  /** Calls back when the character page begins to take asks. */
  onCharacterListening(callback: () => void): unknown
}

interface TasksDeps<Skill extends { version: string }, Runtime> {
  platform: Pick<Platform, 'messages' | 'os'>
  lifecycle: Lifecycle
  storage: Pick<Storage, 'sealed'>
  backend: Pick<Backend, 'access'>
  memory: TaskManagerDeps['memory']
  mailbox: TaskMailbox
  commandPolicy: CommandPolicy
  toolchain: Toolchain
  /**
   * Both functions are handed on without their object, so they must work without `this`. The first
   * goes to the manager, the second to the copying of sources.
   */
  blockedFolders: Pick<BlockedFolders, 'assertNotBlocked' | 'isBlockedPath'>
  parts: TaskParts
  neighbours: TaskNeighbours<Skill, Runtime>
  /** Further notes for a worker about its goal. */
  notes?: Parameters<typeof createEnvironmentNote>[0]['notes']
}

export type Tasks = ReturnType<typeof installTasks>

/** Work in the background: its queue, its workers and its history. */
export function installTasks<Skill extends { version: string }, Runtime>(deps: TasksDeps<Skill, Runtime>) {
  const { platform, lifecycle, storage, backend, mailbox, commandPolicy, toolchain, parts, neighbours } = deps
  const { os, messages } = platform
  // Takes out the two members that are not passed to the manager as they are, so that `given` can
  // be spread into its dependencies.
  const { commandSteps, killAll, ...given } = parts
  const telemetry = createBackgroundTelemetry(track)
  const { projectRootOf } = neighbours.updates
  const callSession = createSessionClient(backend.access)
  // `manager` is declared further down. This is sound only because nothing calls `taskOf` before
  // the manager exists, so the driver must not call it while it is being created.
  const taskOf = (taskId: string) => manager.list().find(({ id }) => id === taskId)
  const cloud = createManagedSessionDriver({
    call: callSession,
    local: createWorkerTurn(backend.access),
    // Tells both the telemetry and the task which provider does the work. Only the telemetry gets
    // the code, and only the task gets the reason.
    onProvider(taskId, provider, reason, code) {
      telemetry.onProvider(taskId, provider, code)
      manager.noteRunner(taskId, provider, reason)
    },
    taskOf,
    // Read when it is asked for, so installing the area does not touch the sealed storage for it.
    deviceId: () => getDeviceId(storage.sealed),
  })
  // Created after the cloud driver, whose `turn` it takes as a value, and before the updates,
  // which take `list` and `markDelivered` from it in the same way.
  const manager = createTaskManager({
    ...given,
    runtime: { ...given.runtime, readOrders: createOrdersReader(createCallAsUser(backend.access)) },
    folder: lifecycle.keep('tasks'),
    historyPath: lifecycle.keep('taskHistory', {
      // A request to delete particular asks erases nothing through this hook. One without ids
      // erases the history, while deleting the memory calls `erase` with no such limit.
      asks: (askIds) => (askIds ? undefined : manager.erase({ isHistory: true })),
      memory: () => manager.erase(),
    }),
    policy: commandPolicy,
    turn: cloud.turn,
    research: createResearch({ call: callSession, askIdOf: (taskId) => taskOf(taskId)?.askId }),
    // Cancelling and dismissing do not wait for the cloud, so a slow connection cannot hold up the
    // manager.
    onCancel: (id) => void cloud.cancel(id),
    onDismiss: (id) => void cloud.clear(id),
    mailbox,
    memory: deps.memory,
    accountId: lifecycle.accountId,
    assertNotBlocked: deps.blockedFolders.assertNotBlocked,
    inputs: createTaskInputs({ os, isBlockedPath: deps.blockedFolders.isBlockedPath }),
    values: createCollectedValues(),
    environmentNote: createEnvironmentNote({ os, toolchain, notes: deps.notes }),
    redact: createRedact(process.env),
    fileReport: createReportFiler({
      folder: lifecycle.keep('taskReports'),
      // A path that belongs to no known project serves as its own root.
      rootOf: (path) => projectRootOf(path) || path,
      // `updates` is created only after the manager, so a report must not be filed before
      // `installTasks` has got that far.
      onReport: (task, file) => updates.onReport(task, file),
    }),
    // Lists are sent as their lengths, so the tracked event holds the number of calls and not the
    // receipts themselves. Missing counts become 0.
    connectorReport: ({
      attached,
      attachedTokens = 0,
      connectedTools,
      finds = 0,
      viaCallTool,
      receipts,
      outcome,
    }) =>
      track('background_tools', {
        attached,
        attached_tokens: attachedTokens,
        connected_tools: connectedTools,
        finds,
        via_call_tool: viaCallTool?.length ?? 0,
        calls: receipts.length,
        outcome,
      }),
    stepRunner: {
      ...commandSteps,
      os,
      env: process.env,
      childPath: toolchain.childPath,
      resolveExecutable: toolchain.resolveExecutable,
    },
  })

  const updates = createTaskUpdates<TaskPlanUpdate>({
    ...neighbours.updates,
    list: manager.list,
    // Asks for the account at each call, so a change of account takes effect without building the
    // updates again.
    own: (tasks) => ownTasks(tasks, lifecycle.accountId()),
    recordTelemetry: telemetry.onTasks,
    reportPlanUpdate,
    taskResultPlanUpdate,
    markDelivered: manager.markDelivered,
    draftFile: DELEGATE_DRAFT_FILE,
    // A worker that found nothing to write has said so on the card.
    delegateFollowup: (deliver, draft) =>
      draft && existsSync(draft) ? delegateFollowup(deliver, draft) : null,
  })

  const own = () => [...ownTasks(manager.list(), lifecycle.accountId())]
  // The tasks themselves do not change with the account, but the ones that belong to it do. The
  // same list is therefore sent through the updates once more.
  lifecycle.onAccountChange('tasks', () => updates.onChange(manager.list()))
  // The order matters: the manager is told to load before the updates subscribe and before pages
  // can reach the operations, so that a page does not act on a list that lacks the saved tasks.
  lifecycle.onStart('tasks', () => {
    // Not waited for, so the start of the area does not depend on how long this takes.
    void toolchain.primeLoginPath()
    manager.load()
    manager.subscribe(updates.onChange)
    neighbours.onCharacterListening(updates.deliverDrafts)
    registerTaskOps({ messages, manager, own })
    registerTaskStart({
      ...neighbours.start,
      messages,
      // Each start passes through `asCommandTask` first, so the manager gets the input as that
      // function returns it.
      startTask: (input) => manager.start(asCommandTask(input)),
    })
    mailbox.route('background', createBackgroundRoute(manager.answer))
  })
  lifecycle.onCleanUp('finish', 'tasks', updates.beforeQuit)
  // One exit may run more than one of these phases, so `dispose` and `killAll` must bear being
  // called again. The manager comes first, so that it is already disposed of when the processes
  // are ended.
  for (const phase of ['will-quit', 'relaunch', 'process-exit'] as const) {
    lifecycle.onCleanUp(phase, 'tasks', () =>
      runSteps(
        `ending the background tasks at ${phase}`,
        () => manager.dispose(),
        () => killAll(phase),
      ),
    )
  }

  return {
    manager,
    own,
    takeHandedDraft: updates.takeHandedDraft,
    /** Whether an update must wait. */
    backgroundBusy: () =>
      manager
        .list()
        .some(
          ({ status, changing }) => status === 'running' || status === 'queued' || changing !== undefined,
        ),
  }
}
