import type { BackgroundTask, ConflictFile, WorkspaceContract } from '../../../shared/tasks/task.ts'

/** Holds the files that the task was given to read, at the top of its copy. It never counts as a change. */
export const SOURCES_FOLDER = '.jarn-sources'

/** The task's result, when Jarn pastes it into an application. It lies at the top of the copy and is no change either. */
export const DELEGATE_DRAFT_FILE = 'jarn-draft.md'

/** The git ref of a copy that keeps the task's versions of the files into which the user's were merged. */
export const TASK_VERSIONS_REF = 'refs/jarn/task'

/** A task's private copy of the user's project. It is stored as it is in the task's "state.json". */
export interface TaskWorkspace {
  /** The folder in which the task works. */
  path: string
  /** The commit in the copy from which the task's changes count. */
  base: string
  /** The top of the user's repository, or their plain folder. */
  sourceRoot: string
  /** The user's folder that the task is about, at or below `sourceRoot`. */
  sourcePath: string
  /** The commit of the user's project when the copy was made. */
  startHead?: string
  contract?: WorkspaceContract
  /** Where the folder with the copy was. Set until the project has been found in its new place too. */
  movedFrom?: string
}

export interface SettledChange {
  /** Whether the project has the task's change now. */
  applied: boolean
  /** One line for the card. */
  note?: string
}

/** `folder` is the task's own folder, which keeps the patches. Every message of a rejection is shown to the user. */
export interface ProjectCopies {
  createBackgroundWorkspace(projectPath: string, folder: string): Promise<TaskWorkspace>
  /** Makes the linked dependencies the copy's own. Called before a command could write into the user's. */
  ownDependencies(workspace: Pick<TaskWorkspace, 'path' | 'base'>): Promise<void>
  /** Writes the task's changes to "changes.patch" and resolves to that file's path. */
  workspaceDiff(workspace: TaskWorkspace, folder: string): Promise<string>
  /**
   * Rejects with a `WorkspaceConflict` when the user changed the same lines. `note` is one line for the card, such as
   * that a changed file is open in an editor.
   */
  applyBackgroundWorkspace(
    workspace: TaskWorkspace,
    folder: string,
  ): Promise<{ openIn?: string[]; note?: string }>
  undoBackgroundWorkspace(
    workspace: TaskWorkspace,
    folder: string,
  ): Promise<{ merged?: string[]; note?: string }>
  /**
   * Gives the copy the user's version of these files, which clash with the task's. Resolves to those that it could take, and to
   * the commit from which the task's changes count now.
   */
  takeUserVersions(
    workspace: TaskWorkspace,
    folder: string,
    paths: readonly string[],
  ): Promise<{ base: string; taken: string[] }>
  /** For an apply or undo that a crash cut off. Rejects when the project is not there. */
  settle(workspace: TaskWorkspace, folder: string, action: 'apply' | 'undo'): Promise<SettledChange>
  /** The record for the project's new place. Null when the project has not moved. */
  relocateSourceRoot(workspace: TaskWorkspace): Promise<TaskWorkspace | null>
  workspaceHasChanges(workspace: Pick<TaskWorkspace, 'path' | 'base'>): Promise<boolean>
  /** What the user should know about commits made in the project since the copy was made. Empty when nothing. */
  baseFreshness(workspace: TaskWorkspace, folder: string): Promise<string>
  /** Removes the copies that are no longer needed, and names the patches that it kept. */
  pruneBackgroundWorkspaces(
    resourcesFolder: string,
    tasks: readonly BackgroundTask[],
  ): Promise<{ id: string; patch?: string }[]>
}

/** The form of the rejection after which the card shows both versions of the lines. */
export interface WorkspaceConflict extends Error {
  name: 'WorkspaceConflictError'
  files: ConflictFile[]
}

export const isWorkspaceConflict = (error: unknown): error is WorkspaceConflict =>
  error instanceof Error && error.name === 'WorkspaceConflictError'
