/*
 * Supplies what a task runtime needs in a test, with plain folders and played processes in place
 * of a managed project copy and a shell. `runtimeDeps` takes a function that gets a command's line
 * and returns its output and exit code, and a list that collects the lines in the order of their
 * start. A command line with "publish" in it needs the user's yes, and others are allowed. A test
 * replaces single parts by spreading its own over the result.
 */
import { cpSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TaskResource } from '../../../shared/tasks/task.ts'
import type { CommandDecision } from '../../safety/commands/verdict.ts'
import type { ProjectCopies } from '../contract/project-copies.ts'
import type { CreateTaskProcesses } from '../contract/task-processes.ts'
import type { TaskManagerDeps } from '../manager/deps.ts'
import { createIdleWatch } from './idle-watch.ts'
import type { RuntimeDeps } from './task-runtime.ts'

export const scratchFolder = (): string => mkdtempSync(join(tmpdir(), 'jarn-task-'))

/** Copies whole folders. Its patch is a list of what it would do. */
function plainCopies(): ProjectCopies {
  const patch = (folder: string) => join(folder, 'changes.patch')
  return {
    async createBackgroundWorkspace(projectPath, folder) {
      const path = join(folder, 'checkout')
      mkdirSync(path, { recursive: true })
      // Without a project the checkout stays an empty folder.
      if (projectPath) cpSync(projectPath, path, { recursive: true })
      return { path, base: 'base', sourceRoot: projectPath, sourcePath: projectPath }
    },
    ownDependencies: async () => {},
    async workspaceDiff(_workspace, folder) {
      writeFileSync(patch(folder), 'a change')
      return patch(folder)
    },
    async applyBackgroundWorkspace({ path, sourcePath }) {
      cpSync(path, sourcePath, { recursive: true })
      return {}
    },
    undoBackgroundWorkspace: async () => ({}),
    takeUserVersions: async (_workspace, _folder, paths) => ({ base: 'later', taken: [...paths] }),
    settle: async () => ({ applied: true, note: 'Settled.' }),
    relocateSourceRoot: async () => null,
    workspaceHasChanges: async () => true,
    // The project's server does not answer.
    baseFreshness: () => new Promise(() => {}),
    pruneBackgroundWorkspaces: async () => [],
  }
}

type Run = (
  line: string,
) => { output: string; exitCode: number } | Promise<{ output: string; exitCode: number }>

/** Processes that `run` plays. */
const playedProcesses =
  (run: Run, started: string[] = []): CreateTaskProcesses =>
  ({ onChange }) => {
    // Rows are changed in place. `list` hands out the rows themselves, so a test can set the
    // output of a running process through it, while `start` and `read` return copies that stay as
    // they were.
    const rows = new Map<string, TaskResource>()
    const ends = new Map<string, Promise<void>>()
    const rowOf = (id: string) => {
      const row = rows.get(id)
      if (!row) throw new Error('This process does not belong to this task.')
      return row
    }
    // Marks the row and no more. The promise from `run` goes on, and its output and exit code
    // still land in the row if it resolves later.
    const stop = (id: string) => Object.assign(rowOf(id), { status: 'stopped' })
    const running = () => [...rows.values()].filter(({ status }) => status === 'running')
    return {
      async start(command, args) {
        const title = [command, ...args].join(' ')
        const row: TaskResource = {
          id: `p${rows.size + 1}`,
          kind: 'process',
          title,
          status: 'running',
          output: '',
        }
        rows.set(row.id, row)
        started.push(title)
        onChange()
        // Even a `run` that answers at once ends its row in a later microtask, so `start` returns
        // the row as running. `Promise.resolve` lets `run` return a plain value or a promise.
        ends.set(
          row.id,
          Promise.resolve(run(title)).then((end) => {
            Object.assign(row, end, { status: 'stopped' })
            onChange()
          }),
        )
        return { ...row }
      },
      async read(id, waitMs = 0) {
        // Returns at the end of the process or after `waitMs`, whichever comes first. An unknown
        // id has no promise to wait for, so the race is over at once and `rowOf` throws.
        await Promise.race([ends.get(id), new Promise((resolve) => setTimeout(resolve, waitMs))])
        return { ...rowOf(id) }
      },
      bounded: (id) => rowOf(id).output ?? '',
      // Goes by the length of the output, so a test makes a process look busy by lengthening that.
      printed: (id) => rowOf(id).output?.length ?? 0,
      input: () => {},
      async stop(id) {
        stop(id)
      },
      list: () => [...rows.values()],
      programs: async () => undefined,
      sessions: { remote: () => undefined, pending: () => '' },
      hasKeptRunning: () => false,
      async finish() {
        for (const { id } of running()) stop(id)
      },
      async stopAll() {
        const ids = running().map(({ id }) => id)
        ids.forEach(stop)
        return ids.length
      },
      async close() {
        for (const { id } of running()) stop(id)
      },
      closeNow() {
        for (const { id } of running()) stop(id)
      },
    }
  }

/** Asks about every command that contains "publish". */
const judge = (command: string): CommandDecision =>
  command.includes('publish')
    ? { verdict: 'ask', reason: 'publishes a package', command }
    : { verdict: 'allow', reason: '', command }

export const runtimeDeps = (
  run: Run = () => ({ output: '', exitCode: 0 }),
  started?: string[],
): RuntimeDeps => ({
  copies: plainCopies(),
  createProcesses: playedProcesses(run, started),
  createResources: () => [],
  createFailureNotes: () => async () => [],
  idle: createIdleWatch(60_000),
  policy: {
    classifyCommand: (command, args) => judge([command, ...args].join(' ')),
    // Text typed into a terminal is judged together with the command, so "publish" needs a yes
    // there too.
    terminalCallDecision: ({ command = '', args = [], text = '' }) =>
      judge([command, ...args, text].join(' ')),
  },
  keepsApproval: () => true,
})

/** For tasks that are given nothing beside their goal. */
export const plainGoals: Pick<TaskManagerDeps, 'inputs' | 'places'> = {
  inputs: {
    parsePlan: () => [],
    trackPlan: () => ({ tools: {}, nudge: () => null, note() {}, finished() {} }),
    give: async () => '',
  },
  places: {
    folderGate: async () => {},
    remoteHosts: async () => ({
      note: '',
      windowsHosts: new Set(),
      remoteRead: () => undefined,
      remoteSearch: () => undefined,
      codexSessions: () => undefined,
    }),
    rememberHostGrant() {},
    hostGrants: () => [],
  },
}
