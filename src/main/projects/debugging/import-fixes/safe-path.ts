import { existsSync, lstatSync, realpathSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { attempt } from '../../../../shared/util/attempt.ts'
import { isBelow } from '../../files/read-inside.ts'

/** Whether something has this path, also a link that leads nowhere. */
export const isTaken = (path: string): boolean => attempt(() => lstatSync(path)) !== undefined

/** Whether files may be written into a folder, which may be missing: no link on the way leads out of the project. */
export function isSafeFolder(root: string, path: string): boolean {
  let folder = path
  while (!isTaken(folder) && isBelow(root, folder)) folder = dirname(folder)
  const real = existsSync(folder) ? realpathSync(folder) : ''
  return real !== '' && (real === root || isBelow(root, real)) && statSync(real).isDirectory()
}

/** Whether a file may be written or removed: it lies in the project, and no link on the way leads out of it. */
export const safeInsidePath = (root: string, path: string): boolean =>
  isBelow(root, path) &&
  !attempt(() => lstatSync(path))?.isSymbolicLink() &&
  isSafeFolder(root, dirname(path))
