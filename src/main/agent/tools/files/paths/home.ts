import { posix, win32 } from 'node:path'

export type Home = ReturnType<typeof homeOf>

/** Path arithmetic relative to the home folder, by the rules of the system that the folder is written for. */
export function homeOf(folder: string) {
  const isWindows = /^(?:[a-z]:[\\/]|\\\\)/i.test(folder)
  const rules = isWindows ? win32 : posix

  /** The components below home: none for home itself, null for a path outside it. */
  function partsOf(path: string): string[] | null {
    const relative = rules.relative(folder, path)
    const parts = relative.split(rules.sep).filter(Boolean)
    return parts[0] === '..' || rules.isAbsolute(relative) ? null : parts
  }

  function tilde(path: string): string {
    const parts = partsOf(path)
    return parts ? ['~', ...parts].join('/') : path
  }

  return {
    folder,
    isWindows,
    rules,
    partsOf,
    /** The components below home, or below a OneDrive folder in home. */
    partsBelowRoot(path: string): string[] {
      const parts = partsOf(path) ?? []
      return isOneDriveName(parts[0] ?? '') ? parts.slice(1) : parts
    },
    tilde,
    placeOf: (path: string) => ({ path, shown: tilde(path) }),
  }
}

export const isOneDriveName = (name: string) => /^OneDrive(?: - .+)?$/i.test(name)
