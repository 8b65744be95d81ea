import { realpath, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { messageOf } from '../../../../shared/util/message-of.ts'
import type { GitOptions } from '../../../desktop/toolchain/git/run-git.ts'
import { type DoctorGit, namesIn } from '../doctor-git.ts'
import { isFile, keptFiles } from '../ignored-files.ts'
import type { RepoReport } from '../report.ts'
import type { SafetyPoint } from '../safety-points.ts'

const CHANGED = ['diff', '--name-only', '--no-renames', '-z']

interface BrokenPull {
  error: unknown
  /** What git has left open. A merge that broke off while it wrote files isn't open. */
  operation: RepoReport['inProgress']
  /** Holds the edits that such a merge has taken off the disk; empty when there were none. */
  mergeAutostash: string
  /** Whether files in git had changes that were not committed. */
  hadEdits: boolean
  /** From before the pull. */
  backup: SafetyPoint | null
}

/**
 * Undoes a rebase or merge that git broke off while it wrote the files, as when Git LFS can't get one of them. Rejects
 * when the user's edits could not be brought back into their files.
 */
export async function takeBackPull(
  git: DoctorGit,
  root: string,
  { error, operation, mergeAutostash, hadEdits, backup }: BrokenPull,
  options: GitOptions,
): Promise<void> {
  const run = (...args: string[]) => git.run(root, args, options)
  const names = async (...args: string[]) => new Set(namesIn(await run(...args)))
  // Git fails here when both sides have no commit in common, and has joined nothing then.
  const joinedFiles = async () =>
    new Set(namesIn(await git.read(root, [...CHANGED, '@{upstream}...HEAD', '--'], options)))
  const latestStash = async () =>
    (await git.read(root, ['rev-parse', '--verify', '--quiet', 'refs/stash'])).trim()
  const onPaths = (paths: readonly string[], ...args: string[]) =>
    git.run(root, [...args, '--pathspec-from-file=-', '--pathspec-file-nul'], {
      ...options,
      input: paths.join('\0'),
      environment: { ...options.environment, GIT_LITERAL_PATHSPECS: '1' },
    })

  const stashBefore = await latestStash()
  // Git has saved the edits, but could not take all of them off the disk. An abort would fail too.
  if (messageOf(error).includes('could not reset --hard')) {
    await run(operation ?? 'merge', '--quit')
    const edits = await latestStash()
    if (edits === stashBefore) return
    const edited = await names(...CHANGED, 'HEAD', edits, '--')
    const missing = [...(await names(...CHANGED, edits, '--'))].filter((path) => edited.has(path))
    if (missing.length > 0) await onPaths(missing, 'restore', `--source=${edits}`, '--worktree')
    await run('stash', 'drop', '--quiet')
    return
  }

  if (operation) await run(operation, '--abort')
  else if (mergeAutostash) {
    // The first moves the autostash to the list of stashes, where the edits stay if the second fails.
    await run('merge', '--quit')
    await run('reset', '--hard', '--quiet')
  }
  const stash = await latestStash()
  // The abort moves it there when a new file of the remote is in the way of the edits.
  const edits = stash === stashBefore ? '' : stash

  const [theirs, unlikeTheirs, deleted, joined, mine, stashed, tracked, kept] = await Promise.all([
    names(...CHANGED, 'HEAD', '@{upstream}', '--'),
    names(...CHANGED, '@{upstream}', '--'),
    names('ls-files', '--deleted', '-z'),
    joinedFiles(),
    backup ? names(...CHANGED, 'HEAD', backup.sha, '--') : new Set<string>(),
    edits ? names(...CHANGED, 'HEAD', edits, '--') : new Set<string>(),
    names('ls-files', '-z'),
    keptFiles(git, root),
  ])
  // On most Macs and PCs, "README.md" of the remote and "readme.md" of the user are one file.
  const untracked = [...mine].filter((path) => !stashed.has(path))
  const own = new Set([...tracked, ...untracked].map((path) => path.toLowerCase()))
  const folder = await realpath(root)
  // Without a safety point, only the ignored files have a copy.
  for (const path of backup ? theirs : kept) {
    if (own.has(path.toLowerCase())) continue
    const file = join(folder, path)
    // Behind a link lie other files of the user.
    const parent = await realpath(dirname(file)).catch(() => '')
    if (parent === dirname(file) && (await isFile(file))) await rm(file, { force: true })
  }
  if (!operation && !mergeAutostash && (backup || !hadEdits)) {
    // Git has changed these itself: written them, deleted them, or joined both sides in them.
    const isChanged = (path: string) => !unlikeTheirs.has(path) || deleted.has(path) || joined.has(path)
    const changed = [...theirs].filter((path) => tracked.has(path) && !mine.has(path) && isChanged(path))
    if (changed.length > 0) await onPaths(changed, 'checkout', '--quiet', 'HEAD')
  }
  if (edits) await run('stash', 'pop', '--quiet')
}
