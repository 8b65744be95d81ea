import { rm } from 'node:fs/promises'
import type { TaskAction } from '../../../shared/tasks/controls.ts'
import type { StartedTask } from '../../../shared/tasks/start-input.ts'
import { awaitsPaste, isCommandLineAgent, isFinished, isWorkerTask } from '../../../shared/tasks/states.ts'
import type { BackgroundTask, TaskRunner } from '../../../shared/tasks/task.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { cutCharsSafe } from '../../../shared/util/cut-text.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { runSteps } from '../../../shared/util/run-steps.ts'
import { grantHost } from '../../safety/commands/verdict.ts'
import { registerDiskProducer } from '../../storage/disk-pressure.ts'
import { createStepRunner } from '../commands/run-step.ts'
import type { CrewHooks } from '../contract/crew-hooks.ts'
import { BackgroundWorkerPause, JARN_STOPPED } from '../contract/pause.ts'
import type { BackgroundTaskManager } from '../contract/task-manager.ts'
import { ownTasks } from '../own-tasks.ts'
import { HistoryFile } from '../records/history-file.ts'
import { restoreTaskRecovery } from '../records/recovery.ts'
import { TaskRecords } from '../records/task-records.ts'
import { withoutServiceIds } from '../reports/without-service-ids.ts'
import { storeFirstMessages } from '../runtime/state-file.ts'
import type { TaskRuntime } from '../runtime/task-runtime.ts'
import type { WorkerRunResult } from '../worker/options.ts'
import { createControls } from './controls.ts'
import type { TaskManagerDeps } from './deps.ts'
import { createMailboxPosts } from './mailbox-posts.ts'
import { newResources } from './new-resources.ts'
import { createWorkerTaskRunner } from './run-worker-task.ts'
import { createRuntimes } from './runtimes.ts'
import { newTask, taskToJoin } from './start-task.ts'
import { createTaskQueue, type RunSlot } from './task-queue.ts'
import {
  askUser,
  beginTask,
  cancelTask,
  completeTask,
  failTask,
  interruptTask,
  pauseTask,
  settleWork,
  stopResources,
  type TaskReport,
} from './transitions.ts'
import { createWorkspaces } from './workspaces.ts'

const ERROR_CHARS = 2000
const REASON_CHARS = 200
const FOLLOW_UPS_MAX = 10
const ASK_IDS_MAX = 10
const HISTORY_CAP_BYTES = 8_000_000
const BUDGET_LINE = {
  paused: 'Paused at its spending safety net. Continue to keep going.',
  near: 'Close to its spending safety net. Continue to keep going.',
}

/** Owns all background tasks, from their start to their report. */
export function createTaskManager(deps: TaskManagerDeps) {
  const { folder, historyPath, redact, crews, agentTerminals, values, mailbox, now = Date.now } = deps
  const canceled = new Set<string>()
  /** What the user wrote to a task whose runtime is not open yet. */
  const earlyMessages = new Map<string, string[]>()
  const isoNow = () => new Date(now()).toISOString()
  let isDisposed = false

  const records = new TaskRecords({
    ...(historyPath && { file: new HistoryFile(historyPath) }),
    onRemoved(id) {
      canceled.delete(id)
      earlyMessages.delete(id)
      agentTerminals?.forget(id)
      void runtimes.close(id)
    },
    now,
  })
  const changed = (task: BackgroundTask, durable?: boolean) => records.changed(task, durable)
  /** Stores and publishes a change that does not make the task newer. */
  const noted = (task: BackgroundTask) => {
    records.touched(task)
    records.saveAndPublish()
  }
  const posts = createMailboxPosts({ mailbox, redact, crews })

  /** The yes to a machine may have been taken back since the task's last run. */
  const keepsApproval = (key: string): boolean =>
    grantHost(key) === undefined || deps.places.hostGrants().includes(key)

  const runtimes = createRuntimes({
    folder,
    crews,
    runtime: { ...deps.runtime, policy: deps.policy, keepsApproval },
    namesAccountSite: deps.namesAccountSite,
    isRunning: (id) => queue.holds(id),
    // The changes of a canceled task can still be reviewed once its run has ended.
    isCanceled: (id) => (canceled.has(id) && queue.holds(id)) || isDisposed,
    resumeAfterSignIn,
    onBrowser(task, choice) {
      task.handoffBrowser = choice
      changed(task, false)
    },
    onChange(task, runtime) {
      const resources = newResources(task, runtime.list(), redact, now())
      if (!resources) return
      task.resources = resources
      changed(task, false)
    },
  })

  function ask(task: BackgroundTask, text: string, isSignIn?: boolean): void {
    askUser(task, redact(text), runtimes.get(task.id)?.signInFor(text, isSignIn))
    changed(task)
    posts.postQuestion(task)
  }

  const runWorker = createWorkerTaskRunner({ ...deps, changed, ask })

  /** Shows on the record what the task's copy holds. */
  function showWorkspace(task: BackgroundTask, { workspace }: TaskRuntime): void {
    task.workspacePath = workspace.path
    task.workspaceBase = workspace.base
    task.resultPath = workspace.path
    task.execution = { mode: 'local-background', recoverable: true }
    if (workspace.contract && !task.surface) task.workspaceContract = workspace.contract
  }

  async function reportOf(
    task: BackgroundTask,
    runtime: TaskRuntime,
    end: Extract<WorkerRunResult, { end: 'answered' }>,
  ): Promise<TaskReport> {
    const answer = withoutServiceIds(values?.take(task.id, end.answer) ?? end.answer)
    const { command, correction } = end.failedCheck ?? {}
    // The worker was told of it and still reports something else.
    const summary = redact(correction ? `${correction} (\`${command}\`)\n\n${answer}` : answer)
    return {
      summary,
      spoken: redact(correction ?? end.spoken ?? deps.spokenOutcomeOf(summary)),
      success: end.success === 'done' ? undefined : end.success,
      left: end.left && { ...end.left, what: redact(end.left.what) },
      failedCheck: command && redact(command),
      // Without a project of the user's there is nothing to apply: the result lies in the task's own folder.
      changes: task.surface ? false : await runtime.hasChanges().catch(() => undefined),
    }
  }

  async function runAgentTask(task: BackgroundTask, { controller: { signal } }: RunSlot): Promise<void> {
    if (!task.surface) await deps.places.folderGate(task.projectPath)
    const runtime = await runtimes.openRuntime(task)
    signal.throwIfAborted()
    showWorkspace(task, runtime)
    changed(task)
    for (const text of earlyMessages.get(task.id) ?? []) await runtime.message(text)
    earlyMessages.delete(task.id)
    for (;;) {
      const end = await runWorker(task, runtime, signal)
      signal.throwIfAborted()
      if (end.end === 'budget') {
        task.budgetStop = { kind: end.kind }
        throw new BackgroundWorkerPause(BUDGET_LINE[end.kind])
      }
      if (end.end === 'asked') return
      const report = await reportOf(task, runtime, end)
      signal.throwIfAborted()
      // The user wrote while the result was inspected.
      if (runtime.hasMessages()) continue
      completeTask(task, report)
      await deps.fileReport?.(task)
      return
    }
  }

  async function runCommandTask(task: BackgroundTask, { controller: { signal } }: RunSlot): Promise<void> {
    const run = deps.commandTasks?.[task.kind]
    if (!run) throw new Error('This kind of task is not available.')
    await deps.places.folderGate(task.projectPath)
    const runStep = createStepRunner({ ...deps.stepRunner, task, signal, redact, changed })
    const summary = await run(task, runStep)
    signal.throwIfAborted()
    completeTask(task, { summary: redact(summary), spoken: '' })
  }

  /** Settles the record of a run that stopped early. */
  function stoppedEarly(task: BackgroundTask, error: unknown): void {
    // The user may have paused it, or it has asked.
    if (isDisposed || isFinished(task) || task.status === 'paused' || task.status === 'waiting_for_input')
      return
    const reason = cutCharsSafe(redact(messageOf(error)), ERROR_CHARS)
    if (error instanceof BackgroundWorkerPause) pauseTask(task, reason)
    else failTask(task, reason)
  }

  async function run(task: BackgroundTask, slot: RunSlot): Promise<void> {
    beginTask(task)
    changed(task)
    try {
      await (task.kind === 'agent-task' ? runAgentTask(task, slot) : runCommandTask(task, slot))
    } catch (error) {
      if (!canceled.has(task.id)) stoppedEarly(task, error)
    }
    await endRun(task)
  }

  /** Ends what a task has used that is over: processes, browser, devices and leases. Its result stays. */
  function releaseAll(task: BackgroundTask): void {
    const { id, status, kind, error } = task
    if (task.crew) crews?.worker(task)?.end()
    // Also a worker that didn't reach its goal may have left something for the user, such as a form to send.
    const hasReported = status === 'completed' || (status === 'failed' && !error)
    if (hasReported) {
      void runtimes.get(id)?.finish()
      return
    }
    void runtimes.close(id)
    if (kind === 'agent-task') attempt(() => deps.onCancel?.(id))
  }

  async function endRun(task: BackgroundTask): Promise<void> {
    settleWork(task)
    queue.release(task.id)
    if (isDisposed) return
    if (task.status === 'paused')
      await runtimes
        .get(task.id)
        ?.settleInterrupted()
        .catch(() => {})
    if (isFinished(task) && task.status !== 'canceled') releaseAll(task)
    if (values?.purgeCollectedValues(task)) await deleteFolder(task)
    changed(task)
    if (isFinished(task) && task.status !== 'canceled') posts.postResult(task)
    queue.pump()
  }

  /** The folder may hold what must not be kept: the conversation, outputs and logs. */
  async function deleteFolder(task: BackgroundTask): Promise<void> {
    task.execution = { mode: 'local-background', recoverable: false }
    task.folderDeleted = true
    await runtimes.close(task.id)
    // The end of its processes has just listed them once more.
    delete task.resources
    await rm(runtimes.folderOf(task.id), { recursive: true, force: true }).catch(() => {})
  }

  const queue = createTaskQueue({ tasks: () => records.all(), run })

  /** Hands a further instruction to the task's worker, now or when it starts. */
  async function followUp(task: BackgroundTask, text: string): Promise<void> {
    // The runtime of a paused task may be closed. Its folder keeps the text also over a restart.
    const isPaused = task.workspacePath !== undefined && !queue.holds(task.id)
    const runtime = runtimes.get(task.id) ?? (isPaused ? await runtimes.openRuntime(task) : undefined)
    if (runtime) return runtime.message(text)
    const held = earlyMessages.get(task.id) ?? []
    if (held.length >= FOLLOW_UPS_MAX)
      throw new Error('This task has not started yet. Send this again when it runs.')
    earlyMessages.set(task.id, [...held, text])
  }

  const workspaces = createWorkspaces({
    folder,
    records,
    runtimes,
    queue,
    copies: deps.runtime.copies,
    redact,
    isDisposed: () => isDisposed,
    now,
  })

  function forCrewWorkers(ids: readonly string[], act: (worker: CrewHooks) => void): void {
    for (const id of ids) {
      const task = records.get(id)
      const worker = task?.crew && crews?.worker(task)
      if (worker) act(worker)
    }
  }

  let settled = Promise.resolve()
  const controls = createControls({
    queue,
    runtimes,
    crews,
    agentTerminals,
    changed,
    found: noted,
    followUp,
    askToSignIn(task, prompt) {
      askUser(task, '', prompt)
      changed(task)
      posts.postQuestion(task)
    },
    settled: () => settled,
    now,
  })

  function known(id: string): BackgroundTask {
    const task = records.get(id)
    if (!task) throw new Error('That task is not in the list any more.')
    return task
  }

  async function resumeAfterSignIn(id: string, note: string): Promise<boolean> {
    const task = records.get(id)
    if (task?.status !== 'waiting_for_input') return false
    await controls.released(task)
    if (task.status !== 'waiting_for_input' || queue.holds(id)) return false
    try {
      await controls.control(task, 'message', { text: note })
      return true
    } catch (error) {
      console.warn('[jarn-background] sign-in close could not resume the task:', messageOf(error))
      return false
    }
  }

  function closeTerminal(task: BackgroundTask): void {
    const resources = agentTerminals?.close(task.id)
    if (resources) task.resources = resources
  }

  function cancel(id: string): boolean {
    const task = records.get(id)
    if (task && awaitsPaste(task)) {
      task.delivered = true
      changed(task)
      return true
    }
    if (!task || isFinished(task)) return false
    canceled.add(id)
    cancelTask(task)
    closeTerminal(task)
    queue.slotOf(id)?.controller.abort(new Error('Canceled'))
    releaseAll(task)
    // The end of a run does the same.
    if (!queue.holds(id) && values?.purgeCollectedValues(task))
      runSteps('deleting a canceled task', () => deleteFolder(task))
    changed(task)
    posts.postResult(task)
    queue.pump()
    return true
  }

  /** Brings the records of an earlier run of the application in line with what is left of them. */
  function restore(task: BackgroundTask): void {
    restoreTaskRecovery(task, folder, (command, args, workspace) => {
      const { verdict } = deps.policy.classifyCommand(command, args, { workspace, crew: true })
      return verdict === 'allow'
    })
    if (!isFinished(task)) {
      stopResources(task)
      if (task.signIn) {
        // The page that it was about has closed. The worker opens it again, and then makes a new offer.
        task.question = `I need you to sign in to ${task.signIn.host}. Shall I open the page again?`
        delete task.signIn
      }
      const wasRunning = task.status === 'running' || task.status === 'queued'
      interruptTask(task)
      if (wasRunning && isWorkerTask(task))
        task.execution = {
          mode: 'local-background',
          recoverable: false,
          ...task.execution,
          interruptedAt: isoNow(),
        }
    }
    records.touched(task)
  }

  function interrupt(task: BackgroundTask): void {
    interruptTask(task)
    if (isWorkerTask(task))
      task.execution = {
        mode: 'local-background',
        recoverable: task.workspacePath !== undefined,
        interruptedAt: isoNow(),
      }
    else closeTerminal(task)
    task.updatedAt = isoNow()
    records.touched(task)
  }

  async function eraseTasks(
    tasks: readonly BackgroundTask[],
    { keepsReports = false }: { keepsReports?: boolean } = {},
  ): Promise<void> {
    for (const { id, kind } of tasks) if (kind === 'agent-task') attempt(() => deps.onDismiss?.(id))
    records.remove(tasks)
    await Promise.all(tasks.map(deleteFolder))
    if (keepsReports) return
    // The plan of the project links the other reports.
    const reports = tasks.flatMap(({ reportPath, reportProject }) =>
      reportProject ? [] : (reportPath ?? []),
    )
    for (const path of reports) await rm(path, { force: true }).catch(() => {})
  }

  /** Notes a further ask that told the task something. */
  function noteAsk(task: BackgroundTask, askId?: string): void {
    const asks = task.joinedAskIds ?? []
    const isNewAsk = askId && task.askId && askId !== task.askId && !asks.includes(askId)
    if (!isNewAsk || asks.length >= ASK_IDS_MAX) return
    task.joinedAskIds = [...asks, askId]
    changed(task)
  }

  /** Adds a request to the task that already runs, or that goes on with it in its copy. */
  async function joinRecentLaunch(task: BackgroundTask, goal: string, askId?: string): Promise<StartedTask> {
    noteAsk(task, askId)
    if (isFinished(task)) await controls.goOn(task, goal)
    else if (goal.toLowerCase() !== task.goal.toLowerCase()) await followUp(task, goal)
    const seconds = Math.round((now() - Date.parse(task.createdAt)) / 1000)
    console.log(`[jarn-background] follow-up joined task ${task.id.slice(0, 8)} (${seconds} s after launch)`)
    return { ...structuredClone(task), joinedFollowUp: true }
  }

  const manager: BackgroundTaskManager = {
    async start(input, options = {}) {
      const scopeNow = await deps.memory.scope().catch(() => null)
      // Another account's memory may be open by now, and the run has to find that out.
      const memoryScope = scopeNow && (options.ownerScope ?? scopeNow)
      const isExpected = (id: string) => records.get(id)?.collectsValues === true
      const joined = options.setupValues ? undefined : taskToJoin(records.all(), input, now(), isExpected)
      if (joined) return joinRecentLaunch(joined, input.goal, input.askId)
      // On its own, the goal says too little.
      if (input.continues) throw new Error('No worker that can be told more is busy there now.')
      const task = newTask(input, {
        folder,
        account: options.ownerScope ?? deps.accountId(),
        memoryScope: memoryScope ?? undefined,
        parsePlan: deps.inputs.parsePlan,
        assertNotBlocked: deps.assertNotBlocked,
        now: now(),
      })
      if (isCommandLineAgent(task) && !agentTerminals)
        throw new Error('Claude Code and Codex cannot be started from here yet.')
      if (task.kind !== 'agent-task' && !deps.commandTasks?.[task.kind])
        throw new Error('This kind of task is not available.')
      if (options.setupValues) {
        values?.expect(task.id, options.setupValues)
        task.collectsValues = true
      }
      records.add(task)
      if (isCommandLineAgent(task)) {
        task.status = 'running'
        agentTerminals!.startCliTask(task, {
          changed(durable) {
            changed(task, durable)
            if (durable && isFinished(task)) posts.postResult(task)
          },
          cancel: () => cancel(task.id),
        })
      }
      changed(task)
      queue.pump()
      return structuredClone(task)
    },

    list: () => structuredClone([...records.copies()]),
    subscribe: (listener) => records.subscribe(listener),

    control: ((id: string, action: TaskAction, input: unknown) =>
      controls.control(known(id), action, input)) as BackgroundTaskManager['control'],

    async answer(id, text, askId) {
      const task = known(id)
      const result = await controls.control(task, 'message', { text })
      noteAsk(task, askId)
      return result
    },

    cancel,

    dismiss(id) {
      const task = records.get(id)
      if (!task || task.status === 'running' || task.status === 'queued' || queue.holds(id)) return false
      if (task.dismissedAt) return true
      task.dismissedAt = isoNow()
      if (values?.purgeCollectedValues(task)) runSteps('deleting a dismissed task', () => deleteFolder(task))
      noted(task)
      runSteps('cleaning up after a dismissed task', workspaces.pruneWorkspaces)
      if (task.kind === 'agent-task') attempt(() => deps.onDismiss?.(id))
      return true
    },

    async erase({ workers, isHistory } = {}) {
      const own = ownTasks(records.all(), deps.accountId())
      const ended = own.filter((task) => isFinished(task) && !queue.holds(task.id))
      if (workers) return eraseTasks(ended.filter(({ id }) => workers.includes(id)))
      const unneeded = await workspaces.unneeded(
        ended.filter(({ crew, dismissedAt }) => !crew && (!isHistory || dismissedAt)),
      )
      // A failed task may have been resumed meanwhile.
      await eraseTasks(
        unneeded.filter((task) => isFinished(task) && !queue.holds(task.id)),
        { keepsReports: isHistory },
      )
    },

    async eraseJob(jobId) {
      const tasks = ownTasks(records.all(), deps.accountId()).filter(({ job }) => job?.id === jobId)
      for (const { id } of tasks) cancel(id)
      const [atWork, ended] = [true, false].map((holds) =>
        tasks.filter(({ id }) => queue.holds(id) === holds),
      )
      // A canceled run may take a moment to end.
      for (const task of atWork!)
        runSteps('erasing a canceled task', async () => {
          await queue.slotOf(task.id)?.ended
          await eraseTasks([task])
        })
      await eraseTasks(ended!)
    },

    markDelivered(id, isDelivered) {
      const task = records.get(id)
      if (!task) return
      task.delivered = isDelivered
      changed(task)
    },

    resumeAfterSignIn,
    pictures: (id) => runtimes.get(id)?.pipSource(),
    finalPage: async (id) => (await runtimes.get(id)?.lastHandoffPage()) ?? '',

    revokeApproval(key) {
      for (const runtime of runtimes.all())
        if (runtime.approvals.remove(key)) runSteps('storing a withdrawn approval', () => runtime.save())
    },

    noteRunner(id, provider: TaskRunner['provider'], given) {
      const task = records.get(id)
      const reason = given && cutCharsSafe(redact(given), REASON_CHARS)
      if (!task || (task.runner?.provider === provider && task.runner.reason === reason)) return
      task.runner = { provider, ...(reason && { reason }) }
      changed(task, false)
    },

    busy: (ids) => ids.some((id) => queue.holds(id) || runtimes.get(id)?.isBusy()),
    crewLink: (id) => records.get(id)?.crew ?? null,
    async stopTaskProcesses(ids) {
      const counts = await Promise.all(ids.map((id) => runtimes.get(id)?.stopProcesses() ?? 0))
      return counts.reduce((sum, count) => sum + count, 0)
    },
    crewCopyRemoved: workspaces.crewCopyRemoved,
    hideCrewViews: (ids) => forCrewWorkers(ids, (worker) => worker.hideViews()),
    showCrewViews: (ids) => forCrewWorkers(ids, (worker) => worker.showViews()),
    noteReview(ids) {
      for (const task of ids.flatMap((id) => records.get(id) ?? [])) {
        task.reviewedAt = isoNow()
        noted(task)
      }
    },
  }

  return {
    ...manager,

    /** Reads the stored tasks. Nothing runs before that. */
    load(): void {
      records.load()
      for (const task of records.all()) {
        restore(task)
        // Jarn ended before the folder was deleted.
        if (task.folderDeleted) runSteps('deleting a purged task', () => deleteFolder(task))
      }
      registerDiskProducer({
        name: 'task-history',
        capBytes: HISTORY_CAP_BYTES,
        dirs: historyPath ? [historyPath] : [],
        prune: ({ capBytes }) => records.compactHistory(capBytes),
      })
      settled = workspaces.settleChanges()
      runSteps('inspecting finished tasks', async () => {
        await settled
        await workspaces.refreshCompletedWorkspaceOutcomes()
        await workspaces.pruneWorkspaces()
      })
    },

    /** For the end of the application: stops everything, and keeps what can go on later. */
    dispose(): void {
      if (isDisposed) return
      isDisposed = true
      queue.stop(JARN_STOPPED)
      runtimes.shutdownNow()
      for (const [id, texts] of earlyMessages) attempt(() => storeFirstMessages(runtimes.folderOf(id), texts))
      for (const task of records.all()) if (!isFinished(task)) interrupt(task)
      records.dispose()
    },
  }
}
