import { existsSync, lstatSync, readFileSync, statSync } from 'node:fs'
import type { ProjectContribution } from '../../../shared/ipc/registry.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { definedFields } from '../../../shared/util/present.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { isIdentified } from '../records/project-record.ts'
import { isNonProjectFolder, type PathRules } from './project-folder.ts'

const LINK_MAX_BYTES = 4096
const LEVELS_MAX = 12

const isFolder = (path: string): boolean => attempt(() => statSync(path))?.isDirectory() ?? false

const smallText = (file: string): string => {
  const status = attempt(() => lstatSync(file))
  const isSmall = status?.isFile() && status.size <= LINK_MAX_BYTES
  return (isSmall && attempt(() => readFileSync(file, 'utf8'))) || ''
}

/** The git folder and the main checkout of a linked worktree; null for any other folder. */
function linkedWorktree({ path }: Pick<PathRules, 'path'>, folder: string) {
  const named = /^gitdir:\s*(.+)$/m.exec(smallText(path.join(folder, '.git')))?.[1]?.trim()
  const gitFolder = named && path.resolve(folder, named)
  // A submodule's link leads to "modules" instead.
  const main = gitFolder && /^(.+)[\\/]\.git[\\/]worktrees[\\/][^\\/]+[\\/]?$/i.exec(gitFolder)?.[1]
  return main ? { gitFolder, main } : null
}

/** The nearest folder above, or the folder itself, that git marks as the top of a checkout. */
function checkoutTop({ path }: Pick<PathRules, 'path'>, folder: string): string {
  let top = folder
  for (let level = 0; level < LEVELS_MAX && !existsSync(path.join(top, '.git')); level++)
    top = path.dirname(top)
  return top
}

/** The main checkout of the linked worktree that holds the folder; any other folder itself. Reads only the worktree. */
export function mainCheckoutAbove(os: Pick<PathRules, 'path'>, folder: string): string {
  return linkedWorktree(os, checkoutTop(os, folder))?.main ?? folder
}

/** The main checkout of a linked git worktree; any other folder itself. */
export function mainWorktreeOf(os: Pick<PathRules, 'path'>, folder: string): string {
  const plain = trimEndChars(folder, os.path.sep) || folder
  return (os.path.isAbsolute(plain) && linkedWorktree(os, plain)?.main) || folder
}

/**
 * The same folder in the main checkout, for one in a linked worktree that is on no branch: coding agents make such
 * worktrees for themselves, and throw them away. Any other folder itself.
 */
export function liveCheckoutOf(os: Pick<PathRules, 'name' | 'path'>, folder: string): string {
  const { path } = os
  if (os.name === 'win32' || !path.isAbsolute(folder)) return folder
  const top = checkoutTop(os, folder)
  const worktree = linkedWorktree(os, top)
  const head = worktree && smallText(path.join(worktree.gitFolder, 'HEAD'))
  if (!head || /^ref:\s/.test(head) || !isFolder(path.join(worktree.main, '.git'))) return folder
  const same = path.join(worktree.main, path.relative(top, folder))
  return isFolder(same) ? same : worktree.main
}

/** The claim about the project's main checkout, without a folder that is no project. Null when nothing is left of it. */
export function canonicalContribution(os: PathRules, claim: ProjectContribution): ProjectContribution | null {
  const { folder, names = [], ...rest } = claim
  if (!folder) return claim
  const nameOf = (path: string) => os.path.basename(trimEndChars(path, os.path.sep))
  const others = names.filter((name) => name !== nameOf(folder))
  if (isNonProjectFolder(os, folder)) {
    const left = { ...rest, ...(claim.names && { names: others }) }
    return isIdentified(left) ? definedFields(left) : null
  }
  const main = mainWorktreeOf(os, folder)
  return main === folder ? claim : { ...claim, folder: main, names: [...new Set([nameOf(main), ...others])] }
}
