/*
 * Builds the parts that find, import, repair and question the user's projects, and connects them.
 * The registry holds the folders known as projects, the named-project lookup turns a name into
 * folders, and the git answers, the scans and findFolder build on these two or on a search of the
 * usual project folders. The importer and the conflict scan both rely on the doctor. Page channels
 * are registered at start, and on clean-up the doctor gets to finish its work.
 */
import { z } from 'zod'
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import type { ProjectContribution } from '../../shared/ipc/registry.ts'
import { createRunGit } from '../desktop/toolchain/git/run-git.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { BlockedFolders } from '../safety/blocked-folders/blocked-folders.ts'
import type { FolderReaders } from '../safety/blocked-folders/install-readers.ts'
import type { Storage } from '../storage/install.ts'
import { modifiedAt, readText } from '../storage/read-files.ts'
import { createDoctor } from './doctor/doctor.ts'
import { createConflictScan } from './doctor/stuck-repositories.ts'
import { createProjectGit } from './git/project-git.ts'
import { createUncommittedScan } from './git/uncommitted-work.ts'
import {
  createImporter,
  type ProjectImportRequest,
  type ProjectImportResult,
} from './import/import-project.ts'
import { commonProjectRoots } from './registry/common-roots.ts'
import { createNamedProjects } from './registry/named-projects.ts'
import { BackgroundProjectRegistry } from './registry/project-registry.ts'
import { recordedProjects } from './registry/recorded-projects.ts'
import { createRepositorySearch } from './registry/repository-search.ts'

/**
 * Limits how much of the records file is read for a name lookup.
 */
const RECORDS_MAX_BYTES = 2_000_000

/**
 * Project records are built on top of this module, so it reaches them through the recordProject
 * callback instead of importing their store.
 */
interface ProjectsDeps {
  platform: Pick<Platform, 'os' | 'messages' | 'application'>
  lifecycle: Pick<Lifecycle, 'dataFolder' | 'keep' | 'onStart' | 'onCleanUp' | 'placeOf'>
  storage: Pick<Storage, 'userFiles'>
  toolchain: Toolchain
  blockedFolders: Pick<BlockedFolders, 'isBlockedPath'>
  folders: FolderReaders
  /** The folders that the user works in. */
  openFolders(): Promise<readonly string[]>
  /** Merges what an import tells about a project into the project records. */
  recordProject(contribution: ProjectContribution): void
}

/**
 * The kinds are a closed list and the texts are limited in length, because the question comes from
 * a page.
 */
const QUESTION = z.object({
  kind: z.enum(['latest', 'commits', 'branches', 'status', 'sync', 'worktrees']),
  project: z.string().max(60),
  ref: z.string().max(200).optional(),
})

export type Projects = ReturnType<typeof installProjects>

/** The user's projects. */
export function installProjects({
  platform,
  lifecycle,
  storage,
  toolchain,
  blockedFolders,
  folders,
  openFolders,
  recordProject,
}: ProjectsDeps) {
  const { os, messages } = platform
  const { isBlockedPath } = blockedFolders
  const { folderAccess, guarded, opened } = folders
  const registry = new BackgroundProjectRegistry({
    os,
    storagePath: lifecycle.keep('projectFolders'),
    folderAccess,
    isBlockedPath,
  })
  // The handlers use git and namedProjects, which are assigned further down. They read them only
  // when a page calls, so this function has to run to its end before the first call arrives.
  lifecycle.onStart('projects', () => {
    registry.load()
    const { handle } = createDomainIpcShim(messages, IPC_DOMAIN.background)
    handle('jarn:backgroundProjects:list', { callers: TASK_PAGES }, () => registry.list())
    handle('jarn:backgroundProjects:add', { callers: TASK_PAGES, args: [z.string()] }, (_event, path) =>
      registry.add(path),
    )
    handle('jarn:projects:gitAnswer', { callers: TASK_PAGES, args: [QUESTION] }, async (_event, question) =>
      git.answer(question, await openFolders()),
    )
    // The commit may be missing or null, and git.getGitSince has to deal with both.
    handle(
      'jarn:projects:gitSince',
      { callers: TASK_PAGES, args: [z.string(), z.string().nullish()] },
      (_event, folder, commit) => git.getGitSince(folder, commit),
    )
    handle(
      'jarn:backgroundProjects:find',
      { callers: TASK_PAGES, args: [z.string()] },
      async (_event, query) => namedProjects(query, await openFolders()),
    )
  })

  const namedProjects = createNamedProjects({
    os,
    isBlockedPath,
    // Reads the records file afresh for each lookup, since the store that writes it is created
    // elsewhere. A project recorded a moment ago is found once the file has been written.
    recorded: async () =>
      recordedProjects(await readText(lifecycle.placeOf('projects'), RECORDS_MAX_BYTES), os),
    search: (name) => registry.find(name, { extraRoots: commonProjectRoots(os) }),
    async lastActivity(folder) {
      const guard = guarded.folderOf(folder)
      // A guarded folder without permission counts as 0, the oldest possible time, and its files
      // are not touched.
      if (guard && !(await guarded.isGranted(guard))) return 0
      // Git appends to this log when HEAD moves, by a commit or a checkout for example, so its
      // time of change tells when the project was last worked on.
      return modifiedAt(os.path.join(folder, '.git', 'logs', 'HEAD'))
    },
  })
  const runGit = createRunGit({ os, toolchain })

  // The home folder itself holds far too much else.
  const projectRoots = () =>
    [os.path.join(os.homeFolder, 'Documents'), ...commonProjectRoots(os)].filter(
      (folder) => folder !== os.homeFolder,
    )
  // Takes the roots as a function, so they can be worked out when a search needs them.
  const searchIn = (roots: () => readonly string[]) =>
    createRepositorySearch({ os, guarded, isBlockedPath, roots })
  // Builds and begins a new search on each call, so a repository cloned in the meantime can be
  // found. Only the folders are passed on.
  const repositories = async () => (await searchIn(projectRoots)().repositories()).map(({ folder }) => folder)
  const git = createProjectGit({
    os,
    runGit,
    env: process.env,
    userData: lifecycle.dataFolder,
    guarded,
    opened,
    isBlockedPath,
    namedProjects,
    repositories,
  })

  // Gets the search as a starter and not as a result, so the disk is searched only if the scan
  // begins it.
  const scanForUncommitted = createUncommittedScan(runGit, os.homeFolder, searchIn(projectRoots))

  const doctor = createDoctor({ os, runGit, env: process.env, writeFile: storage.userFiles.write })
  // Waits at clean-up until the doctor is idle, so that a repair under way is not cut off halfway.
  lifecycle.onCleanUp('finish', 'projects', doctor.untilIdle)
  const importProject = createImporter({ os, runGit, env: process.env, doctor, guarded, isBlockedPath })

  return {
    guarded,
    opened,
    git,
    doctor,
    /** Copies, unpacks or clones a project, and remembers it. */
    async importProject(request: ProjectImportRequest): Promise<ProjectImportResult> {
      // Calls the importer created above, not this method of the same name.
      const result = await importProject(request)
      // Depends on the contribution and not on success, so what was learned about the project is
      // recorded whenever the importer reports it.
      if (result.contribution) recordProject(result.contribution)
      try {
        // Registering may throw, for a folder that the registry does not accept for instance. The
        // import itself has succeeded by then, so the failure is only logged and the result stays
        // ok.
        if (result.ok) registry.add(result.path)
      } catch (error) {
        // The project is there all the same.
        console.warn('[jarn-projects] an imported project was not registered:', error)
      }
      return result
    },
    scanForConflicts: createConflictScan({
      os,
      git: doctor.git,
      // Coding agents clone into the temporary folders.
      beginSearch: searchIn(() => [...projectRoots(), ...os.temporaryRoots]),
    }),
    /** Which repositories have uncommitted work, of all that the user has. */
    async scanForUncommitted() {
      // The open folders go first and the registered ones after them; both are hints for the scan,
      // which also has its own search.
      const known = registry.list().map(({ projectPath }) => projectPath)
      return scanForUncommitted([...(await openFolders()), ...known])
    },
    findRoot: git.findRoot,
    /** The repositories in the folders where people keep their projects. */
    repositories,
    /** The folders that the user has named as projects. */
    registered: () => registry.list(),
    /** Returns the folder of the project that a name means, and null when there is none. */
    async findFolder(name: string): Promise<string | null> {
      // Takes the first match, so the order that namedProjects gives decides between projects of
      // the same name.
      const [first] = await namedProjects(name, await openFolders())
      return first?.projectPath ?? null
    },
  }
}
