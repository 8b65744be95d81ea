import { posix, win32 } from 'node:path'

/** Whether the folder lies strictly inside the home folder. The home's form decides which system's rules apply. */
export function underHome(folder: string, home: string): boolean {
  const isWindows = /^[a-z]:[/\\]/i.test(home)
  const { normalize, sep } = isWindows ? win32 : posix
  // Without `normalize`, a path that climbs out with ".." would count as inside.
  const comparable = (path: string) =>
    isWindows ? normalize(path).replace(/\\+$/, '').toLowerCase() : normalize(path).replace(/\/+$/, '')
  return comparable(folder).startsWith(comparable(home) + sep)
}
