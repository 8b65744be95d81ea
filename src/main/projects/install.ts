import { z } from 'zod'
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { announceIfPromptVisible } from '../permissions/consent-notice.ts'
import type { GuardedFolders } from './git/repository-root.ts'
import { commonProjectRoots } from './registry/common-roots.ts'
import { createFolderAccessCache, type FolderAccess, probeTwice } from './registry/folder-access.ts'
import { folderAccessLine, PROTECTED_CHILDREN, protectedFolderOf } from './registry/guarded-folders.ts'
import { BackgroundProjectRegistry } from './registry/project-registry.ts'

interface ProjectsDeps {
  platform: Pick<Platform, 'os' | 'messages' | 'application'>
  lifecycle: Pick<Lifecycle, 'onStart'>
}

/** The user's projects, and the rule for the folders that macOS guards. */
export function installProjects({ platform: { os, messages, application }, lifecycle }: ProjectsDeps) {
  const probe: FolderAccess =
    os.name === 'darwin'
      ? (folder) => probeTwice({ os, announceIfPromptVisible }, folder)
      : async () => 'granted'
  const folderAccess = createFolderAccessCache(probe)
  const registry = new BackgroundProjectRegistry({
    os,
    storagePath: os.path.join(application.paths.userData, 'background-projects.json'),
    folderAccess,
  })
  const guarded: GuardedFolders = {
    folderOf: (path) => protectedFolderOf(os, path),
    isGranted: async (folder) => (await folderAccess(folder)) === 'granted',
    list: () => PROTECTED_CHILDREN.map((name) => os.path.join(os.homeFolder, name)),
    requestLine: (folders) => folderAccessLine(os, folders),
  }

  lifecycle.onStart('projects', () => {
    registry.load()
    const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.background)
    handle('jarn:backgroundProjects:list', { callers: TASK_PAGES }, () => registry.list())
    handle('jarn:backgroundProjects:add', { callers: TASK_PAGES, args: [z.string()] }, (_event, path) =>
      registry.add(path),
    )
    handle('jarn:backgroundProjects:find', { callers: TASK_PAGES, args: [z.string()] }, (_event, query) =>
      registry.find(query),
    )
  })

  return {
    registry,
    guarded,
    /** Also searches the folders in which developers usually keep their projects. */
    findProjects: (name: string) => registry.find(name, { extraRoots: commonProjectRoots(os) }),
  }
}
