import { lstatSync, readFileSync } from 'node:fs'
import type { ProjectContribution } from '../../../shared/ipc/registry.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { definedFields } from '../../../shared/util/present.ts'
import { trimEndChars } from '../../../shared/util/trim-chars.ts'
import { isIdentified } from '../records/project-record.ts'
import { isNonProjectFolder, type PathRules } from './project-folder.ts'

const LINK_MAX_BYTES = 4096

/** The main checkout of a linked git worktree; any other folder itself. */
export function mainWorktreeOf({ path }: Pick<PathRules, 'path'>, folder: string): string {
  const plain = trimEndChars(folder, path.sep) || folder
  if (!path.isAbsolute(plain)) return folder
  const link = path.join(plain, '.git')
  const status = attempt(() => lstatSync(link))
  if (!status?.isFile() || status.size > LINK_MAX_BYTES) return folder
  const named = /^gitdir:\s*(.+)$/m.exec(attempt(() => readFileSync(link, 'utf8')) ?? '')?.[1]?.trim()
  // A submodule's link leads to "modules" instead.
  const checkout =
    named && /^(.+)[\\/]\.git[\\/]worktrees[\\/][^\\/]+[\\/]?$/i.exec(path.resolve(plain, named))
  return checkout?.[1] ?? folder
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
