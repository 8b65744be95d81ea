import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { TASK_VERSIONS_REF } from '../../contract/project-copies.ts'
import { commitFound } from '../found-commit.ts'
import { type FitDeps, topOfCopy, versionsInCopy } from './fit-changes.ts'
import { EXECUTABLE, isSameVersion, type Version, type Versions, writeAll } from './kept-versions.ts'
import { mergeVersions } from './merge-versions.ts'
import { ownVersions } from './own-versions.ts'

/** Whether git merges the lines of this version. */
const isText = (version: Version | undefined): boolean =>
  !!version && !version.isLink && !version.bytes.includes(0)

/** Returns the entries of git's index for these files, whose content the repository gets. */
async function indexEntries(git: RunGit, copy: string, scratch: string, files: Versions): Promise<string> {
  const paths = [...files.keys()]
  const blobs = paths.map((_path, at) => join(scratch, `${at}`))
  for (const [at, path] of paths.entries()) await writeFile(blobs[at]!, files.get(path)!.bytes)
  const hashes = (await git(copy, ['hash-object', '-w', '--no-filters', '--', ...blobs])).split('\n')
  const modeOf = (path: string) => (files.get(path)!.mode & EXECUTABLE ? '100755' : '100644')
  return paths.map((path, at) => `${modeOf(path)} ${hashes[at]}\t${path}\0`).join('')
}

/**
 * Gives the copy the user's version of files that clash, merged with the task's changes. Where both have changed a line, the
 * user's stays. The worker is told only the beginning of a long version, so a git ref keeps the task's own. Returns the merged
 * files, and the commit that now counts as what the task found. A file that is new or gone on one side, or no text, stays a clash.
 */
export async function takeUserVersions(
  deps: FitDeps & { base: string },
  clashing: readonly string[],
): Promise<{ base: string; taken: string[] }> {
  const { workspace, path, folder, base } = deps
  const git: RunGit = (cwd, args, options) => deps.git(cwd, args, { withoutFilters: true, ...options })
  const copy = topOfCopy(workspace)
  const versions = await versionsInCopy(deps, await readFile(path))
  const { versions: mine } = await ownVersions(workspace.sourceRoot, clashing)
  // The files of a repository inside the project belong to a commit of their own.
  const known =
    clashing.length > 0 ? await git(copy, ['ls-tree', '-z', '--name-only', base, '--', ...clashing]) : ''
  const taken = known
    .split('\0')
    .filter((name) => [mine, versions?.found, versions?.left].every((all) => isText(all?.get(name))))
  if (!versions || taken.length === 0) return { base, taken: [] }

  const only = (all: Versions): Versions => new Map(taken.map((name) => [name, all.get(name)!]))
  const merge = { current: only(mine), from: only(versions.found), to: only(versions.left) }
  const merged = await mergeVersions(deps.git, folder, merge, { ours: true })
  await mkdir(folder, { mode: 0o700 })
  try {
    const index = join(folder, 'index')
    const commitWith = async (input: string, tree: string, parents: readonly string[], message?: string) => {
      const environment = { GIT_INDEX_FILE: index }
      await git(copy, ['read-tree', tree], { environment })
      await git(copy, ['update-index', '-z', '--index-info'], { environment, input })
      return commitFound(git, copy, parents, index, message)
    }
    const kept = (await git(copy, ['for-each-ref', '--format=%(objectname)', TASK_VERSIONS_REF])).trim()
    // After a crash, the copy may hold merged files, while the ref has the task's own.
    const own = [...merge.to].filter(
      ([name, version]) => !kept || !isSameVersion(version, merged.versions.get(name) ?? null),
    )
    const entries = await indexEntries(git, copy, folder, new Map(own))
    const parents = kept ? [kept] : []
    const commit = await commitWith(entries, kept || '--empty', parents, "The task's own versions")
    await git(copy, ['update-ref', TASK_VERSIONS_REF, commit])

    const input = await indexEntries(git, copy, folder, merge.current)
    // The worker may have begun a branch that has no commit yet.
    const head = (await git(copy, ['rev-parse', '--verify', 'HEAD']).catch(() => base)).trim()
    const found = await commitWith(input, base, [base])
    // The worker may take its own change back with git, which must leave the user's.
    const next = head === base ? found : await commitWith(input, head, [head, found])
    await git(copy, ['update-ref', 'HEAD', next])
    await git(copy, ['update-index', '-z', '--index-info'], { input })
    // The files change last, so that a failure leaves the clash as it was. The caller stores the new commit only then: a copy
    // without the user's lines would count as one that has removed them.
    await writeAll(copy, merged.versions)
    return { base: found, taken }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
