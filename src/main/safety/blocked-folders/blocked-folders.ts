import { existsSync, realpathSync } from 'node:fs'
import { basename, dirname, isAbsolute, join } from 'node:path'
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { listOf } from '../../../shared/util/present.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { blockedFolderInText, blockedFolderOf, blockedFoldersWithin } from './matching.ts'
import { normalizeBlockedFolder, normalizeBlockedFolders } from './normalize.ts'
import type { Environment } from './windows-paths.ts'

export const BLOCKED_FOLDERS_KEY = 'privacy.blockedFolders'
/** Once OneDrive backs Documents up, that is a link. A search asks too often to look each time. */
const REAL_PATHS_MS = 2000

interface BlockedFoldersDeps {
  store: Pick<KeyValueStore, 'get' | 'set' | 'mayHaveLost'>
  os: Pick<OperatingSystem, 'name' | 'homeFolder'>
  env: Environment
  /** Called when the list was lost, and the user's whole disk is blocked in its place. */
  onLost?(): void
  /** Called when a change of the list is not on the disk yet. It is in force, and tried again. */
  onUnsaved?(): void
}

/** Blocked in place of a lost list: the home folder, and other disks. */
function wholeDisk({ name, homeFolder }: BlockedFoldersDeps['os']): string[] {
  if (name !== 'win32') return [homeFolder, '/Volumes']
  return [homeFolder, ...[...'DEFGHIJKLMNOPQRSTUVWXYZ'].map((drive) => `${drive}:\\`).filter(existsSync)]
}

/** The real path, also of a folder that is not there yet. */
function realPathOf(folder: string): string {
  const real = attempt(() => realpathSync(folder))
  const parent = dirname(folder)
  if (real || !isAbsolute(folder) || parent === folder) return real ?? folder
  return join(realPathOf(parent), basename(folder))
}

/**
 * A folder may be listed by a path that leads through a link, and must be blocked under its real path too. With `known`,
 * only those in the home folder are looked up again: a network disk that is out of reach blocks this thread for long.
 */
function withRealPaths(
  listed: readonly string[],
  { name, homeFolder }: BlockedFoldersDeps['os'],
  known: ReadonlyMap<string, string> = new Map(),
) {
  const isInHome = (folder: string) => blockedFolderOf(folder, [homeFolder], name) !== ''
  const realPaths = new Map(
    listed.map((folder) => [folder, (!isInHome(folder) && known.get(folder)) || realPathOf(folder)]),
  )
  const roots = [...new Set([...listed, ...realPaths.values()])]
  return { listed, realPaths, roots, readAt: performance.now() }
}

export type BlockedFolders = ReturnType<typeof createBlockedFolders>

/** The folders that the user has told Jarn never to touch. */
export function createBlockedFolders({ store, os, env, onLost, onUnsaved }: BlockedFoldersDeps) {
  /** The user can't block the home folder or a disk, but removes them one by one after the list was lost. */
  function normalized(values: unknown): string[] {
    const closed = listOf(values).filter(
      (folder) => folder === os.homeFolder || /^[D-Z]:\\$/.test(`${folder}`),
    )
    return [...(closed as string[]), ...normalizeBlockedFolders(values, os.homeFolder, os.name, env)]
  }
  let inForce: ReturnType<typeof withRealPaths> | undefined

  /** Throws while the store can't be read, so that an unread list never counts as an empty one. */
  function load() {
    if (inForce) {
      if (performance.now() - inForce.readAt > REAL_PATHS_MS)
        inForce = withRealPaths(inForce.listed, os, inForce.realPaths)
      return inForce
    }
    const isLost = store.mayHaveLost(BLOCKED_FOLDERS_KEY)
    inForce = withRealPaths(isLost ? wholeDisk(os) : normalized(store.get(BLOCKED_FOLDERS_KEY)), os)
    if (isLost) onLost?.()
    return inForce
  }

  const isBlockedPath = (path: string) => blockedFolderOf(path, load().roots, os.name) !== ''

  return {
    /** The form in which a folder is listed; null for one that can't be blocked. */
    normalize: (folder: unknown) => normalizeBlockedFolder(folder, os.homeFolder, os.name, env),
    list: () => load().listed,
    isBlockedPath,
    within: (root: string) => blockedFoldersWithin(root, load().roots, os.name),
    /** Also finds the colon form of a path that AppleScript uses ("Macintosh HD:Users:ada"). */
    inText: (text: string) =>
      blockedFolderInText(`${text}\n${text.replaceAll(':', '/')}`, load().roots, env, os.homeFolder),
    /** Also follows links. */
    assertNotBlocked(path: string): void {
      // A search calls this for each file, and following links takes long.
      if (load().roots.length === 0) return
      if (isBlockedPath(path) || isBlockedPath(attempt(() => realpathSync(path)) ?? path))
        throw new Error('That folder is blocked for Jarn.')
    },
    /** Replaces the list, and returns it as it is stored. */
    save(folders: readonly unknown[]): readonly string[] {
      inForce = withRealPaths(normalized(folders), os)
      if (!store.set(BLOCKED_FOLDERS_KEY, inForce.listed).ok) onUnsaved?.()
      return inForce.listed
    },
  }
}
