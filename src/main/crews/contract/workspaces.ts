import type { LeaseHolder } from '../../leases/surface-leases.ts'
import type { SettledChange, TaskWorkspace } from '../../tasks/contract/project-copies.ts'

/** The files of one crew. */
export interface CrewPaths {
  dir: string
  /** The `CrewRecord`. */
  crewJson: string
  /** The record of the copy. */
  workspaceJson: string
  /** The copy lies in its folder "checkout". */
  workspaceDir: string
  /** Holds a folder for each worker, named by its id. */
  artifactsRoot: string
  focusWatch: string
}

/** Its message is a whole sentence for the user, and nothing was written. */
export class CrewChangesError extends Error {
  override name = 'CrewChangesError'
}

/** What the clean-up must know of a crew. */
export interface CrewCopyRow {
  id: string
  isActive: boolean
  /** An ISO time. */
  updatedAt: string
  /** Its changes can still be applied or undone. */
  hasChanges: boolean
  taskIds: string[]
}

/** The copy of the project in which a crew works, and what its workers leave for each other. */
export interface CrewWorkspaces {
  crewPaths(crewId: string): CrewPaths
  /** Makes the copy and the workers' artifact folders. */
  createCrewWorkspace(
    projectPath: string,
    paths: CrewPaths,
    workerIds: readonly string[],
  ): Promise<TaskWorkspace>
  /** Reads the copy's record again after a restart. Null when there is no copy. */
  loadCrewWorkspace(paths: CrewPaths): Promise<TaskWorkspace | null>
  /** Lists the complete files of a worker's artifact folder by their paths in it. */
  listArtifacts(folder: string): string[]
  /** Whether the folder has this file, or one for this pattern, under its final name. */
  isInPlace(folder: string, name: string): boolean
  /** Copies files of a worker's artifact folder into the crew's copy, under the same paths. Returns those that failed. */
  placeArtifacts(paths: CrewPaths, workerId: string, names: readonly string[]): Promise<string[]>
  /** The crew's changes as a patch, and the number of files in it. */
  crewChangesDiff(paths: CrewPaths): Promise<{ text: string; files: number }>
  /**
   * Only the holder of the lease "workspace-write:CREW" may apply or undo. Both reject with a `CrewChangesError`, or as
   * `ProjectCopies` does.
   */
  crewWriterApply(
    paths: CrewPaths,
    crewId: string,
    writer: LeaseHolder,
  ): Promise<{ files: number; note?: string }>
  crewWriterUndo(
    paths: CrewPaths,
    crewId: string,
    writer: LeaseHolder,
  ): Promise<{ merged: string[]; note?: string }>
  /** For an apply or undo that was cut off. Rejects when the project can't tell what it holds. */
  settle(paths: CrewPaths, action: 'apply' | 'undo'): Promise<SettledChange>
  /** Removes the copy, and keeps its changes as a patch. Null when there is none. */
  retireCrewCopy(crewId: string): Promise<{ patch?: string } | null>
  /** Removes what old crews have left. Returns the crews whose copy it retired. */
  pruneCrewWorkspaces(
    crews: readonly CrewCopyRow[],
    isBusy: (taskIds: readonly string[]) => boolean,
  ): Promise<{ id: string; taskIds: string[]; patch?: string }[]>
}
