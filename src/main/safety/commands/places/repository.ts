import { dirname, join } from 'node:path'
import type { Disk } from './disk.ts'

/** The nearest folder with a repository, from this one upwards. */
export function repositoryAbove(folder: string, disk: Disk): string | undefined {
  for (let at = folder; ; at = dirname(at)) {
    if (disk.exists(join(at, '.git'))) return at
    if (dirname(at) === at) return undefined
  }
}

/** What "git rev-parse --show-toplevel" prints there. Undefined when the repository's settings may name another folder. */
export function topLevelOf(folder: string, disk: Disk): string | undefined {
  const found = repositoryAbove(folder, disk)
  if (!found) return undefined
  const git = join(found, '.git')
  const linked = /^gitdir: (\/.+\/\.git\/worktrees\/[^/\n]+)\n?$/.exec(disk.read(git) ?? '')?.[1]
  const isPlain = linked
    ? disk.exists(join(linked, 'HEAD')) && !disk.exists(join(linked, 'config.worktree'))
    : disk.exists(join(git, 'HEAD')) && !/worktree/i.test(disk.read(join(git, 'config')) ?? 'worktree')
  return isPlain ? found : undefined
}
