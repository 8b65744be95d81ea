import { existsSync } from 'node:fs'
import { lstat, mkdir, realpath, rm } from 'node:fs/promises'
import { join, relative, resolve } from 'node:path'
import type { WorkspaceContract } from '../../../../shared/tasks/task.ts'
import { listWords } from '../../../../shared/util/words.ts'
import { GitError, type RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { MissingToolError } from '../../../desktop/toolchain/install-hint.ts'
import { isProtectedName } from '../../../projects/files/protected-names.ts'
import type { TaskWorkspace } from '../../contract/project-copies.ts'
import { isInside } from '../../is-inside.ts'
import { PROJECT_FILES } from '../excludes.ts'
import { commitFound } from '../found-commit.ts'
import { keepFilesUnconverted } from '../unconverted.ts'
import { CopyBudget, groupSkipped } from './copy-budget.ts'
import { copyFiles } from './copy-files.ts'
import { folderFiles, REBUILT } from './folder-files.ts'
import { copyEnvFiles, hasManifest, hydrateDependencies, projectFolders } from './hydrate.ts'
import { createOwnRepository } from './own-repository.ts'
import { copySubmodules } from './submodules.ts'
import { copyKnownFiles } from './work-tree.ts'

const CHECKOUT_TIMEOUT_MS = 300_000
const LISTING_MAX_BYTES = 64_000_000

/** False for a link to a folder. */
const isOwnFolder = async (path: string): Promise<boolean> =>
  (await lstat(path).catch(() => null))?.isDirectory() === true

export interface CreateCopyDeps {
  git: RunGit
  homeFolder: string
  isBlockedPath(path: string): boolean
  /** The blocked folders inside a folder, relative to it. */
  blockedWithin(root: string): string[]
}

/** Builds the private copy of a project in the folder "checkout" of the task's folder. */
export function createCopyBuilder(deps: CreateCopyDeps) {
  const { homeFolder, isBlockedPath } = deps
  /** A project may use filters, which are the user's own, but a copy must not run them unasked. */
  const git: RunGit = (cwd, args, options) =>
    deps.git(cwd, args, { timeoutMs: CHECKOUT_TIMEOUT_MS, withoutFilters: true, ...options })

  /** Resolves to an empty text when git fails. */
  const ask = async (cwd: string, ...args: string[]): Promise<string> => {
    try {
      return (await git(cwd, args)).trim()
    } catch (error) {
      if (error instanceof GitError) return ''
      throw error
    }
  }

  /** The repository that holds the folder, or null when the folder is to be copied by itself. */
  async function repositoryOf(folder: string): Promise<{ root: string; head: string } | null> {
    const head = await ask(folder, 'rev-parse', '--verify', '--quiet', 'HEAD^{commit}')
    const root = head && resolve(await ask(folder, 'rev-parse', '--show-toplevel'))
    // Settings can name any folder as the working files, and some people keep their home folder in git.
    if (!root || !existsSync(join(root, '.git')) || isInside(root, homeFolder)) return null
    const isIgnored = folder !== root && (await ask(root, 'check-ignore', '--', folder)) !== ''
    return isIgnored ? null : { root, head }
  }

  /** Commits the copy's files. What the task changes is the difference to this commit. */
  async function commitAll(copy: string, parent?: string): Promise<string> {
    await git(copy, ['add', '--all', ...PROJECT_FILES])
    const commit = await commitFound(git, copy, parent ? [parent] : [])
    await git(copy, ['update-ref', 'HEAD', commit])
    return commit
  }

  /** The rows of `git status` for the user's uncommitted changes and new files. */
  async function changesIn(root: string): Promise<string[]> {
    const options = ['--porcelain', '-z', '--untracked-files=all', '--no-renames']
    const listing = await git(root, ['status', ...options, ...PROJECT_FILES], { maxBytes: LISTING_MAX_BYTES })
    return listing.split('\0').filter(Boolean)
  }

  async function carryChanges(
    rows: readonly string[],
    root: string,
    copy: string,
    budget: CopyBudget,
  ): Promise<Pick<WorkspaceContract, 'includesUncommitted' | 'note'>> {
    const copied: string[] = []
    const repositories: string[] = []
    let count = 0
    for (const row of rows) {
      const [isNew, path] = [row.startsWith('??'), row.slice(3)]
      const found = await lstat(join(root, path)).catch(() => null)
      if (isNew && path.endsWith('/')) repositories.push(path.slice(0, -1))
      if (isNew) {
        const isLeftOut = path.split('/').some((name) => REBUILT.test(name) || isProtectedName(name))
        if (!found?.isFile() || isLeftOut || isBlockedPath(join(root, path))) continue
        // The committed project is enough to work with, so too many new files are no failure.
        const { size } = found
        const fits = budget.isFull ? budget.skip(path, size, 'budget') : budget.takesFile(path, size)
        if (!fits) continue
      } else if (!found || (found.isDirectory() && !(await isOwnFolder(join(copy, path)))))
        await rm(join(copy, path), { recursive: true, force: true })
      // A folder in place of a file is a submodule, or holds new files that have rows of their own.
      if (found && !found.isDirectory()) copied.push(path)
      count++
    }
    await copyFiles(root, copy, copied)
    return {
      includesUncommitted: count > 0,
      ...(repositories.length > 0 && {
        note: `Not copied, because they are repositories of their own: ${listWords(repositories)}.`,
      }),
    }
  }

  /** Fills the copy of a repository, which has one of its own already, and commits what it holds then. */
  async function copyWorkTree(
    root: string,
    copy: string,
    head: string,
    budget: CopyBudget,
  ): Promise<{ base: string } & Pick<WorkspaceContract, 'includesUncommitted' | 'note'>> {
    const changes = changesIn(root)
    // A failure counts once git has stopped writing into the copy, which is then removed.
    changes.catch(() => {})
    await copyKnownFiles({ ...deps, git }, root, copy, head)
    const carried = await carryChanges(await changes, root, copy, budget)
    for (const folder of deps.blockedWithin(root))
      await rm(join(copy, folder), { recursive: true, force: true })
    await copySubmodules({
      git,
      project: root,
      copy,
      isBlockedPath,
      async fill(source, target, commit) {
        const { includesUncommitted } = await copyWorkTree(source, target, commit, budget)
        carried.includesUncommitted ||= includesUncommitted
      },
    })
    return { base: await commitAll(copy, head), ...carried }
  }

  async function copyRepository(
    { root, head }: { root: string; head: string },
    source: string,
    copy: string,
  ): Promise<TaskWorkspace> {
    // This record keeps the commit from being tidied away, and tells the project once it has moved.
    await git(root, ['worktree', 'add', '--quiet', '--force', '--detach', '--no-checkout', copy, head])
    await rm(join(copy, '.git'))
    await createOwnRepository(git, root, copy)
    const budget = new CopyBudget()
    const { base, ...carried } = await copyWorkTree(root, copy, head, budget)
    const path = join(copy, relative(root, source))
    await mkdir(path, { recursive: true })
    return {
      path,
      base,
      sourceRoot: root,
      sourcePath: source,
      startHead: head,
      contract: { kind: 'git', source, ...carried, skipped: groupSkipped(budget.skipped) },
    }
  }

  async function copyProject(source: string, copy: string): Promise<TaskWorkspace> {
    const budget = new CopyBudget()
    const { folders, files } = await folderFiles(source, isBlockedPath, budget)
    await mkdir(copy, { recursive: true, mode: 0o700 })
    for (const folder of folders) await mkdir(join(copy, folder), { recursive: true, mode: 0o700 })
    await copyFiles(source, copy, files)
    await git(copy, ['init', '--quiet', '--template='])
    await keepFilesUnconverted(copy)
    return {
      path: copy,
      base: await commitAll(copy),
      sourceRoot: source,
      sourcePath: source,
      contract: { kind: 'folder', source, skipped: groupSkipped(budget.skipped) },
    }
  }

  async function build(projectPath: string, copy: string): Promise<TaskWorkspace> {
    const source = await realpath(projectPath)
    if (isBlockedPath(projectPath) || isBlockedPath(source))
      throw new Error('That folder is blocked for Jarn.')
    const repository = await repositoryOf(source)
    // A creation that was cut off may have left a part.
    await rm(copy, { recursive: true, force: true })
    try {
      const workspace = repository
        ? await copyRepository(repository, source, copy)
        : await copyProject(source, copy)
      const folders = await projectFolders(git, copy, workspace.base)
      const places = { project: workspace.sourceRoot, copy, folders }
      await copyEnvFiles(places)
      const dependencies = await hydrateDependencies(places, isBlockedPath)
      const isNeeded = dependencies === 'linked' || [copy, workspace.path].some(hasManifest)
      workspace.contract!.dependencies = isNeeded ? dependencies : 'not-needed'
      return workspace
    } catch (error) {
      await rm(copy, { recursive: true, force: true }).catch(() => {})
      if (repository) await ask(repository.root, 'worktree', 'prune')
      throw error
    }
  }

  return async (projectPath: string, folder: string): Promise<TaskWorkspace> => {
    try {
      return await build(projectPath, join(folder, 'checkout'))
    } catch (error) {
      if (!(error instanceof MissingToolError)) throw error
      throw new Error(`A private copy of your project needs git. ${error.installHint}`, {
        cause: error,
      })
    }
  }
}
