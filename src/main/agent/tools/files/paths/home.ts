import { posix, win32 } from 'node:path'
import type { KnownFolders } from '../../../../../platform/operating-system.ts'
import { cloudRootLength } from './cloud-folders.ts'

export type Home = ReturnType<typeof homeOf>

/** Path arithmetic relative to the home folder, by the rules of the system that the folder is written for. */
export function homeOf(folder: string, systemFolders: KnownFolders = {}) {
  const isWindows = /^(?:[a-z]:[\\/]|\\\\)/i.test(folder)
  const rules = isWindows ? win32 : posix

  function partsWithin(outer: string, path: string): string[] | null {
    const relative = rules.relative(outer, path)
    const parts = relative.split(rules.sep).filter(Boolean)
    return parts[0] === '..' || rules.isAbsolute(relative) ? null : parts
  }

  /** The components below home: none for home itself, null for a path outside it. */
  const partsOf = (path: string) => partsWithin(folder, path)
  const knownFolders: KnownFolders = Object.fromEntries(
    Object.entries(systemFolders).filter(([, path]) => partsOf(path)?.length),
  )

  function tilde(path: string): string {
    const parts = partsOf(path)
    return parts ? ['~', ...parts].join('/') : path
  }

  return {
    folder,
    /** Where Windows keeps the usual folders, as far as that is in home. */
    knownFolders,
    isWindows,
    rules,
    partsOf,
    /**
     * The components below home, or below the folder of a cloud. A folder that Windows keeps elsewhere counts by its usual
     * name: OneDrive calls Documents "Dokumente" in German.
     */
    partsBelowRoot(path: string): string[] {
      for (const [name, known] of Object.entries(knownFolders)) {
        const inside = partsWithin(known, path)
        if (inside) return [name, ...inside]
      }
      const parts = partsOf(path) ?? []
      return parts.slice(isOneDriveName(parts[0] ?? '') ? 1 : isWindows ? 0 : cloudRootLength(parts))
    },
    tilde,
    placeOf: (path: string) => ({ path, shown: tilde(path) }),
  }
}

export const isOneDriveName = (name: string) => /^OneDrive(?: - .+)?$/i.test(name)
