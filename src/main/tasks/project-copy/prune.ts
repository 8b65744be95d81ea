/*
 * Deletes the private project copies that tasks no longer need, after saving the changes in them
 * as patches. `prune` walks the resources folder, takes each folder's name as a task id, and asks
 * `isNeeded` or, without a record, `isRecentOrphan`. What `workspaceIn` reads from the state file,
 * or else the task's record, tells `retire` which copy to compare with which base. `retire` works
 * under a lock named after the copy, and when it rejects, `prune` keeps that copy and goes on to
 * the next.
 */
import { readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { asObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { TaskWorkspace } from '../contract/project-copies.ts'
import { keptVersions } from './apply/kept-versions.ts'
import { workspaceAfterMove } from './moved-home.ts'
import { isFolder, type Patches } from './patch/write-patch.ts'
import type { WithProjectLock } from './project-lock.ts'

const KEEP_MS = 7 * 86_400_000
const ORPHAN_MS = 30 * 86_400_000

interface PruneDeps {
  runGit: RunGit
  patches: Patches
  withProjectLock: WithProjectLock
  now(): number
}

type Retired = { patch?: string }

export function createPrune({ runGit, patches, withProjectLock, now }: PruneDeps) {
  /**
   * Removes a copy and keeps its changes as a patch. Rejects, and leaves the copy, when they can't be saved.
   * `workspace` is absent when nothing is known of the copy.
   */
  async function retire(
    workspace: Partial<TaskWorkspace> | undefined,
    checkout: string,
    folder: string,
  ): Promise<Retired> {
    const { path, base, sourceRoot } = workspace ?? {}
    const retired = await withProjectLock(`checkout:${path ?? checkout}`, async (): Promise<Retired> => {
      // The patch comes before the removal: if it can't be written, the rejection skips the `rm`.
      // Without a path or a base there is nothing to compare, and the copy goes without a patch.
      const patch = path && base ? await patches.write({ path, base }, folder) : undefined
      await rm(checkout, { recursive: true, force: true })
      // A patch file of nothing but white space counts as no changes. Latin1 gives each byte a
      // character, so content in any encoding can be read for this test.
      return patch && (await readFile(patch, 'latin1')).trim() ? { patch } : {}
    })
    // Removes the repository's record of the copy. It fails for a plain folder, and when the repository is gone.
    if (sourceRoot) await runGit(sourceRoot, ['worktree', 'prune'], { withoutFilters: true }).catch(() => {})
    return retired
  }

  function isNeeded(task: BackgroundTask): boolean {
    if (task.workspacePruned || !isFinished(task) || task.recovery?.required) return true
    // Without a project to apply it to, the result exists only in the copy.
    if (task.surface && !task.job) return true
    // A dismissed or applied task gives up its copy at the next run, others after seven days: 6
    // days after `updatedAt` the copy stays, 8 days after it goes.
    return !task.dismissedAt && !task.applied && now() - Date.parse(task.updatedAt) <= KEEP_MS
  }

  async function isRecentOrphan(state: string): Promise<boolean> {
    // Without a state file the age comes out as zero, so the folder counts as recent and stays.
    const changedAt = (await stat(state).catch(() => null))?.mtimeMs ?? now()
    return now() - changedAt <= ORPHAN_MS
  }

  async function workspaceIn(folder: string): Promise<Partial<TaskWorkspace> | undefined> {
    const text = await readFile(join(folder, 'state.json'), 'utf8').catch(() => '{}')
    try {
      const workspace = asObject(asObject(JSON.parse(text))?.workspace) as TaskWorkspace | null
      return workspace?.path ? workspaceAfterMove(folder, workspace) : undefined
    } catch {
      return undefined
    }
  }

  async function prune(
    resourcesFolder: string,
    tasks: readonly BackgroundTask[],
  ): Promise<({ id: string } & Retired)[]> {
    const pruned: ({ id: string } & Retired)[] = []
    for (const id of await readdir(resourcesFolder).catch(() => [])) {
      const folder = join(resourcesFolder, id)
      const [checkout, state] = [join(folder, 'checkout'), join(folder, 'state.json')]
      const task = tasks.find((each) => each.id === id)
      if (!(await isFolder(checkout))) {
        // Only a card can undo the change.
        if (!task && !(await isRecentOrphan(state))) await keptVersions(folder).clear()
        continue
      }
      if (task ? isNeeded(task) : await isRecentOrphan(state)) continue
      // Holds no `sourceRoot`, so a copy known just from the record skips `git worktree prune`.
      const recorded = task && { path: task.workspacePath, base: task.workspaceBase }
      try {
        pruned.push({ id, ...(await retire((await workspaceIn(folder)) ?? recorded, checkout, folder)) })
        await rm(join(folder, 'logs'), { recursive: true, force: true })
      } catch (error) {
        console.warn(
          `[jarn-background] kept the copy of ${id}, its changes could not be saved:`,
          messageOf(error),
        )
      }
    }
    return pruned
  }

  return { retire, prune }
}
