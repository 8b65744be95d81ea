import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { blockedFolderInText, blockedFolderOf, blockedFoldersWithin } from './matching.ts'
import { normalizeBlockedFolders } from './normalize.ts'
import type { Environment } from './windows-paths.ts'

export const BLOCKED_FOLDERS_KEY = 'privacy.blockedFolders'

interface BlockedFoldersDeps {
  store: Pick<KeyValueStore, 'get' | 'set'>
  os: Pick<OperatingSystem, 'name' | 'homeFolder'>
  env: Environment
}

export type BlockedFolders = ReturnType<typeof createBlockedFolders>

/** The folders that the user has told Jarn never to touch. */
export function createBlockedFolders({ store, os, env }: BlockedFoldersDeps) {
  const normalized = (values: unknown) => normalizeBlockedFolders(values, os.homeFolder, os.name, env)
  let inForce: readonly string[] | undefined

  /** Throws while the store can't be read, so that an unread list never counts as an empty one. */
  function list(): readonly string[] {
    inForce ??= normalized(store.get(BLOCKED_FOLDERS_KEY))
    return inForce
  }

  const isBlockedPath = (path: string) => blockedFolderOf(path, list(), os.name) !== ''

  return {
    list,
    isBlockedPath,
    within: (root: string) => blockedFoldersWithin(root, list(), os.name),
    inText: (text: string) => blockedFolderInText(text, list(), env, os.homeFolder),
    assertNotBlocked(path: string): void {
      if (isBlockedPath(path)) throw new Error('That folder is blocked for Jarn.')
    },
    /** Replaces the list, and returns it as it is stored. */
    save(folders: readonly unknown[]): readonly string[] {
      inForce = normalized(folders)
      store.set(BLOCKED_FOLDERS_KEY, inForce)
      return inForce
    },
  }
}
