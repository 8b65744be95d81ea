import { dirname, join } from 'node:path'
import { isDir, modifiedAt } from '../../../storage/read-files.ts'
import { commonGitFolder, githubSlug, originOf } from '../../../world/readers/projects/git-info.ts'

/** The repository behind a folder. */
export interface RepoIdentity {
  /** The git folder that all its worktrees share. */
  commonDir: string
  /** The folder of its main checkout; empty when there is none. */
  mainRoot: string
  /** When its HEAD last moved; 0 when unknown. */
  touchedAt: number
  /** "owner/name" on GitHub, or empty. */
  repoSlug: string
}

const SUBMODULE = /^(.+)[\\/]\.git[\\/]modules[\\/]/i
const IN_CHECKOUT = /^(.+)[\\/]\.git$/i

/** Null when the folder is in no repository. Starts no process, since a plan looks at many folders. */
export async function readRepoIdentity(folder: string, homeFolder: string): Promise<RepoIdentity | null> {
  let at = folder
  let commonDir = await commonGitFolder(at)
  while (!commonDir) {
    const parent = dirname(at)
    // A folder in the home folder never belongs to a repository above it.
    if (parent === at || parent === homeFolder) return null
    at = parent
    commonDir = await commonGitFolder(at)
  }
  const outer = SUBMODULE.exec(commonDir)?.[1]
  if (outer && (await isDir(outer))) return readRepoIdentity(outer, homeFolder)

  const checkout = IN_CHECKOUT.exec(commonDir)?.[1] ?? ''
  const [hasCheckout, origin, ...moved] = await Promise.all([
    isDir(checkout),
    originOf(commonDir),
    modifiedAt(join(commonDir, 'HEAD')),
    modifiedAt(join(commonDir, 'logs/HEAD')),
  ])
  return {
    commonDir,
    mainRoot: hasCheckout ? checkout : '',
    touchedAt: Math.max(...moved),
    repoSlug: githubSlug(origin) ?? '',
  }
}
