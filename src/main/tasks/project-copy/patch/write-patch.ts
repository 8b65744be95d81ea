import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { chmod, copyFile, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { GitOptions, RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import type { TaskWorkspace } from '../../contract/project-copies.ts'
import { submodulesIn } from '../create/submodules.ts'
import { PROJECT_FILES } from '../excludes.ts'
import { NothingAppliedError } from '../refusals.ts'
import { keepFilesUnconverted } from '../unconverted.ts'

const PATCH_TIMEOUT_MS = 120_000
const CHECK_TIMEOUT_MS = 5000
const LISTING_MAX_BYTES = 64_000_000
const HASH = /^[\da-f]{40,64}$/i

/** Working files, and the commit or tree to compare them with. */
interface Comparison {
  folder: string
  base: string
  files: readonly string[]
  /** Stands before the names in the patch. */
  prefix: string
}

type Copy = Pick<TaskWorkspace, 'path' | 'base'>

export const isFolder = async (path: string): Promise<boolean> =>
  (await stat(path).catch(() => null))?.isDirectory() === true

/** Finds what a task changed in its private copy. */
export function createPatches(runGit: RunGit) {
  const git: RunGit = (cwd, args, options) => runGit(cwd, args, { withoutFilters: true, ...options })

  const newFiles = async ({ folder, files }: Omit<Comparison, 'base' | 'prefix'>, options?: GitOptions) =>
    (await git(folder, ['ls-files', '--others', '--exclude-standard', '-z', ...files], options))
      .split('\0')
      .filter(Boolean)

  /** The repositories directly inside a copy, and the commits from which their changes count. */
  async function innerRepositories({ path, base }: Copy): Promise<{ name: string; base: string }[]> {
    const options = { maxBytes: LISTING_MAX_BYTES }
    const [listing, others] = await Promise.all([
      git(path, ['ls-tree', '-r', '-z', base, '--', '.'], options),
      newFiles({ folder: path, files: PROJECT_FILES }, options),
    ])
    const found: { name: string; base: string }[] = []
    for (const { path: name, commit } of submodulesIn(listing))
      if (existsSync(join(path, name, '.git'))) found.push({ name, base: commit })
    // A repository that the task made or cloned is listed as one folder.
    for (const name of others.filter((other) => other.endsWith('/')).map((other) => other.slice(0, -1))) {
      const folder = join(path, name)
      if (!existsSync(join(folder, '.git'))) continue
      await keepFilesUnconverted(folder)
      const emptyTree = await git(folder, ['hash-object', '-t', 'tree', '--stdin'], { input: '' })
      found.push({ name, base: emptyTree.trim() })
    }
    return found
  }

  /** Git describes a change in a repository inside the copy by a commit that the user's project doesn't have. */
  async function comparisons(copy: Copy, prefix = ''): Promise<Comparison[]> {
    const { path, base } = copy
    const [top, inner] = await Promise.all([
      git(path, ['rev-parse', '--show-prefix']),
      innerRepositories(copy),
    ])
    const files = [...PROJECT_FILES, ...inner.map(({ name }) => `:(exclude,literal)${name}`)]
    const below = inner.map((each) =>
      comparisons({ path: join(path, each.name), base: each.base }, `${prefix}${top.trimEnd()}${each.name}/`),
    )
    return [{ folder: path, base, files, prefix }, ...(await Promise.all(below)).flat()]
  }

  /** `scratch` is the path of a file that doesn't exist yet. */
  async function diffOf({ folder, base, files, prefix }: Comparison, scratch: string): Promise<Buffer> {
    // New files show only when they are in the index. The task's own index stays as the task left it.
    const index = `${scratch}.index`
    const output = `${scratch}.diff`
    const options = { environment: { GIT_INDEX_FILE: index }, timeoutMs: PATCH_TIMEOUT_MS }
    try {
      const own = resolve(folder, (await git(folder, ['rev-parse', '--git-path', 'index'])).trim())
      const facts = await stat(own).catch(() => null)
      if (facts) {
        await copyFile(own, index)
        // Git compares this time with a file's, to find a change of the same length right after the last look.
        await utimes(index, facts.atime, facts.mtime)
      }
      await git(folder, ['add', '--intent-to-add', ...files], options)
      await git(
        folder,
        [
          ...['diff', '--binary', '--full-index', '--ignore-submodules=all'],
          // Git leaves the prefix out of the names of a rename.
          prefix ? '--no-renames' : '--find-renames',
          ...[`--src-prefix=a/${prefix}`, `--dst-prefix=b/${prefix}`, `--output=${output}`],
          ...[base, ...files],
        ],
        options,
      )
      return await readFile(output)
    } finally {
      await Promise.all([index, output].map((file) => rm(file, { force: true })))
    }
  }

  return {
    /** Writes the task's changes to "changes.patch". Once the copy is gone, that file stays as it is. */
    async write(workspace: Copy, folder: string): Promise<string> {
      const patch = join(folder, 'changes.patch')
      if (!(await isFolder(workspace.path))) {
        if (existsSync(patch)) return patch
        throw new NothingAppliedError(
          "The task's private copy was cleaned up and no saved changes were found. Nothing in your project was changed.",
        )
      }
      const scratch = `${patch}.${randomUUID()}`
      const parts: Buffer[] = []
      for (const each of await comparisons(workspace)) parts.push(await diffOf(each, scratch))
      await writeFile(scratch, Buffer.concat(parts))
      await chmod(scratch, 0o600)
      await rename(scratch, patch)
      return patch
    },

    async hasChanges(workspace: Copy): Promise<boolean> {
      if (!HASH.test(workspace.base)) throw new Error('Task workspace baseline is unavailable.')
      const options = { timeoutMs: CHECK_TIMEOUT_MS }
      for (const each of await comparisons(workspace)) {
        const changed = ['diff', '--name-only', '--ignore-submodules=all', each.base, ...each.files]
        if (await git(each.folder, changed, options)) return true
        if ((await newFiles(each, options)).length > 0) return true
      }
      return false
    },
  }
}

export type Patches = ReturnType<typeof createPatches>
