import { watch } from 'node:fs'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { installedAppRoots, installedApps } from './installed-apps.ts'

const INSTALLED_APPS_TTL_MS = 10 * 60_000

interface FolderWatcher {
  close(): void
}

interface Entry {
  at: number
  names: Promise<string[]>
  watchers: FolderWatcher[]
}

interface InstalledAppsCacheDeps {
  os: Pick<OperatingSystem, 'name' | 'path' | 'homeFolder' | 'run'>
  roots?(): readonly string[]
  scan?(roots: readonly string[]): Promise<string[]>
  /** Throws for a folder that can't be watched. */
  watchFolder?(folder: string, onChange: () => void): FolderWatcher
  now?(): number
}

function watchOnDisk(folder: string, onChange: () => void): FolderWatcher {
  return watch(folder, { persistent: false }, onChange).on('error', onChange)
}

/** Keeps the names of the installed applications until one of their folders changes. */
export function createInstalledAppsCache(deps: InstalledAppsCacheDeps) {
  const {
    os,
    roots: defaultRoots = () => installedAppRoots(os),
    scan = (roots) => installedApps(roots, { os }),
    watchFolder = watchOnDisk,
    now = Date.now,
  } = deps
  const entries = new Map<string, Entry>()

  function drop(key: string, entry: Entry): void {
    if (entries.get(key) === entry) entries.delete(key)
    for (const watcher of entry.watchers.splice(0)) watcher.close()
  }

  function start(key: string, roots: readonly string[]): Entry {
    const entry: Entry = { at: now(), names: Promise.resolve([]), watchers: [] }
    entries.set(key, entry)
    for (const root of roots) {
      try {
        entry.watchers.push(watchFolder(root, () => drop(key, entry)))
      } catch {
        // Not every Mac has every folder.
      }
    }
    entry.names = scan(roots).catch(() => {
      drop(key, entry)
      return []
    })
    return entry
  }

  return {
    async names(roots = defaultRoots()): Promise<string[]> {
      const key = roots.join('\n')
      let entry = entries.get(key)
      if (entry && now() - entry.at > INSTALLED_APPS_TTL_MS) {
        drop(key, entry)
        entry = undefined
      }
      entry ??= start(key, roots)
      return [...(await entry.names)]
    },

    clear(): void {
      for (const [key, entry] of entries) drop(key, entry)
    },
  }
}
