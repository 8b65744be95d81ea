/*
 * Connects `createFolders` to the running system: programs start through `createExecOut`, with the
 * same `os` and `toolchain` that the folders use, and the project lookups are passed on unchanged.
 */
import type { Platform } from '../../../../platform/platform.ts'
import { openFoldersOf } from '../../../../shared/coding/open-folders.ts'
import type { Terminals } from '../../../desktop/terminals/install.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import { createExecOut } from './exec-out.ts'
import { createFolders, type FoldersDeps } from './folders.ts'

export interface LiveFoldersDeps {
  os: Platform['os']
  toolchain: Toolchain
  isBlockedPath(path: string): boolean
  getActiveWorkContext: Terminals['getActiveWorkContext']
  projects: Pick<FoldersDeps, 'guarded' | 'findRoot' | 'findFolder'>
}

/** The folders that asks name, with those that the user has open in terminals and coding agents. */
export function createLiveFolders({ getActiveWorkContext, projects, ...deps }: LiveFoldersDeps) {
  const { guarded, findRoot, findFolder } = projects
  return createFolders({
    ...deps,
    guarded,
    findRoot,
    findFolder,
    execOut: createExecOut(deps.os, deps.toolchain),
    // The work context is fetched anew on each call, so a terminal opened later counts without
    // building the folders again.
    openFolders: async () => openFoldersOf(await getActiveWorkContext()),
  })
}
