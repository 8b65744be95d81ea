import { isPlainObject, type JsonObject } from '../../../shared/util/json.ts'
import type { SavedWorkspace } from '../../../shared/workspaces/workspaces.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { toWorkspace } from './workspace-records.ts'

const KEY = 'workspaces'

/** A workspace as it is stored, with the fields that this version doesn't know. */
type WorkspaceRow = JsonObject & { id: string }

export type WorkspaceStore = ReturnType<typeof createWorkspaceStore>

/**
 * The saved workspaces. Every operation is synchronous, so a read followed by a write can't overwrite another
 * change. Unreadable data makes everything but `readAll` throw, and is never overwritten.
 */
export function createWorkspaceStore(store: Pick<KeyValueStore, 'get' | 'set'>) {
  function readRaw(): JsonObject[] {
    const rows = store.get(KEY) ?? []
    if (!Array.isArray(rows)) throw new Error('The saved workspaces are no list')
    return rows.filter(isPlainObject)
  }

  /** False when nothing was written; the store is then as it was. */
  function writeRaw(rows: readonly JsonObject[]): boolean {
    const before = store.get(KEY)
    if (store.set(KEY, rows).ok) return true
    // Rolled back, because a write that is retried later would appear after the failure was reported.
    store.set(KEY, before)
    return false
  }

  return {
    /** Empty also when nothing can be read. */
    readAll(): SavedWorkspace[] {
      const workspaces = new Map<string, SavedWorkspace>()
      try {
        for (const workspace of readRaw().map(toWorkspace))
          if (workspace && !workspaces.has(workspace.id)) workspaces.set(workspace.id, workspace)
      } catch (error) {
        console.warn('[jarn-workspaces] the saved workspaces can’t be read —', error)
      }
      return [...workspaces.values()]
    },

    findRawRow: (id: string): WorkspaceRow | undefined =>
      readRaw().find((row): row is WorkspaceRow => row.id === id),

    /** Replaces the row with the same id, or appends it. */
    writeRow(row: WorkspaceRow): boolean {
      const rows = readRaw()
      const at = rows.findIndex(({ id }) => id === row.id)
      return writeRaw(at < 0 ? [...rows, row] : rows.with(at, row))
    },

    /** Also false when there is no row with that id. */
    deleteRow(id: string): boolean {
      const rows = readRaw()
      const others = rows.filter((row) => row.id !== id)
      return others.length < rows.length && writeRaw(others)
    },
  }
}
