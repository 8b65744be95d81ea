import { asObject } from '../../../shared/util/json.ts'
import type { StoredList } from '../../storage/stored-list.ts'
import type { FolderAccess } from './folder-access.ts'

/**
 * Remembers over restarts which guarded folders the user has let Jarn read. Work that the user has not asked for may
 * read only these, because the first read of any other raises the system's prompt.
 */
export function createOpenedFolders(stored: Pick<StoredList, 'read' | 'write'>, probe: FolderAccess) {
  let opened: Set<unknown> | undefined
  const read = () => (opened ??= new Set(stored.read().map((row) => asObject(row)?.folder)))

  return {
    isOpened: (folder: string): boolean => read().has(folder),

    /** Probes the folder, and remembers a change of the answer. */
    async probe(folder: string): ReturnType<FolderAccess> {
      const state = await probe(folder)
      const folders = read()
      if (folders.has(folder) !== (state === 'granted')) {
        if (state === 'granted') folders.add(folder)
        else folders.delete(folder)
        stored.write([...folders].map((each) => ({ folder: each })))
      }
      return state
    },
  }
}
