import { accessSync, constants, statSync } from 'node:fs'
import { isAbsolute, join } from 'node:path'
import type { SystemName } from '../../../platform/operating-system.ts'

const WINDOWS_EXTENSIONS = ['.exe', '.cmd', '.bat', '.ps1']

/** A list of folders, or the text of a PATH variable. */
export type SearchPath = string | readonly string[]

/** The absolute folders of a search path, without repeats. */
export function foldersOf(path: SearchPath, system: SystemName): string[] {
  const entries = typeof path === 'string' ? path.split(system === 'win32' ? ';' : ':') : path
  return [...new Set(entries.map((entry) => entry.trim()).filter((entry) => isAbsolute(entry)))]
}

function isExecutableFile(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** The full path of the first executable file of that name. */
export function findTool(name: string, path: SearchPath, system: SystemName): string | undefined {
  // Beside "npm.cmd" lies a shell script "npm", which Windows cannot start.
  const needsExtension =
    system === 'win32' && !WINDOWS_EXTENSIONS.some((end) => name.toLowerCase().endsWith(end))
  const names = needsExtension ? WINDOWS_EXTENSIONS.map((extension) => name + extension) : [name]
  const candidates = isAbsolute(name)
    ? names
    : foldersOf(path, system).flatMap((folder) => names.map((each) => join(folder, each)))
  return candidates.find(isExecutableFile)
}
