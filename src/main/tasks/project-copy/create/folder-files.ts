/*
 * Walks a folder depth first and returns two lists of relative paths, with each folder ahead of
 * what lies inside it. The budget is asked about entries as they turn up, and a file that it
 * refuses is left out while the walk goes on.
 */
import type { Dirent } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { isProtectedName } from '../../../projects/files/protected-names.ts'
import { errorCode } from '../../../storage/disk-full.ts'
import type { CopyBudget } from './copy-budget.ts'

/** They can be built or installed again, and would use up the budget. */
export const REBUILT =
  /^(?:\.git|node_modules|\.venv|__pycache__|\.tox|\.(?:mypy|pytest|ruff)_cache|\.gradle|\.next|\.nuxt|\.turbo|\.expo|Pods|DerivedData|\.DS_Store)$/

/** Lists the files of a folder that a private copy may hold, relative to it and with "/" as separator. */
export async function folderFiles(
  root: string,
  isBlockedPath: (path: string) => boolean,
  budget: CopyBudget,
): Promise<{ folders: string[]; files: string[] }> {
  const folders: string[] = []
  const files: string[] = []

  async function entriesOf(folder: string): Promise<Dirent[]> {
    try {
      return await readdir(join(root, folder), { withFileTypes: true })
    } catch (error) {
      // A subfolder that may not be read counts as empty, though its own path is already in the
      // list. The root has the path '', so the same error there ends the walk.
      if (folder && ['EPERM', 'EACCES'].includes(errorCode(error) ?? '')) return []
      throw error
    }
  }

  async function visit(folder: string): Promise<void> {
    for (const entry of await entriesOf(folder)) {
      const { name } = entry
      const path = folder ? `${folder}/${name}` : name
      // Skipping links keeps the walk from leaving the root or going round in circles.
      if (entry.isSymbolicLink() || REBUILT.test(name) || isProtectedName(name)) continue
      if (isBlockedPath(join(root, path))) continue
      if (entry.isDirectory()) {
        budget.countEntry()
        folders.push(path)
        await visit(path)
      } else if (entry.isFile() && budget.takesFile(path, (await lstat(join(root, path))).size))
        files.push(path)
    }
  }

  await visit('')
  return { folders, files }
}
