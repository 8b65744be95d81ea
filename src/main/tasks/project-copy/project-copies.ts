/*
 * Puts together the parts that create, compare, apply, undo and prune the private copies of
 * projects, and offers them as one object. All parts share one way to run git, one writer of
 * patches and one set of locks, so an apply and a pruning under the same key wait for each other.
 * Most members are passed straight on; the few written out here add a check or a clearer error.
 */
import { lstat } from 'node:fs/promises'
import { join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { FetchOrigin } from '../../desktop/toolchain/git/fetch-origin.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import { ownLinkedDependencies } from '../../desktop/toolchain/tasks/linked-dependencies.ts'
import type { ProjectCopies } from '../contract/project-copies.ts'
import { createApply } from './apply/apply-changes.ts'
import { createBaseNote } from './base-note.ts'
import { type CreateCopyDeps, createCopyBuilder } from './create/create-copy.ts'
import { projectFolders } from './create/hydrate.ts'
import { createPatches } from './patch/write-patch.ts'
import { createLocks } from './project-lock.ts'
import { createPrune } from './prune.ts'
import { NothingAppliedError } from './refusals.ts'
import { checkoutOf, relocate, requireProject } from './relocate.ts'

/**
 * The copy builder's `git` and `homeFolder` are left out because they are filled in from `runGit`
 * and `os`.
 */
interface ProjectCopiesDeps extends Omit<CreateCopyDeps, 'git' | 'homeFolder'> {
  os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'run'>
  runGit: RunGit
  fetchOrigin: FetchOrigin
  /**
   * Lets a test set the clock; `Date.now` is used without it.
   */
  now?(): number
}

/** Private copies of the user's projects, in which tasks work. */
export function createProjectCopies(deps: ProjectCopiesDeps) {
  const { os, runGit, fetchOrigin, now = Date.now } = deps
  const withProjectLock = createLocks()
  const patches = createPatches(runGit)
  const { apply, undo, takeUserVersions, settle } = createApply({
    os,
    runGit,
    patches,
    // The user may have blocked the folder since the work began.
    async withProjectLock(project, work) {
      // Checked before the work joins the queue, so a refused call does not wait for its turn.
      if (deps.isBlockedPath(project))
        throw new NothingAppliedError('That folder is blocked for Jarn, so nothing in it was changed.')
      return withProjectLock(project, work)
    },
  })
  // Gets the plain lock, so a blocked folder does not make the pruning fail here.
  const { prune, retire } = createPrune({ runGit, patches, withProjectLock, now })
  return {
    createBackgroundWorkspace: createCopyBuilder({ ...deps, git: runGit, homeFolder: os.homeFolder }),
    async ownDependencies({ path, base }) {
      // The workspace may be a folder within the checkout, but links can lie anywhere in the
      // checkout.
      const copy = checkoutOf(path) ?? path
      // `lstat` looks at the link itself. A missing `node_modules` gives null, and a real folder
      // is left alone.
      for (const folder of await projectFolders(runGit, copy, base))
        if ((await lstat(join(copy, folder, 'node_modules')).catch(() => null))?.isSymbolicLink())
          await ownLinkedDependencies(os, join(copy, folder))
    },
    async workspaceDiff(workspace, folder) {
      try {
        return await patches.write(workspace, folder)
      } catch (error) {
        // The copy of a repository needs it.
        await requireProject(workspace)
        // Reached when the project is in its place, so the first error is the one that explains
        // the failure.
        throw error
      }
    },
    workspaceHasChanges: patches.hasChanges,
    applyBackgroundWorkspace: apply,
    undoBackgroundWorkspace: undo,
    takeUserVersions,
    settle,
    relocateSourceRoot: (workspace) => relocate(runGit, workspace),
    baseFreshness: createBaseNote({ runGit, fetchOrigin, patches }),
    pruneBackgroundWorkspaces: prune,
    /** For the copy that the workers of a crew share. */
    retire,
  } satisfies ProjectCopies & Record<string, unknown>
}
