import { existsSync } from 'node:fs'
import { readdir, readFile, realpath, writeFile } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { TaskWorkspace } from '../contract/project-copies.ts'
import { borrowObjects } from './create/own-repository.ts'
import { pathsAfterMove } from './moved-home.ts'
import { isFolder } from './patch/write-patch.ts'
import { NothingAppliedError } from './refusals.ts'

const CANDIDATES_MAX = 400

const realPathOf = (path: string): Promise<string> => realpath(path).catch(() => path)

/** The top of the copy that holds the folder. */
export function checkoutOf(path: string): string | null {
  for (let folder = path; ; folder = dirname(folder)) {
    if (existsSync(join(folder, '.git'))) return folder
    if (folder === dirname(folder)) return null
  }
}

const foldersIn = async (folder: string): Promise<string[]> =>
  (await readdir(folder, { withFileTypes: true }).catch(() => []))
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => join(folder, name))

/** The folders beside the old place, and those one level below them. */
async function candidates(oldRoot: string): Promise<string[]> {
  const beside = await foldersIn(dirname(oldRoot))
  const found = [...beside]
  for (const folder of beside) {
    if (found.length > CANDIDATES_MAX) break
    found.push(...(await foldersIn(folder)))
  }
  return found
}

/** Returns the project's real path. Throws one sentence for the user when nothing is there. */
export async function requireProject({ sourceRoot }: Pick<TaskWorkspace, 'sourceRoot'>): Promise<string> {
  try {
    return await realpath(sourceRoot)
  } catch {
    throw new NothingAppliedError(
      `Your project is not in ${sourceRoot} any more. Move it back there, then try again.`,
    )
  }
}

/** The file of the repository's record of this copy, in which git names the copy's ".git". */
async function recordOf(root: string, copy: string): Promise<string | null> {
  const records = join(root, '.git', 'worktrees')
  for (const name of await readdir(records).catch(() => [])) {
    const record = join(records, name, 'gitdir')
    const file = (await readFile(record, 'utf8').catch(() => '')).trim()
    if (
      file &&
      (file === join(copy, '.git') || (await realPathOf(file)) === (await realPathOf(join(copy, '.git'))))
    )
      return record
  }
  return null
}

/**
 * Finds a project that was renamed or moved nearby, by its repository's record of the private copy, or that has moved
 * together with the copy. Null when it has not moved.
 */
export async function relocate(runGit: RunGit, workspace: TaskWorkspace): Promise<TaskWorkspace | null> {
  const { movedFrom, ...rest } = workspace
  const { path, sourceRoot, sourcePath, contract } = rest
  if (!movedFrom && (await isFolder(sourceRoot))) return null
  const checkout = checkoutOf(path)
  if (!checkout) return null
  const recorded = movedFrom ? join(movedFrom, 'checkout') : checkout
  const together = movedFrom ? pathsAfterMove(movedFrom, dirname(checkout))(sourceRoot) : sourceRoot
  for (const root of [sourceRoot, together, ...(await candidates(together))]) {
    const record = await recordOf(root, recorded)
    if (record) {
      await borrowObjects(runGit, root, checkout)
      await writeFile(record, `${join(checkout, '.git')}\n`)
    } else if (contract?.kind !== 'folder' || root !== together || !(await isFolder(root))) continue
    const source = join(root, relative(sourceRoot, sourcePath))
    return {
      ...rest,
      sourceRoot: root,
      sourcePath: source,
      ...(contract && { contract: { ...contract, source } }),
    }
  }
  return null
}
