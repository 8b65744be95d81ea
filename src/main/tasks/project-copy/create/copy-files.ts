/*
 * Copies a list of paths with up to 32 copies under way at once, after creating the folders they
 * need.
 */
import { constants } from 'node:fs'
import { copyFile, lstat, mkdir, readlink, rm, symlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'

const AT_ONCE = 32

/** Copies files and links to the same places below another folder, and replaces what is there. */
export async function copyFiles(from: string, to: string, paths: readonly string[]): Promise<void> {
  const folders = new Set(paths.map((path) => dirname(join(to, path))))
  for (const folder of folders) await mkdir(folder, { recursive: true, mode: 0o700 })
  // All workers draw from this one iterator, so each listed path is taken once.
  const rest = paths.values()
  const copyNext = async () => {
    for (const path of rest) {
      const [source, target] = [join(from, path), join(to, path)]
      // Creating a link fails where something exists, and copying onto a link would write to its
      // target.
      await rm(target, { recursive: true, force: true })
      if ((await lstat(source)).isSymbolicLink()) await symlink(await readlink(source), target)
      else await copyFile(source, target, constants.COPYFILE_FICLONE)
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, copyNext))
}
