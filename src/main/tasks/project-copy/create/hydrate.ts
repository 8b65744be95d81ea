import { constants, existsSync } from 'node:fs'
import { chmod, copyFile, lstat, readdir, stat, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { isEnvironmentFile } from '../../../projects/files/protected-names.ts'

const ENV_FILES_MAX = 20
const ENV_FILE_MAX_BYTES = 256_000

/** A folder of the user's project, and its place in the copy. */
export type FolderPair = readonly [project: string, copy: string]

export const envFilesIn = async (folder: string): Promise<string[]> =>
  (await readdir(folder, { withFileTypes: true }).catch(() => []))
    .filter((entry) => entry.isFile() && isEnvironmentFile(entry.name))
    .map(({ name }) => name)

/** Copies the settings that a build or a test needs. They are never part of the task's changes. */
export async function copyEnvFiles(pairs: readonly FolderPair[]): Promise<void> {
  for (const [project, copy] of pairs)
    for (const name of (await envFilesIn(project)).slice(0, ENV_FILES_MAX)) {
      const source = join(project, name)
      try {
        if ((await stat(source)).size > ENV_FILE_MAX_BYTES) continue
        await copyFile(source, join(copy, name), constants.COPYFILE_EXCL)
        await chmod(join(copy, name), 0o600)
      } catch {
        // The copy has the file already, or it can't be read.
      }
    }
}

/** Links the user's installed dependencies into the copy. `ownLinkedDependencies` replaces the links before a command runs. */
export async function linkDependencies(
  pairs: readonly FolderPair[],
  isBlockedPath: (path: string) => boolean,
): Promise<'linked' | 'missing' | 'not-needed'> {
  let result: 'linked' | 'missing' | 'not-needed' = 'not-needed'
  for (const [project, copy] of pairs) {
    if (result === 'not-needed' && existsSync(join(copy, 'package.json'))) result = 'missing'
    const [installed, link] = [join(project, 'node_modules'), join(copy, 'node_modules')]
    const isFolder = (await stat(installed).catch(() => null))?.isDirectory()
    if (!isFolder || isBlockedPath(installed) || (await lstat(link).catch(() => null))) continue
    try {
      await symlink(installed, link, 'junction')
      result = 'linked'
    } catch {
      // The task installs them itself.
    }
  }
  return result
}
