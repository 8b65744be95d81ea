import { z } from 'zod'
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { IconRequest } from '../../shared/ipc/project-knowledge.ts'
import { presentFields } from '../../shared/util/present.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { guardedFetch } from '../network/guarded-fetch.ts'
import type { BlockedFolders } from '../safety/blocked-folders/blocked-folders.ts'
import { claudeProjectFolders } from '../world/readers/projects/claude-folders.ts'
import { createDebugging } from './debugging/debugging.ts'
import type { DebugSubject } from './debugging/evidence/evidence.ts'
import { createFetchResource } from './icons/fetch-resource.ts'
import { createIconResolver } from './icons/icon-resolver.ts'
import type { Projects } from './install.ts'
import { registerContributions } from './records/contributions.ts'
import { createRecordStore } from './records/record-store.ts'
import { claimOfLinks, claimOfSignals } from './signals/claims.ts'
import { codingProjects } from './signals/coding-projects.ts'
import { collectProjectLinks } from './signals/links/project-links.ts'
import { canonicalClaim } from './signals/main-checkout.ts'
import { isNoProject, projectRootOf } from './signals/project-folder.ts'
import { readRepositorySignals } from './signals/repository-signals.ts'
import { createReadSources } from './sources/read-sources.ts'

const RECORDS_FILE = 'projects.json'
const PATH = z.string().min(1).max(4096)

interface KnowledgeDeps {
  platform: Pick<Platform, 'os' | 'application' | 'messages' | 'network'>
  lifecycle: Pick<Lifecycle, 'onStart'>
  toolchain: Toolchain
  projects: Pick<Projects, 'guarded' | 'registered' | 'git' | 'doctor'>
  blockedFolders: Pick<BlockedFolders, 'isBlockedPath'>
}

export type ProjectKnowledge = ReturnType<typeof installProjectKnowledge>

/** What is known of the user's projects: their records, links, stacks and icons, and why one is broken. */
export function installProjectKnowledge(deps: KnowledgeDeps) {
  const { platform, lifecycle, toolchain, projects, blockedFolders } = deps
  const { os, application, messages, network } = platform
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

  async function learnLinks(folder: string) {
    const links = await collectProjectLinks(os, folder)
    const claim = claimOfLinks(os, folder, links)
    if (claim) records.ingest(claim)
    return links
  }

  async function learnSignals(folder: string) {
    const signals = await readRepositorySignals(os, folder)
    if (signals && !isPackage(folder)) records.ingest(claimOfSignals(os, folder, signals))
    return signals
  }

  /** What is known of the project in a folder, read now when nobody has asked for it yet. */
  async function subjectOf(folder: string): Promise<DebugSubject> {
    const known = () => records.list().find((record) => record.folder === folder)
    if (!known()) {
      await learnLinks(folder)
      await learnSignals(folder)
    }
    const { domains = [], host, repo, brand } = known() ?? {}
    return {
      folder,
      ...presentFields({
        host: host?.provider,
        liveUrl: domains[0] && `https://${domains[0]}`,
        repoUrl: repo?.url,
        name: brand,
      }),
    }
  }

  const readSources = createReadSources({ os, isBlockedPath })
  const resolveIcon = createIconResolver({
    fetchResource: createFetchResource(guardedFetch(network, { allowHttp: true })),
    isReadable,
  })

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
      const links = (await isReadable(folder)) ? await learnLinks(folder) : []
      return links.map(({ service, url }) => ({ service, url }))
    })
    handle('jarn:projects:signals', { callers: TASK_PAGES, args: [PATH] }, async (_event, folder) =>
      (await isReadable(folder)) ? learnSignals(folder) : null,
    )
    handle(
      'jarn:projects:icon',
      { callers: TASK_PAGES, args: [z.custom<IconRequest>()] },
      (_event, request) => resolveIcon(request),
    )
  })

  return {
    records,
    readSources,
    debugging: createDebugging({ platform, toolchain, projects, subjectOf }),
    /** The project that a file or folder belongs to; empty when it belongs to none. */
    projectRootOf: (path: string) => projectRootOf(os, path),
  }
}
