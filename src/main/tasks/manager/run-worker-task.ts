import { join } from 'node:path'
import { formatMemoryReference } from '../../../shared/memory/reference.ts'
import { hasUntrusted, withoutUntrusted, wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import type { BackgroundTask, HeldCommand } from '../../../shared/tasks/task.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { trackBackgroundSearchTool } from '../browser/search/track-searches.ts'
import type { Research } from '../cloud/research.ts'
import { BackgroundWorkerPause } from '../contract/pause.ts'
import { SOURCES_FOLDER } from '../contract/project-copies.ts'
import type { WorkerTool } from '../contract/worker-tool.ts'
import { endedRun } from '../records/run-record.ts'
import { boundedOutput } from '../records/step-output.ts'
import { isConflictNote } from '../runtime/conflict-note.ts'
import type { TaskRuntime } from '../runtime/task-runtime.ts'
import { testFileFromGoal } from '../worker/goal-test-file.ts'
import { openingMessage } from '../worker/opening.ts'
import type { BackgroundWorkerOptions, WorkerRunResult } from '../worker/options.ts'
import { loadProjectInstructions } from '../worker/project-instructions.ts'
import { runBackgroundWorker } from '../worker/run-worker.ts'
import { toolsWithoutServices } from '../worker/tools/no-services.ts'
import type { TaskManagerDeps } from './deps.ts'
import { trackSearch } from './track-search.ts'

const OUTPUT_CHARS = 4000
const LONG_OUTPUTS = 20
const OLDER_OUTPUT_CHARS = 500
const LABEL_CHARS = 160
const ACTIVITY_CHARS = 200
const MEMORY_CHARS = 2400
const MEMORY_ROWS = 8
const HOST_FACTS = 40
const NAMES_HOST = /\b(?:ssh|scp|mosh)\s/
const MEMORY_KINDS = ['fact', 'preference'] as const
const MEMORY_CHANGED =
  'Memory access changed while this task was preparing. Restore the original account before resuming.'

const PRINTING_TOOLS = ['run_command', 'terminal']
const TOOL_LABELS: Record<string, string> = { read_file: 'Read', write_file: 'Write', list_files: 'List' }

interface WorkerTaskDeps extends TaskManagerDeps {
  changed(task: BackgroundTask, durable?: boolean): void
  /** Puts the worker's question to the user. */
  ask(task: BackgroundTask, question: string, isSignIn?: boolean): void
}

/** Returns the function that runs a worker on its task until it answers, asks or must stop. */
export function createWorkerTaskRunner(deps: WorkerTaskDeps) {
  const { redact, changed, memory, places } = deps

  /** Facts about the user's machines, from everything that Jarn remembers. */
  async function hostFacts({ memoryScope }: BackgroundTask): Promise<string[]> {
    if (!memoryScope) return []
    const query = { scope: 'all', kinds: MEMORY_KINDS, limit: Number.POSITIVE_INFINITY } as const
    const records = await memory.retrieve(query, memoryScope).catch(() => [])
    return records
      .map(({ fact }) => fact)
      .filter((fact) => NAMES_HOST.test(fact))
      .slice(0, HOST_FACTS)
  }

  async function memoryReference(task: BackgroundTask): Promise<string | undefined> {
    const { account, memoryScope, projectName, projectPath } = task
    const user = deps.accountId()
    // While memory is off, its scope doesn't tell that.
    if (account && user && user !== account) throw new BackgroundWorkerPause(MEMORY_CHANGED)
    if (!memoryScope) return undefined
    const records = await memory
      .retrieve(
        {
          scope: 'project-or-global',
          kinds: MEMORY_KINDS,
          limit: MEMORY_ROWS,
          project: projectName,
          projectId: `path:${projectPath}`,
        },
        memoryScope,
      )
      .catch(() => [])
    const scopeNow = await memory.scope()
    // Memory is off.
    if (scopeNow === null) return undefined
    if (scopeNow !== memoryScope) throw new BackgroundWorkerPause(MEMORY_CHANGED)
    return formatMemoryReference(records, MEMORY_CHARS)
  }

  async function openingFor(task: BackgroundTask, root: string, notes: readonly string[]): Promise<string> {
    const { goal, workspaceContract: contract } = task
    const [testFile, environment, given] = await Promise.all([
      testFileFromGoal(goal, root),
      deps.environmentNote(task, root).catch(() => ''),
      deps.inputs.give(task, join(root, SOURCES_FOLDER)),
    ])
    const skipped = contract?.skipped?.slice(0, 5).map(({ path }) => path) ?? []
    const copy = contract
      ? ` The user's own project is ${contract.source}; you work on a private copy, and your changes reach the user's project only when they apply them. Cite files by their project-relative path.`
      : ''
    const leftOut =
      skipped.length > 0
        ? ` Left out of the copy (too large): ${skipped.join(', ')}. If the goal needs them, say so instead of concluding they do not exist.`
        : ''
    return openingMessage({ goal, root, testFile, notes: [environment, copy, leftOut, ...notes, given] })
  }

  function callbacksFor(task: BackgroundTask, runtime: TaskRuntime): Partial<BackgroundWorkerOptions> {
    const { workspace } = runtime
    return {
      async context() {
        const text = await memoryReference(task)
        if (text) runtime.privateTexts.read({ text, from: 'memory' })
        return text
      },
      async instructions(directories) {
        try {
          return await loadProjectInstructions(workspace, directories)
        } catch (error) {
          throw new BackgroundWorkerPause(
            messageOf(error) || 'The project instructions could not be loaded safely.',
          )
        }
      },
      async save(checkpoint) {
        await runtime.save(checkpoint)
        const { costUsd } = checkpoint.usage
        if (task.usage?.costUsd === costUsd) return
        task.usage = { costUsd }
        changed(task, false)
      },
      takeMessages() {
        const texts = runtime.takeMessages()
        for (const text of texts) {
          if (isConflictNote(text)) {
            runtime.privateTexts.read({ text, from: 'the project' })
            continue
          }
          runtime.privateTexts.heard(withoutUntrusted(text))
          if (hasUntrusted(text)) runtime.privateTexts.read({ text, from: 'the answer', kind: 'public' })
        }
        return texts
      },
      holdAddresses: runtime.privateTexts.holdAddresses,
      read(tool, text) {
        // The browser notes the page itself.
        if (tool === 'browser') return
        runtime.privateTexts.read({
          text,
          from: tool,
          kind: PRINTING_TOOLS.includes(tool) ? 'printed' : 'private',
        })
      },
      question: (text, isSignIn) => deps.ask(task, text, isSignIn),
      held(command?: HeldCommand) {
        if (command) task.heldCommand = { ...command, command: redact(command.command) }
        else delete task.heldCommand
        changed(task, false)
      },
      rememberHostGrant: (host) => places.rememberHostGrant(host),
      record({ tool, output, failed, detail }) {
        const name = TOOL_LABELS[tool] ?? tool.replaceAll('_', ' ')
        const shown = redact(output)
        const run = tool === 'run_command' ? endedRun(redact(detail), { output: shown, failed }) : undefined
        task.steps.push({
          label: ellipsize(oneLine(redact(`${name} ${detail}`)), LABEL_CHARS),
          command: tool,
          status: failed ? 'failed' : 'completed',
          output: boundedOutput(run?.output ?? shown, OUTPUT_CHARS),
          exitCode: run?.exitCode ?? null,
        })
        // The list goes to the pages with every change, so only the latest outputs stay long.
        const older = task.steps.at(-LONG_OUTPUTS - 1)
        if (older) older.output = boundedOutput(older.output, OLDER_OUTPUT_CHARS)
        changed(task, false)
      },
      activity(line) {
        if (line) task.activity = ellipsize(oneLine(redact(line)), ACTIVITY_CHARS)
        else delete task.activity
        changed(task, false)
      },
      maskSecrets: deps.projectSecrets(workspace.path),
      classifyText: (text) => deps.policy.classifyText(text, runtime.policyContext),
      repairOf: (command, args) =>
        deps.policy.classifyCommand(command, args, runtime.policyContext).remediation?.key,
    }
  }

  const webSearch = (task: BackgroundTask, runtime: TaskRuntime): WorkerTool => ({
    isReadOnly: () => true,
    async run(input, { signal }) {
      const query = textOr(input.query, '')
      await runtime.privateTexts.holdSearch(query)
      return trackSearch(
        task,
        redact(query),
        () => changed(task, false),
        () => deps.searchWeb(input, signal),
      )
    },
  })

  const delegateResearch = (
    taskId: string,
    { privateTexts }: TaskRuntime,
    research: Research,
  ): WorkerTool => ({
    isReadOnly: () => true,
    async run({ question, domains }, { signal }) {
      const asked = textOr(question, '').trim()
      if (!asked) throw new Error('delegate_research needs {"question": "…"}.')
      await privateTexts.holdSearch(asked)
      const sites = Array.isArray(domains) ? domains.filter((site) => typeof site === 'string') : []
      return wrapUntrusted('research', await research(taskId, asked, sites, signal))
    },
  })

  return async function runWorker(
    task: BackgroundTask,
    runtime: TaskRuntime,
    signal: AbortSignal,
  ): Promise<WorkerRunResult> {
    const { workspace, checkpoint, approvals, policyContext: policy } = runtime
    for (const grant of places.hostGrants()) approvals.add(grant)
    const crew = deps.crews?.worker(task) ?? undefined
    const [connected, machines] = await Promise.all([
      deps.connectedServices?.(task),
      hostFacts(task).then((facts) => places.remoteHosts(task.goal, facts)),
    ])
    // The user may have written to go on without the service. Crews and scheduled jobs don't wait: their report names it.
    const canWait = !checkpoint && !runtime.hasMessages() && !crew && !task.job
    const signInLine = canWait && connected?.signInLine()
    if (signInLine) throw new BackgroundWorkerPause(signInLine)
    policy.windowsHosts = machines.windowsHosts
    const tools = deps.createTools({
      taskId: task.id,
      goal: task.goal,
      root: workspace.path,
      sourcePath: workspace.sourcePath,
      folder: join(deps.folder, task.id),
      policy,
      run: runtime.run,
      machines,
      crew,
    })
    // The planner's goal may repeat the order of a page, and that of a job's run names a file.
    const isOwnGoal = !crew && !task.said && !task.job && task.trigger !== 'delegate'
    if (!isOwnGoal) runtime.privateTexts.read({ text: task.goal, from: 'the ask' })
    const said = crew ? [crew.ownWords] : isOwnGoal ? [task.goal] : (task.said ?? [])
    for (const words of said) runtime.privateTexts.heard(words)
    const { browser, ...resourceTools } = runtime.tools
    const plan = deps.inputs.trackPlan(task, () => changed(task, false))
    const opening = checkpoint
      ? ''
      : await openingFor(task, workspace.path, [machines.note, await runtime.openingNote()])
    if (opening) runtime.privateTexts.read({ text: opening, from: 'the opening message' })
    signal.throwIfAborted()
    let failed = true
    try {
      const result = await runBackgroundWorker({
        taskId: task.id,
        goal: task.goal,
        opening: opening + (connected?.openingNote() ?? ''),
        checkpoint,
        async turn(request, turnSignal) {
          const response = await deps.turn(request, turnSignal)
          const { model } = response
          if (task.runner?.provider === 'managed' && model && task.model !== model) {
            task.model = model
            changed(task, false)
          }
          return response
        },
        signal,
        tools: {
          ...tools,
          web_search: webSearch(task, runtime),
          ...(deps.research && { delegate_research: delegateResearch(task.id, runtime, deps.research) }),
          ...resourceTools,
          ...(browser && {
            browser: trackBackgroundSearchTool(browser, { task, changed: () => changed(task, false) }),
          }),
          ...plan.tools,
          ...(connected ? connected.finders : toolsWithoutServices(task.id)),
        },
        planNudge: plan.nudge,
        note: plan.note,
        connected,
        approvals,
        maxCostUsd: task.budget?.maxCostUsd,
        resourceTools: true,
        outlivingCalls: runtime.outlivingCalls,
        ...(crew && { crewTurn: crew.turn, gate: crew.gate }),
        ...callbacksFor(task, runtime),
      })
      failed = false
      if (result.end === 'answered') plan.finished()
      return result
    } finally {
      const report = connected?.report(failed)
      if (report) {
        if (report.outcome) task.connectorOutcome = report.outcome
        if (report.attached !== undefined) deps.connectorReport?.(report)
      }
    }
  }
}
