import { z } from 'zod'
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { BlockedFolders } from '../safety/blocked-folders/blocked-folders.ts'
import { claudeProjectFolders } from '../world/readers/projects/claude-folders.ts'
import type { Projects } from './install.ts'
import { registerContributions } from './records/contributions.ts'
import { createRecordStore } from './records/record-store.ts'
import { claimOfLinks, claimOfSignals } from './signals/claims.ts'
import { codingProjects } from './signals/coding-projects.ts'
import { collectProjectLinks } from './signals/links/project-links.ts'
import { canonicalClaim } from './signals/main-checkout.ts'
import { isNoProject, projectRootOf } from './signals/project-folder.ts'
import { readRepositorySignals } from './signals/repository-signals.ts'

const RECORDS_FILE = 'projects.json'
const PATH = z.string().min(1).max(4096)

interface KnowledgeDeps {
  platform: Pick<Platform, 'os' | 'application' | 'messages'>
  lifecycle: Pick<Lifecycle, 'onStart'>
  projects: Pick<Projects, 'guarded' | 'registered'>
  blockedFolders: Pick<BlockedFolders, 'isBlockedPath'>
}

export type ProjectKnowledge = ReturnType<typeof installProjectKnowledge>

/** What is known of the user's projects: their records, links and stacks. */
export function installProjectKnowledge(deps: KnowledgeDeps) {
  const { platform, lifecycle, projects, blockedFolders } = deps
  const { os, application, messages } = platform
  const { guarded } = projects
  const { isBlockedPath } = blockedFolders
  const records = createRecordStore({
    file: os.path.join(application.paths.userData, RECORDS_FILE),
    baseName: os.path.basename,
    isNoProject: (folder) => isNoProject(os, folder),
    canonical: (claim) => canonicalClaim(os, claim),
  })

  /** Whether a page may have the folder read. */
  async function isReadable(folder: string): Promise<boolean> {
    if (!os.path.isAbsolute(folder) || isNoProject(os, folder) || isBlockedPath(folder)) return false
    const guard = guarded.folderOf(folder)
    return !guard || guarded.isGranted(guard)
  }

  /** A monorepo's package belongs to its project, so its stack makes no record of its own. */
  const isPackage = (folder: string) => {
    const project = projectRootOf(os, os.path.dirname(folder))
    return project !== '' && !records.list().some((record) => record.folder === folder)
  }

  lifecycle.onStart('project records', () => {
    records.load()
    registerContributions({ messages, ingest: records.ingest })
    const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.background)
    handle('jarn:projects:coding', { callers: TASK_PAGES }, () =>
      codingProjects({
        os,
        guarded,
        isBlockedPath,
        async folders() {
          const used = (await claudeProjectFolders(os.homeFolder)).map(({ path }) => path)
          return [...used, ...projects.registered().map(({ projectPath }) => projectPath)]
        },
      }),
    )
    handle('jarn:projects:links', { callers: TASK_PAGES, args: [PATH] }, async (_event, folder) => {
      if (!(await isReadable(folder))) return []
      const links = await collectProjectLinks(os, folder)
      const claim = claimOfLinks(os, folder, links)
      if (claim) records.ingest(claim)
      return links.map(({ service, url }) => ({ service, url }))
    })
    handle('jarn:projects:signals', { callers: TASK_PAGES, args: [PATH] }, async (_event, folder) => {
      const signals = (await isReadable(folder)) ? await readRepositorySignals(os, folder) : null
      if (signals && !isPackage(folder)) records.ingest(claimOfSignals(os, folder, signals))
      return signals
    })
  })

  return {
    records,
    /** The project that a file or folder belongs to; empty when it belongs to none. */
    projectRootOf: (path: string) => projectRootOf(os, path),
  }
}
