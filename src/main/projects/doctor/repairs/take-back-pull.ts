import { realpath, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { GitOptions } from '../../../desktop/toolchain/git/run-git.ts'
import { type DoctorGit, namesIn } from '../doctor-git.ts'
import type { RepoReport } from '../report.ts'
import type { SafetyPoint } from '../safety-points.ts'

const CHANGED = ['diff', '--name-only', '--no-renames', '-z']

interface BrokenPull {
  /** What git has left open. A merge that broke off while it wrote files isn't open. */
  operation: RepoReport['inProgress']
  /** Holds the edits that such a merge has taken off the disk; empty when there were none. */
  mergeAutostash: string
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
  { operation, mergeAutostash, backup }: BrokenPull,
  options: GitOptions,
): Promise<void> {
  const run = (...args: string[]) => git.run(root, args, options)
  const names = async (...args: string[]) => new Set(namesIn(await run(...args)))
  const latestStash = () => git.read(root, ['rev-parse', '--verify', '--quiet', 'refs/stash'])

  const stashBefore = await latestStash()
  if (operation) await run(operation, '--abort')
  else if (mergeAutostash) await run('reset', '--hard', '--quiet')
  const stash = await latestStash()
  // The reset moves the autostash there, and the abort does when a new file of the remote is in the way of the edits.
  const edits = stash === stashBefore ? '' : stash.trim()

  if (backup) {
    const [theirs, unlikeTheirs, mine, stashed, tracked] = await Promise.all([
      names(...CHANGED, 'HEAD', '@{upstream}', '--'),
      names(...CHANGED, '@{upstream}', '--'),
      names(...CHANGED, 'HEAD', backup.sha, '--'),
      edits ? names(...CHANGED, 'HEAD', edits, '--') : new Set<string>(),
      names('ls-files', '-z'),
    ])
    // On most Macs and PCs, "README.md" of the remote and "readme.md" of the user are one file.
    const untracked = [...mine].filter((path) => !stashed.has(path))
    const own = new Set([...tracked, ...untracked].map((path) => path.toLowerCase()))
    const folder = await realpath(root)
    for (const path of theirs) {
      if (own.has(path.toLowerCase())) continue
      const file = join(folder, path)
      // Behind a link lie other files of the user.
      const parent = await realpath(dirname(file)).catch(() => '')
      if (parent === dirname(file)) await rm(file, { force: true })
    }
    const written = [...theirs].filter(
      (path) => tracked.has(path) && !mine.has(path) && !unlikeTheirs.has(path),
    )
    if (written.length > 0)
      await git.run(root, ['checkout', '--quiet', 'HEAD', '--pathspec-from-file=-', '--pathspec-file-nul'], {
        ...options,
        input: written.join('\0'),
        environment: { ...options.environment, GIT_LITERAL_PATHSPECS: '1' },
      })
  }
  if (edits) await run('stash', 'pop', '--quiet')
}
