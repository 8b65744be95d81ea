/*
 * Assembles the workspace operations from their parts and gives them one shared store and one test
 * for applications to ignore. Callers pass in a plain key-value store, which is wrapped here so
 * that capturing, editing, recapturing and deleting all work on the same rows. The only state held
 * here is which workspace was laid out last and when. It lives in memory and is gone after a
 * restart.
 */
import { stat } from 'node:fs/promises'
import type { RecaptureResult, WorkspaceGeometryReport } from '../../../shared/workspaces/workspaces.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import { type ApplyLayoutDeps, applyWorkspaceGeometryTo } from './apply-layout.ts'
import { type CaptureDeps, createCapture } from './capture.ts'
import { type RecaptureDeps, recaptureWorkspaceLayout } from './recapture.ts'
import { createJunkTest } from './select-apps.ts'
import { updateWorkspace } from './update-workspace.ts'
import { createWorkspaceStore } from './workspace-store.ts'

/**
 * `store` and `isJunkApp` are left out because they are built here, from the key-value store and
 * `isJarnApp`.
 */
interface WorkspacesDeps extends Omit<CaptureDeps & RecaptureDeps & ApplyLayoutDeps, 'store' | 'isJunkApp'> {
  store: Pick<KeyValueStore, 'get' | 'set'>
  isJarnApp(name: string, bundle: string): boolean
  folderExists?(path: string): Promise<boolean>
}

export interface RestoredWorkspace {
  id: string
  /** When, in milliseconds since 1970. */
  at: number
}

export type Workspaces = ReturnType<typeof createWorkspaces>

/**
 * A path that can't be examined, for whatever reason, counts as no folder.
 */
const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  )

/** Saves what is open under a name, and puts its windows back later. */
export function createWorkspaces(given: WorkspacesDeps) {
  const { folderExists = isFolder, isJarnApp } = given
  const store = createWorkspaceStore(given.store)
  // `store` must come after the spread, since it replaces the key-value store of the same name.
  const deps = { ...given, store, isJunkApp: createJunkTest(isJarnApp) }
  let restored: RestoredWorkspace | undefined

  // Undefined also when the saved workspaces can't be read, because `readAll` then gives an empty
  // list.
  const find = (id: string) => store.readAll().find((workspace) => workspace.id === id)

  return {
    ...createCapture(deps),
    listWorkspaces: store.readAll,
    deleteWorkspace: store.deleteRow,
    updateWorkspace: (id: string, patch: unknown) => updateWorkspace(store, id, patch),
    recaptureWorkspaceLayout: (id: string): Promise<RecaptureResult> => recaptureWorkspaceLayout(deps, id),

    async applyWorkspaceGeometry(id: string): Promise<WorkspaceGeometryReport> {
      const workspace = find(id)
      if (!workspace) throw new Error('The workspace to lay out is gone')
      // Noted before the windows are moved, so a layout that fails halfway still counts as the
      // last restored.
      restored = { id, at: Date.now() }
      return applyWorkspaceGeometryTo(workspace, deps)
    },
    /** The workspace whose windows were put back last. */
    lastRestoredWorkspace: () => restored,

    /** The folders of its terminals that are still there. */
    async workspaceFolders(id: string): Promise<string[]> {
      // Two terminals in the same folder cause one lookup. An unknown id gives an empty set and so
      // an empty list.
      const folders = [...new Set(find(id)?.terminals.map(({ cwd }) => cwd))]
      // The lookups run side by side, but `found` keeps the order of `folders`, so the filter can
      // go by index.
      const found = await Promise.all(folders.map(folderExists))
      return folders.filter((_folder, at) => found[at])
    },
  }
}
