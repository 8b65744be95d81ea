/*
 * Keeps two bounded lists in the settings: keys of removed projects and paths of mapped folders.
 * Nothing is cached, so each change reads the list, alters it and writes it back whole. Entries
 * are validated on every read, which means that damaged or outdated ones drop out without a
 * separate repair.
 */
import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { RoadmapStore } from '../../shared/roadmap/roadmap.ts'
import { attempt } from '../../shared/util/attempt.ts'
import { trimmedText } from '../../shared/util/cut-text.ts'
import { listOf } from '../../shared/util/present.ts'
import { validateProjectPath } from '../projects/doctor/project-path.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'

const REMOVED_KEY = 'roadmapRemovedProjects'
const REMOVED_MAX = 200
const FOLDERS_KEY = 'roadmapFolders'
const FOLDERS_MAX = 50
const KEY_CHARS = 200

export const projectKey = (value: unknown): string => trimmedText(value, KEY_CHARS)

type KeptListsDeps = {
  settings: Pick<KeyValueStore, 'get' | 'set'>
  os: Pick<OperatingSystem, 'name' | 'path'>
}

export type KeptLists = ReturnType<typeof createKeptLists>

/** The projects that the user has removed, and the folders that they have mapped. Both belong to this computer. */
export function createKeptLists({ settings, os }: KeptListsDeps) {
  // Entries that `valid` turns into null or an empty string vanish in `flatMap`, and of duplicates
  // the first stays.
  function read(key: string, valid: (entry: unknown) => string | null, most: number): string[] {
    const entries = listOf(attempt(() => settings.get(key))).flatMap((entry) => valid(entry) || [])
    return [...new Set(entries)].slice(0, most)
  }
  const write = (key: string, entries: string[]): void => void attempt(() => settings.set(key, entries))
  const removed = () => read(REMOVED_KEY, projectKey, REMOVED_MAX)
  const folderOf = (path: unknown) => validateProjectPath(os, path)
  const folders = () => read(FOLDERS_KEY, folderOf, FOLDERS_MAX)

  return {
    /** The service may still list a removed project, because it could not be reached at the time. */
    markRoadmapDeleted(key: string): void {
      const others = removed().filter((each) => each !== key)
      // Newest first, so the cut at the end drops the oldest: a 201st key pushes out the one
      // marked longest ago. Marking a key again moves it to the front.
      write(REMOVED_KEY, [key, ...others].slice(0, REMOVED_MAX))
    },

    unmarkRoadmapDeleted(key: string): void {
      const keys = removed()
      if (keys.includes(key))
        write(
          REMOVED_KEY,
          keys.filter((each) => each !== key),
        )
    },

    /** Returns the store without the removed projects. */
    visible(store: RoadmapStore): RoadmapStore {
      const hidden = removed()
      if (hidden.length === 0) return store
      const projects = Object.fromEntries(
        Object.entries(store.projects).filter(([key]) => !hidden.includes(key)),
      )
      const { active_repo: active } = store
      // When the active project is hidden, the first remaining one takes its place, or null if
      // none is left. With `a` active and removed from `a` and `b`, `b` becomes active.
      const isActiveLeft = active !== null && active in projects
      return {
        ...store,
        projects,
        active_repo: isActiveLeft ? active : (Object.keys(projects)[0] ?? null),
      }
    },

    folderOf,
    folders,
    addFolder(folder: string): void {
      const others = folders().filter((each) => each !== folder)
      // Newest last here, so the cut is at the front: a 51st folder drops the first.
      write(FOLDERS_KEY, [...others, folder].slice(-FOLDERS_MAX))
    },
    forgetFolder(folder: string): void {
      write(
        FOLDERS_KEY,
        folders().filter((each) => each !== folder),
      )
    },
  }
}
