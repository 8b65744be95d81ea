/*
 * Runs a real crew manager against a played lead and a played task manager. A test queues the
 * lead's replies, starts a crew, then moves its tasks. A change made with `set` reaches the
 * manager at once through the task listeners, and the manager hands its crews back through
 * `onChange`. The helpers read the latest published list, so they need a crew that has been
 * started. Workspaces and leases come from the real factories, over temporary folders.
 */
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { WorkerBlock, WorkerTurnRequest } from '../../../shared/backend/protocol/worker-turn.ts'
import type { CrewRun } from '../../../shared/crews/crew.ts'
import type { CrewWorkerSpec } from '../../../shared/crews/plan.ts'
import { CREW_PLAN_TOOL } from '../../../shared/crews/plan-tool.ts'
import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import { createSurfaceLeases } from '../../leases/surface-leases.ts'
import type { SettledChange } from '../../tasks/contract/project-copies.ts'
import type { BackgroundTaskManager } from '../../tasks/contract/task-manager.ts'
import { crewRules } from '../rules/worker-rules.ts'
import { createCrewWorkspaces } from '../workspace/crew-workspaces.ts'
import { createCrewManager } from './crew-manager.ts'
import type { CrewManagerDeps } from './deps.ts'

/**
 * `more` is spread last and overrides the defaults. `worker('a')` gives the label "A", the goal
 * "Do a" and no needs.
 */
export const worker = (id: string, more: Partial<CrewWorkerSpec> = {}): CrewWorkerSpec => ({
  id,
  label: id.toUpperCase(),
  role: 'other',
  surfaces: [],
  goal: `Do ${id}`,
  doneWhen: `${id} is done`,
  produces: [],
  needs: [],
  ...more,
})

/**
 * The input is typed only as an object, so a test can also pass a plan that does not fit.
 */
export const planCall = (input: object): WorkerBlock[] => [
  { type: 'tool_use', id: 'plan', name: CREW_PLAN_TOOL, input },
]
const answer = (text: string): WorkerBlock[] => [{ type: 'text', text }]

/**
 * Blocks are returned as they are, an Error is thrown out of the turn, and a function is called
 * when its turn comes.
 */
type LeadReply = WorkerBlock[] | Error | (() => Promise<WorkerBlock[]>)

/** The task manager as a crew sees it. Tests decide how the tasks go on. */
function createTasks(listed: BackgroundTask[]) {
  const listeners = new Set<(tasks: readonly BackgroundTask[]) => void>()
  const calls: string[] = []
  // Listeners get the `listed` array itself, whereas `list` gives a copy.
  const announce = () => {
    for (const listener of listeners) listener(listed)
  }
  const known = (id: string) => listed.find((task) => task.id === id)!
  // Changes the listed task in place and tells the listeners before it returns. The id must be
  // that of a listed task.
  const set = (id: string, fields: Partial<BackgroundTask>) => {
    Object.assign(known(id), fields)
    announce()
  }
  const manager: CrewManagerDeps['tasks'] = {
    async start({ goal, crew, budget, projectPath }) {
      // Worker "a" gets "task-a", which is how `end('a')` finds its task. A task without a crew
      // gets "task-single".
      const id = `task-${crew?.workerId ?? 'single'}`
      const at = new Date().toISOString()
      const task = { id, goal, crew, budget, projectPath, status: 'running', summary: '', steps: [] }
      listed.push({ ...task, createdAt: at, updatedAt: at } as unknown as BackgroundTask)
      // Listeners hear of the task before the caller of `start` has its id.
      announce()
      return structuredClone(known(id))
    },
    list: () => structuredClone(listed),
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    control: (async (id: string, action: string, input: { budget?: { maxCostUsd: number } }) => {
      calls.push(`${action} ${id}`)
      if (action === 'pause') set(id, { status: 'paused' })
      // The input is merged into the task, so a budget given with the resume replaces the old one.
      if (action === 'resume') set(id, { status: 'running', ...input })
      return {}
    }) as BackgroundTaskManager['control'],
    answer: async () => ({}),
    cancel(id) {
      // A task that has ended keeps its status, and nothing is announced.
      if (isFinished(known(id))) return false
      set(id, { status: 'canceled', summary: 'Canceled' })
      return true
    },
    async erase({ workers = [] } = {}) {
      // Edits the array in place, because listeners and a test's `before.listed` hold this same
      // array. The filter runs before the splice empties it.
      listed.splice(0, listed.length, ...listed.filter(({ id }) => !workers.includes(id)))
      announce()
    },
    busy: () => false,
    crewLink: (id) => known(id).crew ?? null,
    stopTaskProcesses: async () => 0,
    crewCopyRemoved: async () => {},
    hideCrewViews: (ids) => void calls.push(`hide ${ids}`),
    showCrewViews: (ids) => void calls.push(`show ${ids}`),
    noteReview: (ids) => void calls.push(`review ${ids}`),
  }
  return { manager, calls, set, listed }
}

interface CrewTestOptions extends Partial<CrewManagerDeps> {
  /** The crews' folder and the tasks of an earlier run. */
  before?: { folder: string; listed: BackgroundTask[] }
  /**
   * One reply is used per turn, in order. When none is left, the lead answers with a plain text.
   */
  lead?: LeadReply[]
}

/** A manager whose lead and tasks are played. The copy of the project is a plain folder. */
export function crewsForTests({ before, lead = [], ...more }: CrewTestOptions = {}) {
  // With `before`, the new manager gets the same folder and task array as the earlier one, so a
  // test can restore from them.
  const folder = before?.folder ?? tempFolder()
  const tasks = createTasks(before?.listed ?? [])
  const turns: WorkerTurnRequest[] = []
  let published: readonly CrewRun[] = []
  const leases = createSurfaceLeases()
  /** What the copy changes, and how writing it into the project ends. */
  const copy = { patch: '', applied: [] as string[], error: undefined as Error | undefined }
  let settled: SettledChange | undefined
  const write = (name: string) => async (_workspace: unknown, at: string) => {
    // The name and the patch are recorded before the error is thrown, so a failed write still
    // shows as tried.
    copy.applied.push(name)
    writeFileSync(join(at, 'applied.patch'), copy.patch)
    if (copy.error) throw copy.error
    return {}
  }
  const copies = {
    async createBackgroundWorkspace(sourcePath: string, at: string) {
      // Makes an empty folder; nothing of the project is copied into it.
      const path = join(at, 'checkout')
      mkdirSync(path, { recursive: true })
      return { path, base: 'base', sourceRoot: sourcePath, sourcePath }
    },
    async workspaceDiff(_workspace: unknown, at: string) {
      writeFileSync(join(at, 'changes.patch'), copy.patch)
      return join(at, 'changes.patch')
    },
    retire: async () => ({}),
    applyBackgroundWorkspace: write('apply'),
    undoBackgroundWorkspace: write('undo'),
    async settle() {
      // Throws until the test has given a change through the returned `settle`.
      if (!settled) throw new Error('Both fit.')
      return settled
    },
  }
  const manager = createCrewManager({
    folder,
    tasks: tasks.manager,
    mailbox: { post: (message) => message as never },
    // Without an account the run carries none, and the manager counts such a run as its own.
    accountId: () => undefined,
    async turn(request, signal) {
      // Cloned so that later edits of the request do not change what the test reads.
      turns.push(structuredClone(request))
      const reply = lead.shift() ?? answer('All of it is done.')
      if (reply instanceof Error) throw reply
      const content = typeof reply === 'function' ? await untilAborted(reply(), signal!) : reply
      // Each answered turn reports 0.5 USD, so a plan and one final answer come to 1.
      return { content, stopReason: '', model: '', usage: { inputTokens: 1, outputTokens: 1, costUsd: 0.5 } }
    },
    leases,
    workspaces: createCrewWorkspaces({ folder, copies: copies as never, leases }),
    rules: crewRules,
    unshown: async () => undefined,
    redact: (text) => text,
    onChange(crews) {
      published = crews
    },
    ...more,
  })
  // Runs after a failed test too, and ends the manager's subscription and its active crews.
  onTestFinished(() => manager.dispose())

  const project = tempFolder()
  const artifact = (id: string, name: string) => join(folder, published[0]!.id, 'artifacts', id, name)
  return {
    manager,
    tasks,
    turns,
    copy,
    folder,
    project,
    run: () => published[0]!,
    settle(change: SettledChange): void {
      settled = change
    },
    states: () => published[0]!.workers.map(({ id, state }) => `${id} ${state}`).join(', '),
    start: (goal = 'Build the page', projectPath = project) =>
      manager.start({ projectPath, goal, source: 'phrase' }),
    /** Ends a worker's task, after it has left these files. */
    end(id: string, status: BackgroundTask['status'] = 'completed', files: string[] = []): void {
      // The files must exist before the status changes, since `set` tells the manager at once.
      for (const name of files) {
        mkdirSync(dirname(artifact(id, name)), { recursive: true })
        writeFileSync(artifact(id, name), name)
      }
      tasks.set(`task-${id}`, { status, summary: `${id} ${status}` })
    },
    /** Writes a file under a temporary name, which `finish` renames. */
    begin(id: string, name: string): { finish(): void } {
      // Makes no folder, so the worker's artifact folder must already exist.
      writeFileSync(`${artifact(id, name)}.tmp`, name)
      return { finish: () => renameSync(`${artifact(id, name)}.tmp`, artifact(id, name)) }
    },
  }
}
