/*
 * Ties the folder of a crew to the project copy inside it. Creating a copy writes a record, and
 * later calls read it afresh from disk, so they need nothing in memory from the call that made it.
 * Diff, apply, undo and settle reject when the record is missing or incomplete, and apply and undo
 * also require the crew's write lease. Clean-up gets its paths and the retiring of copies from
 * here.
 */
import { existsSync, mkdirSync, readFileSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { attempt } from '../../../shared/util/attempt.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { isSameHolder, type LeaseHolder, type SurfaceLeases } from '../../leases/surface-leases.ts'
import { writeFileAtomicSync } from '../../storage/atomic-files.ts'
import type { ProjectCopies, TaskWorkspace } from '../../tasks/contract/project-copies.ts'
import { appliedPatchOf } from '../../tasks/project-copy/apply/kept-versions.ts'
import { CrewChangesError, type CrewPaths, type CrewWorkspaces } from '../contract/workspaces.ts'
import { copyInto, isInPlace, listArtifacts } from './artifacts.ts'
import { createCleanUp } from './clean-up.ts'

/**
 * Matches the header of each file in a git patch. Lines of file content begin with a space, plus
 * or minus there, so a quoted header is not counted.
 */
const CHANGED_FILE_RE = /^diff --git /gm

export interface CrewCopies
  extends Pick<
    ProjectCopies,
    | 'createBackgroundWorkspace'
    | 'workspaceDiff'
    | 'applyBackgroundWorkspace'
    | 'undoBackgroundWorkspace'
    | 'settle'
  > {
  /** Removes a copy. Rejects, and leaves it, when its changes can't be saved as a patch. */
  retire(
    workspace: Partial<TaskWorkspace> | undefined,
    checkout: string,
    folder: string,
  ): Promise<{ patch?: string }>
}

interface WorkspacesDeps {
  /** Holds a folder for each crew. */
  folder: string
  copies: CrewCopies
  leases: Pick<SurfaceLeases, 'holderOf'>
  now?(): number
}

const isFolder = (path: string): boolean => attempt(() => statSync(path).isDirectory()) ?? false

/** Keeps the copy of the project that all workers of a crew share, in the crew's folder. */
export function createCrewWorkspaces({
  folder,
  copies,
  leases,
  now = Date.now,
}: WorkspacesDeps): CrewWorkspaces {
  function crewPaths(crewId: string): CrewPaths {
    const dir = join(folder, crewId)
    return {
      dir,
      crewJson: join(dir, 'crew.json'),
      workspaceJson: join(dir, 'workspace.json'),
      workspaceDir: join(dir, 'workspace'),
      artifactsRoot: join(dir, 'artifacts'),
      focusWatch: join(dir, 'focus-watch.jsonl'),
    }
  }

  /** The record stays after the copy is gone, so that its saved changes can still be read and undone. */
  function recordIn({ workspaceJson }: CrewPaths): TaskWorkspace | null {
    const text = attempt(() => readFileSync(workspaceJson, 'utf8')) ?? ''
    // The cast checks nothing, so path, sourceRoot and base must each prove to be a non-empty
    // string. A record that lacks one counts as none.
    const record = asObject(parseJson(text)) as TaskWorkspace | null
    const isComplete = [record?.path, record?.sourceRoot, record?.base].every(
      (field) => typeof field === 'string' && field,
    )
    return isComplete ? record : null
  }

  function savedCrewWorkspace(paths: CrewPaths): TaskWorkspace {
    const record = recordIn(paths)
    if (record) return record
    throw new CrewChangesError(
      'This crew has no copy of the project any more, so there are no changes to show.',
    )
  }

  async function crewChangesDiff(paths: CrewPaths) {
    // The diff arrives as the path of a patch file, which is then read. A patch without a header
    // gives 0 files.
    const text = await readFile(await copies.workspaceDiff(savedCrewWorkspace(paths), paths.dir), 'utf8')
    return { text, files: text.match(CHANGED_FILE_RE)?.length ?? 0 }
  }

  function requireWriter(crewId: string, writer: LeaseHolder): void {
    const holder = leases.holderOf(`workspace-write:${crewId}`)
    // When nobody holds the lease, everyone is refused, and so is a caller without a worker id.
    if (!holder || !writer.workerId || !isSameHolder(holder, writer))
      throw new CrewChangesError("Only the crew's writer can change your project.")
  }

  async function retireCrewCopy(crewId: string) {
    const paths = crewPaths(crewId)
    const checkout = join(paths.workspaceDir, 'checkout')
    // Null means there was no checkout to retire. A checkout with an unreadable record is still
    // handed on, without the record, so that orphans can be retired too.
    return isFolder(checkout) ? copies.retire(recordIn(paths) ?? undefined, checkout, paths.dir) : null
  }

  return {
    crewPaths,

    async createCrewWorkspace(projectPath, { workspaceDir, workspaceJson, artifactsRoot }, workerIds) {
      // Every worker gets its folder before the copy is made. Mode 0o700 opens it to the owner's
      // account alone.
      for (const id of workerIds) mkdirSync(join(artifactsRoot, id), { recursive: true, mode: 0o700 })
      mkdirSync(workspaceDir, { recursive: true, mode: 0o700 })
      const workspace = await copies.createBackgroundWorkspace(projectPath, workspaceDir)
      // Written only after the copy exists, so a creation that fails leaves no new record pointing
      // at nothing.
      writeFileAtomicSync(workspaceJson, JSON.stringify(workspace))
      return workspace
    },

    async loadCrewWorkspace(paths) {
      const record = recordIn(paths)
      // The record outlives the checkout, so a copy to work in needs both.
      return record && isFolder(record.path) ? record : null
    },

    listArtifacts,
    isInPlace,

    async placeArtifacts(paths, workerId, names) {
      // Without a record every name ends up in failed. Otherwise the files are placed one by one,
      // and a failure does not stop the next.
      const copy = recordIn(paths)?.path
      const made = join(paths.artifactsRoot, workerId)
      const failed: string[] = []
      for (const name of names)
        if (!copy || !isInPlace(made, name) || !(await copyInto(copy, name, join(made, name))))
          failed.push(name)
      return failed
    },

    crewChangesDiff,
    async crewWriterApply(paths, crewId, writer) {
      requireWriter(crewId, writer)
      const { files } = await crewChangesDiff(paths)
      // With no changes there is nothing to hand to the project, and the result carries no note.
      if (files === 0) return { files }
      // The lease may have passed on meanwhile.
      requireWriter(crewId, writer)
      const { note } = await copies.applyBackgroundWorkspace(savedCrewWorkspace(paths), paths.dir)
      return { files, ...(note && { note }) }
    },
    async crewWriterUndo(paths, crewId, writer) {
      requireWriter(crewId, writer)
      const workspace = savedCrewWorkspace(paths)
      // The patch kept in the crew's folder is the sign of an earlier apply. It is checked here so
      // that the user gets a clear message.
      if (!existsSync(appliedPatchOf(paths.dir)))
        throw new CrewChangesError('Nothing from this crew was applied, so there is nothing to undo.')
      const { merged = [], note } = await copies.undoBackgroundWorkspace(workspace, paths.dir)
      return { merged, ...(note && { note }) }
    },
    // Being async, this turns the error for a missing record into a rejection, as the other calls
    // do.
    settle: async (paths, action) => copies.settle(savedCrewWorkspace(paths), paths.dir, action),

    retireCrewCopy,
    pruneCrewWorkspaces: createCleanUp({ folder, crewPaths, retireCrewCopy, isFolder, now }),
  }
}
