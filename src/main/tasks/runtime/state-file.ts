import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import type { WorkerCheckpoint } from '../contract/checkpoint.ts'
import type { TaskWorkspace } from '../contract/project-copies.ts'
import { workspaceAfterMove } from '../project-copy/moved-home.ts'

/** The file "state.json" in a task's folder, from which the task goes on after a restart. */
export interface TaskRuntimeState {
  workspace?: TaskWorkspace
  /** Absent until the worker's first turn. */
  checkpoint?: WorkerCheckpoint
  /** What the worker has yet to be told. */
  inbox: string[]
  approvals?: string[]
}

export const stateFileOf = (folder: string): string => join(folder, 'state.json')

/** Keeps what the user wrote to a task that has not begun, for the next run of the application. */
export function storeFirstMessages(folder: string, inbox: readonly string[]): void {
  if (existsSync(stateFileOf(folder))) return
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  writeFileSync(stateFileOf(folder), JSON.stringify({ inbox }), { mode: 0o600 })
}

/** Returns null when the task has no state yet. Throws for a file that cannot be read. */
export function readTaskState(folder: string): TaskRuntimeState | null {
  let text: string
  try {
    text = readFileSync(stateFileOf(folder), 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
  let state: JsonObject | null = null
  try {
    state = asObject(JSON.parse(text))
  } catch {}
  if (!state) throw new Error("This task's saved state is damaged, so it cannot go on. Start the task again.")
  const { workspace, checkpoint, inbox, approvals } = state
  const texts = (list: unknown) =>
    (Array.isArray(list) ? list : []).filter((item): item is string => typeof item === 'string')
  return {
    ...(asObject(workspace) && { workspace: workspaceAfterMove(folder, workspace as TaskWorkspace) }),
    ...(Array.isArray(asObject(checkpoint)?.messages) && { checkpoint: checkpoint as WorkerCheckpoint }),
    inbox: texts(inbox),
    approvals: texts(approvals),
  }
}

/** The calls that a stop cut off and that may have had their effect. */
export const interruptedCalls = ({ pending, running = [] }: WorkerCheckpoint) =>
  [...(pending ?? []), ...running].filter(({ name, readOnly }) => !readOnly && name !== 'ask_user')
