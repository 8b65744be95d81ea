/*
 * Gathers what can be learned about the user's projects and answers questions about them. Reading
 * a folder's links or repository signals can add a claim to the record store, which is kept per
 * account, and later lookups of a project's site, host or icon draw on those records. Requests for
 * links and signals pass isReadable before the disk is touched. The channels for the pages are
 * registered when the lifecycle starts, while the returned object offers many of the same readers
 * to other code in the main process.
 */
import { z } from 'zod'
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { IconRequest, SourceRequest } from '../../shared/ipc/project-knowledge.ts'
import { presentFields } from '../../shared/util/present.ts'
import { claudeProjectFolders } from '../desktop/terminals/agent-files/claude/project-folders.ts'
import { createRunGit } from '../desktop/toolchain/git/run-git.ts'
import { createRunGh } from '../desktop/toolchain/github/run-gh.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { NO_PAGE, TASK_PAGES } from '../ipc/own-pages.ts'
import { perAccount } from '../lifecycle/kept.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { guardedFetch } from '../network/guarded-fetch.ts'
import type { BlockedFolders } from '../safety/blocked-folders/blocked-folders.ts'
import { createDebugging } from './debugging/debugging.ts'
import type { DebugSubject } from './debugging/evidence/evidence.ts'
import { isSafePrNumber, isSafeRepo } from './github/gh-commands.ts'
import { createPullRequestAnswers } from './github/pull-request-answer.ts'
import { createPullRequestReads } from './github/pull-request-reads.ts'
import { createReadGitHub } from './github/read-github.ts'
import { createMemoryEvidence, type HistoryDeps } from './history/history-answer.ts'
import { createIdentifyProject } from './history/identify-project.ts'
import { createFetchResource } from './icons/fetch-resource.ts'
import { createProjectIconResolver } from './icons/icon-resolver.ts'
import type { Projects } from './install.ts'
import { domainMatchesInAsk } from './records/asks/domains-in-ask.ts'
import { registerContributions } from './records/contributions.ts'
import type { ProjectRecord } from './records/project-record.ts'
import { createRecordStore, type RecordStore } from './records/record-store.ts'
import { contributionFromLinks, contributionFromSignals } from './signals/claims.ts'
import { codingProjects } from './signals/coding-projects.ts'
import { collectProjectLinks } from './signals/links/project-links.ts'
import { canonicalContribution } from './signals/main-checkout.ts'
import { isNonProjectFolder, projectRootOf } from './signals/project-folder.ts'
import { readLocalRepoSignals } from './signals/repository-signals.ts'
import { readExcerpts } from './sources/excerpts.ts'
import { createReadSources } from './sources/read-sources.ts'

const PATH = z.string().min(1).max(4096)
/**
 * The repository and the number go through the same checks as the gh commands use, since both come
 * from a page. Both are optional, because an ask may give only a project's name.
 */
const PULL_REQUEST_ASK = z.object({
  kind: z.enum(['pr-list', 'pr-status']),
  repo: z.string().refine(isSafeRepo).optional(),
  project: z.string().max(60),
  number: z.number().refine(isSafePrNumber).optional(),
  ready: z.boolean(),
  author: z.literal('@me').optional(),
  state: z.enum(['open', 'closed', 'all']).optional(),
})

interface KnowledgeDeps {
  platform: Pick<Platform, 'os' | 'application' | 'messages' | 'network'>
  lifecycle: Pick<Lifecycle, 'keep' | 'keepApart' | 'onStart'>
  toolchain: Toolchain
  projects: Projects
  blockedFolders: Pick<BlockedFolders, 'isBlockedPath'>
  /** The background tasks, the newest first. */
  tasks: HistoryDeps['tasks']
  /** The folders of the user's terminals and coding agents, the most recent first. */
  workFolders(): Promise<readonly string[]>
}

export type ProjectKnowledge = ReturnType<typeof installProjectKnowledge>

/** What is known of the user's projects: their records, links, stacks and icons, and why one is broken. */
export function installProjectKnowledge(deps: KnowledgeDeps) {
  const { platform, lifecycle, toolchain, projects, blockedFolders, tasks, workFolders } = deps
  const { os, messages, network } = platform
  const { guarded, opened } = projects
  const { isBlockedPath } = blockedFolders
  // The erase callback refers to records before it is assigned. That works because it runs only
  // when the memory is erased, after this statement has finished.
  const records: RecordStore = perAccount(
    lifecycle.keepApart('projects', { memory: () => records.erase() }),
    (file) => {
      const store = createRecordStore({
        file,
        baseName: os.path.basename,
        // The store knows nothing of the operating system, so it gets the path rules as functions.
        isNonProjectFolder: (folder) => isNonProjectFolder(os, folder),
        canonical: (claim) => canonicalContribution(os, claim),
      })
      store.load()
      return store
    },
  )

  /** Whether a page may have the folder read. */
  async function isReadable(folder: string, { isGranted }: typeof opened = guarded): Promise<boolean> {
    // The cheap refusals come first: a relative path, a folder that is no project and a blocked
    // folder are turned down before any permission is looked up.
    if (!os.path.isAbsolute(folder) || isNonProjectFolder(os, folder) || isBlockedPath(folder)) return false
    const guard = guarded.folderOf(folder)
    // An empty guard means that the folder needs no permission. Otherwise the answer comes from
    // the given reader, which is guarded unless the caller passes opened.
    return !guard || isGranted(guard)
  }

  /** A monorepo's package belongs to its project, so its stack makes no record of its own. */
  const isPackage = (folder: string) => {
    // Starts at the parent, because the folder itself may count as a project root. For
    // /p/shop/packages/ui, a root found at /p/shop makes it a package.
    const project = projectRootOf(os, os.path.dirname(folder))
    // A folder that already has a record of its own is not treated as a package, so that record
    // keeps being updated.
    return project !== '' && !records.list().some((record) => record.folder === folder)
  }

  async function learnLinks(folder: string) {
    const links = await collectProjectLinks(os, folder)
    const claim = contributionFromLinks(os, folder, links)
    // Not every folder yields a claim. The links are returned either way, so a caller sees them
    // even when nothing was recorded.
    if (claim) records.ingest(claim)
    return links
  }

  // Gives null when the folder has no signals. For a package the signals are still returned, only
  // not recorded.
  async function learnSignals(folder: string) {
    const signals = await readLocalRepoSignals(os, folder)
    if (signals && !isPackage(folder)) records.ingest(contributionFromSignals(os, folder, signals))
    return signals
  }

  async function readLinks(folder: string) {
    // A folder that may not be read looks like one without links; the page gets no error.
    const links = (await isReadable(folder)) ? await learnLinks(folder) : []
    // Passes on the service and the address alone, so that other fields of a link stay in this
    // process.
    return links.map(({ service, url }) => ({ service, url }))
  }
  const readSignals = async (folder: string) => ((await isReadable(folder)) ? learnSignals(folder) : null)

  /** Where a project is deployed and hosted. */
  function placesOf(record?: ProjectRecord | null): DebugSubject {
    const { domains = [], host, repo } = record ?? {}
    // The dashboard's address ends with the team and the project's name there.
    const name = URL.parse(host?.liveUrl ?? '')?.pathname.split('/')[2]
    return presentFields({
      host: host?.provider,
      liveUrl: domains[0] && `https://${domains[0]}`,
      repoUrl: repo?.url,
      name,
    })
  }

  /** What is known of the project in a folder, read now when nobody has asked for it yet. */
  async function subjectOf(folder: string): Promise<DebugSubject> {
    // A function and not a value, because the two reads below can add the record that the second
    // call then finds.
    const known = () => records.list().find((record) => record.folder === folder)
    // A project with a record is answered from it without reading the folder again.
    if (!known()) {
      await learnLinks(folder)
      await learnSignals(folder)
    }
    return { folder, ...placesOf(known()) }
  }

  /** A project that has no folder on this computer, by its name or by the address of its site. */
  function hostedSubject(asked: string): DebugSubject | null {
    const record = records.inAsk(asked)
    // The address of a site counts only when no record matches the question. Of several addresses
    // the first is taken.
    const [site] = record ? [] : domainMatchesInAsk(asked)
    const subject = site ? { liveUrl: `https://${site.domain}` } : placesOf(record)
    // With neither a record nor an address there are no fields, and the answer is null rather than
    // an empty subject.
    return Object.keys(subject).length > 0 ? subject : null
  }

  const runGit = createRunGit({ os, toolchain })
  const runGh = createReadGitHub(createRunGh({ os, toolchain, env: process.env }))
  const pullRequests = createPullRequestReads({
    runGh,
    async remoteSettings(root) {
      // A folder that is no repository, or has no remotes, makes git fail; that counts as having
      // no settings.
      const settings = await runGit(root, ['config', '-z', '--get-regexp', '^remote[.]']).catch(() => '')
      // With -z git ends each setting with a NUL and puts a line break between key and value, so
      // "remote.origin.url", a line break and the address become one entry. The closing NUL leaves
      // an entry with an empty key, and of a repeated key the last value stays.
      return new Map(settings.split('\0').map((row) => row.split('\n', 2) as [string, string]))
    },
  })
  const answerPullRequests = createPullRequestAnswers({
    reads: pullRequests,
    findRoot: projects.findRoot,
    openFolders: workFolders,
  })
  const queryMemoryEvidence = createMemoryEvidence({
    runGit,
    runGh,
    tasks,
    // The wrapper passes the folder alone, so a second argument from the caller cannot replace the
    // default reader.
    isReadable: (folder) => isReadable(folder),
    // Terminals and agents come first, then the registered projects. A folder can appear in both.
    openFolders: async () => [
      ...(await workFolders()),
      ...projects.registered().map(({ projectPath }) => projectPath),
    ],
    identify: createIdentifyProject({
      recordInAsk: records.inAsk,
      findFolder: projects.findFolder,
      projectRootOf: (path) => projectRootOf(os, path),
      openFolders: workFolders,
      baseName: os.path.basename,
      githubRepo: projects.git.githubRepo,
      isReadable: (folder) => isReadable(folder),
    }),
  })
  const sources = createReadSources({ os, isBlockedPath, guarded })
  const resolveIcon = createProjectIconResolver({
    fetchResource: createFetchResource(guardedFetch(network, { allowHttp: true })),
    // Icons are checked against opened, unlike the other reads here, which use guarded.
    isReadable: (folder) => isReadable(folder, opened),
  })

  /** A page may know only the folder of a project. */
  function withSite(request: IconRequest): IconRequest {
    // The channel's schema accepts any value, so a missing request must not break the
    // destructuring.
    const { projectPath, liveUrl, toolName } = request ?? {}
    // Records of hosted projects may have no folder; the first test keeps them from matching a
    // request that has none either.
    const known = records.list().find(({ folder }) => folder && folder === projectPath)
    const [domain] = known?.domains ?? []
    // Fills in the first known domain only when the request names neither a site nor a tool, so
    // what the page asked for wins. Otherwise the request goes on unchanged.
    return domain && !liveUrl && !toolName ? { ...request, liveUrl: `https://${domain}` } : request
  }

  lifecycle.onStart('project records', () => {
    registerContributions({ messages, ingest: records.ingest })
    const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.background)
    handle(
      'jarn:projects:coding',
      { callers: TASK_PAGES, args: [z.boolean().optional()] },
      (_event, isAsked) =>
        codingProjects({
          os,
          guarded: isAsked ? guarded : opened,
          isBlockedPath,
          // Without an explicit request this lists the folders already known from Claude and the
          // registry. The search for repositories on the disk is added only when isAsked is true.
          async folders() {
            const used = (await claudeProjectFolders(os.homeFolder)).map(({ path }) => path)
            const known = [...used, ...projects.registered().map(({ projectPath }) => projectPath)]
            return isAsked ? [...known, ...(await projects.repositories())] : known
          },
        }),
    )
    handle('jarn:projects:links', { callers: TASK_PAGES, args: [PATH] }, (_event, folder) =>
      readLinks(folder),
    )
    handle('jarn:projects:signals', { callers: TASK_PAGES, args: [PATH] }, (_event, folder) =>
      readSignals(folder),
    )
    handle('jarn:projects:pullRequests', { callers: TASK_PAGES, args: [PULL_REQUEST_ASK] }, (_event, ask) =>
      answerPullRequests(ask),
    )
    // NO_PAGE stands where the other channels list the task pages. Code in this process uses the
    // reader from the returned object instead.
    handle('jarn:source:read', { callers: NO_PAGE, args: [z.custom<SourceRequest>()] }, (_event, request) =>
      sources.readLocalSources(request),
    )
    handle('jarn:source:exists', { callers: NO_PAGE, args: [z.custom<SourceRequest>()] }, (_event, request) =>
      sources.localSourcesExist(request),
    )
    handle(
      'jarn:projects:icon',
      { callers: TASK_PAGES, args: [z.custom<IconRequest>()] },
      (_event, request) => resolveIcon(withSite(request)),
    )
    // The length limit applies before the question reaches the search through records, git and
    // tasks.
    handle(
      'jarn:projects:history',
      { callers: TASK_PAGES, args: [z.object({ ask: z.string().max(8000) })] },
      (_event, { ask }) => queryMemoryEvidence(ask),
    )
  })

  return {
    records,
    readLocalSources: sources.readLocalSources,
    // Binds the operating system, so that a caller needs to give only the folder.
    readExcerpts: (folder: string) => readExcerpts(os, folder),
    hostedSubject,
    isReadable,
    readLinks,
    readSignals,
    pullRequests,
    debugging: createDebugging({
      platform,
      snapshots: lifecycle.keep('projectFixes'),
      toolchain,
      projects,
      subjectOf,
    }),
    /** The project that a file or folder belongs to; empty when it belongs to none. */
    projectRootOf: (path: string) => projectRootOf(os, path),
  }
}
