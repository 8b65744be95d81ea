import { existsSync, lstatSync, realpathSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { attempt } from '../../../../shared/util/attempt.ts'
import { isBelow } from '../../files/read-inside.ts'

/** Whether something has this path, also a link that leads nowhere. */
export const isTaken = (path: string): boolean => attempt(() => lstatSync(path)) !== undefined

/** Whether a file may be written or removed: it lies in the project, and no link on the way leads out of it. */
export function safeInsidePath(root: string, path: string): boolean {
  if (!isBelow(root, path) || attempt(() => lstatSync(path))?.isSymbolicLink()) return false
  let folder = dirname(path)
  while (!isTaken(folder) && isBelow(root, folder)) folder = dirname(folder)
  const real = existsSync(folder) ? realpathSync(folder) : ''
  return real !== '' && (real === root || isBelow(root, real)) && statSync(real).isDirectory()
}
