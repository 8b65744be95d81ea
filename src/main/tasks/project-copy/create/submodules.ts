import { existsSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { createOwnRepository } from './own-repository.ts'

const SUBMODULE = /^160000 (?:commit )?([\da-f]{40,64})(?: \d)?\t(.+)$/s

/** Reads the submodules from the output of `git ls-files --stage -z` or `git ls-tree -z`. */
export const submodulesIn = (listing: string): { commit: string; path: string }[] =>
  listing.split('\0').flatMap((row) => {
    const [, commit, path] = SUBMODULE.exec(row) ?? []
    return commit && path ? [{ commit, path }] : []
  })

interface SubmodulesSetting {
  git: RunGit
  project: string
  copy: string
  isBlockedPath(path: string): boolean
  /** Fills the copy of a submodule, which has a repository already. `head` is the commit that the user has there. */
  fill(source: string, target: string, head: string): Promise<void>
}

/** Gives the copy the submodules that the user has checked out. */
export async function copySubmodules(setting: SubmodulesSetting): Promise<void> {
  const { git, project, copy, isBlockedPath, fill } = setting
  if (!existsSync(join(copy, '.gitmodules'))) return
  for (const { path } of submodulesIn(await git(copy, ['ls-files', '--stage', '-z']))) {
    const [source, target] = [join(project, path), join(copy, path)]
    if (!existsSync(join(source, '.git')) || isBlockedPath(source)) continue
    try {
      await rm(target, { recursive: true, force: true })
      await mkdir(target, { recursive: true })
      const head = (await git(source, ['rev-parse', '--verify', 'HEAD'])).trim()
      await createOwnRepository(git, source, target)
      await fill(source, target, head)
    } catch (error) {
      // Without its folder, git would take the submodule for a deleted one.
      await rm(target, { recursive: true, force: true })
      await mkdir(target, { recursive: true })
      console.warn(`[jarn-background] no copy of the submodule ${path}:`, error)
    }
  }
}
