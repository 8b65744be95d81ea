/*
 * Turns a folder as it was typed or stored into one absolute form, or null when it can't be
 * blocked. The list version passes each value through the single version, which picks the rules of
 * the platform, and keeps the survivors in their order. It relies on the matching rules to tell
 * when two spellings mean the same folder.
 */
import { posix, win32 } from 'node:path'
import type { SystemName } from '../../../platform/operating-system.ts'
import { sameBlockedFolder } from './matching.ts'
import { type Environment, expandWindowsEnv, winUnder } from './windows-paths.ts'

const FOLDER_MAX_CHARS = 1024
const FOLDERS_MAX = 200

function normalizePosixFolder(text: string, home: string): string | null {
  // Only a bare "~" or one before a slash is expanded: "~/work" passes, while "~work" stays
  // relative and gives null. The replacement is a function so that a "$" in the home path is taken
  // literally.
  const path = text.replace(/^~(?=\/|$)/, () => home)
  if (!posix.isAbsolute(path)) return null
  const folder = posix.resolve(path)
  return folder === '/' || sameBlockedFolder(folder, home) ? null : folder
}

function normalizeWindowsFolder(text: string, home: string, env: Environment): string | null {
  const expanded = expandWindowsEnv(text, env, home)
  // A variable that is still here had no value, so the folder it means is unknown.
  if (/%[a-z_][\w()]*%|\$\{?env:/i.test(expanded)) return null
  // "\\?\C:\Work" becomes "C:\Work", and "\\?\UNC\server\share" becomes "\\server\share".
  const path = expanded.replace(/^[\\/]{2}[?.][\\/](UNC[\\/])?/i, (_prefix, unc) => (unc ? '\\\\' : ''))
  if (!win32.isAbsolute(path)) return null
  const folder = win32.resolve(path)
  // Each lies under the other only when both are the same folder, whatever their letter case.
  const isHome = winUnder(folder, home) && winUnder(home, folder)
  return isHome || folder === win32.parse(folder).root ? null : folder
}

/** The form in which a folder is stored. Null for what can't be blocked: a relative path, a root, the home folder. */
export function normalizeBlockedFolder(
  value: unknown,
  home: string,
  platform: SystemName,
  env: Environment,
): string | null {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text || text.length > FOLDER_MAX_CHARS || text.includes('\0')) return null
  return platform === 'win32' ? normalizeWindowsFolder(text, home, env) : normalizePosixFolder(text, home)
}

export function normalizeBlockedFolders(
  values: unknown,
  home: string,
  platform: SystemName,
  env: Environment,
): string[] {
  const folders: string[] = []
  for (const value of Array.isArray(values) ? values : []) {
    const folder = normalizeBlockedFolder(value, home, platform, env)
    if (folder && !folders.some((taken) => sameBlockedFolder(taken, folder))) folders.push(folder)
    // The limit counts the folders that were kept, so refused values and duplicates don't use it
    // up.
    if (folders.length === FOLDERS_MAX) break
  }
  return folders
}
