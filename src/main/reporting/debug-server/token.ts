/*
 * Creates the debug server's token, keeps it in a private file and compares it with what a caller
 * presents. The token is written to a temporary file and then renamed, so a reader never finds it
 * half written.
 */
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { chmodSync, lstatSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { removeQuietly } from '../../storage/atomic-files.ts'
import { errorCode } from '../../storage/disk-full.ts'

const DEBUG_TOKEN_FILE = 'debug-token'
/** Windows reports these codes when the target file exists or is held open. */
const IN_THE_WAY = ['EPERM', 'EBUSY', 'EACCES', 'EEXIST']

export const makeDebugToken = () => randomBytes(32).toString('base64url')

function isLink(path: string): boolean {
  try {
    return lstatSync(path).isSymbolicLink()
  } catch {
    // A path that can't be examined, such as one that doesn't exist yet, counts as no link.
    return false
  }
}

/** Writes the token so that only this user can read it, without following links. Returns the file's path. */
export function writeDebugTokenFile(folder: string, token: string): string {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  if (isLink(folder)) throw new Error('debug token dir is a symlink')
  // The mode given to mkdir doesn't affect a folder that already exists.
  chmodSync(folder, 0o700)
  const path = join(folder, DEBUG_TOKEN_FILE)
  if (isLink(path)) rmSync(path)

  // In the same folder, so that the rename stays within one file system.
  const temp = join(folder, `.${DEBUG_TOKEN_FILE}-${process.pid}-${randomBytes(6).toString('hex')}`)
  try {
    // The wx flag fails if the name already exists, even as a link.
    writeFileSync(temp, `${token}\n`, { flag: 'wx', mode: 0o600 })
    chmodSync(temp, 0o600)
    try {
      renameSync(temp, path)
    } catch (error) {
      if (!IN_THE_WAY.includes(errorCode(error) ?? '')) throw error
      // Removes the obstacle and tries once more; a second failure reaches the outer catch, which
      // deletes the temporary file.
      removeQuietly(path)
      renameSync(temp, path)
    }
  } catch (error) {
    removeQuietly(temp)
    throw error
  }
  return path
}

export const removeDebugServerToken = (folder: string) => removeQuietly(join(folder, DEBUG_TOKEN_FILE))

const digest = (text: string) => createHash('sha256').update(text).digest()

export function debugTokenMatches(presented: unknown, token: string): boolean {
  if (typeof presented !== 'string' || presented === '' || token === '') return false
  // timingSafeEqual throws on inputs of unequal length, and digests always have 32 bytes. Only the
  // presented text is trimmed, so the file's trailing newline does no harm.
  return timingSafeEqual(digest(presented.trim()), digest(token))
}
