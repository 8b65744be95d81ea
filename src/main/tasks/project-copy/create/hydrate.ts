import { constants, existsSync } from 'node:fs'
import { appendFile, chmod, copyFile, lstat, mkdir, readdir, stat, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import type { RunGit } from '../../../desktop/toolchain/git/run-git.ts'
import { isEnvironmentFile } from '../../../projects/files/protected-names.ts'

const LISTING_MAX_BYTES = 64_000_000
const ENV_FILES_MAX = 20
const ENV_FILE_MAX_BYTES = 256_000

interface Places {
  /** The top of the user's project, and of its copy. */
  project: string
  copy: string
  /** Relative to both. */
  folders: readonly string[]
}

/** Every folder of the copy that holds files of the project, the top first. */
export async function projectFolders(git: RunGit, copy: string, base: string): Promise<string[]> {
  const listing = await git(copy, ['ls-tree', '-r', '-d', '-z', '--full-tree', base], {
    maxBytes: LISTING_MAX_BYTES,
  })
  return ['', ...[...listing.matchAll(/040000 tree [\da-f]+\t([^\0]+)\0/g)].map(([, path = '']) => path)]
}

/** Copies the settings that a build or a test needs. They are never part of the task's changes. */
export async function copyEnvFiles({ project, copy, folders }: Places): Promise<void> {
  const copied: string[] = []
  const copyFrom = async (folder: string) => {
    const entries = await readdir(join(project, folder), { withFileTypes: true }).catch(() => [])
    const found = entries.filter((entry) => entry.isFile() && isEnvironmentFile(entry.name))
    for (const { name } of found.slice(0, ENV_FILES_MAX)) {
      const [source, target] = [join(project, folder, name), join(copy, folder, name)]
      try {
        if ((await stat(source)).size > ENV_FILE_MAX_BYTES) continue
        await copyFile(source, target, constants.COPYFILE_EXCL)
        await chmod(target, 0o600)
        copied.push(folder ? `${folder}/${name}` : name)
      } catch {
        // The copy has the file already, or it can't be read.
      }
    }
  }
  await Promise.all(folders.map(copyFrom))
  const info = join(copy, '.git/info')
  await mkdir(info, { recursive: true })
  const patterns = copied.map((path) => `\n/${path.replace(/[\\*?[]/g, String.raw`\$&`)}`)
  await appendFile(join(info, 'exclude'), `${patterns.join('')}\n`)
}

/** Links the user's installed dependencies into the copy. `ownDependencies` replaces the links before a command runs. */
export async function hydrateDependencies(
  { project, copy, folders }: Places,
  isBlockedPath: (path: string) => boolean,
): Promise<'linked' | 'missing'> {
  const link = async (folder: string): Promise<boolean> => {
    const [installed, target] = [join(project, folder, 'node_modules'), join(copy, folder, 'node_modules')]
    const isFolder = (await stat(installed).catch(() => null))?.isDirectory()
    if (!isFolder || isBlockedPath(installed) || (await lstat(target).catch(() => null))) return false
    // After a failure, the task installs them itself.
    return symlink(installed, target, 'junction').then(
      () => true,
      () => false,
    )
  }
  const results = await Promise.all(folders.map(link))
  return results.includes(true) ? 'linked' : 'missing'
}

/** Whether the folder needs installed dependencies. */
export const hasManifest = (folder: string): boolean => existsSync(join(folder, 'package.json'))
