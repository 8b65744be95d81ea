/*
 * Decides which repository a question is about, and answers with its top folder or with a reason
 * and a sentence for the user. A given name is looked up among the known projects; without one,
 * the open folders are tried in order. Both ways put each folder they try through the same checks
 * before git looks at it. Guarded folders without a grant are collected during the call, so that a
 * failure can ask for access instead of saying that nothing exists.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { listWords } from '../../../shared/util/words.ts'
import type { GuardedFolders } from '../../safety/blocked-folders/guarded-folders.ts'
import type { NamedProjects } from '../registry/named-projects.ts'
import type { GitReads } from './git-reads.ts'

const NAMED_MAX = 5
const OPEN_MAX = 8
const FOUND_MAX = 4

export interface RepositoryRootDeps {
  os: Pick<OperatingSystem, 'name' | 'homeFolder' | 'path'>
  reads: Pick<GitReads, 'topFolder' | 'whyUnreadable'>
  guarded: GuardedFolders
  isBlockedPath(path: string): boolean
  namedProjects: NamedProjects
  /** The repositories on this computer, for an ask that names none. */
  repositories(): Promise<readonly string[]>
}

export interface RootFailure {
  ok: false
  reason: 'bad-request' | 'not-found' | 'not-repo' | 'folder-access' | 'no-project' | 'refused' | 'git-failed'
  /** A whole sentence for the user. */
  line: string
  /** The asked name. */
  query?: string
}

export type GitRootResult =
  { ok: true; root: string; via: 'named' | 'work-context'; asked: string } | RootFailure

/**
 * Anything but a string counts as no name. Quotes around the name are dropped, so "shop" in quotes
 * asks for shop.
 */
export const askedName = (project: unknown): string =>
  typeof project === 'string' ? oneLine(project).replace(/^["'“‘`]+|["'”’`]+$/g, '') : ''

/** Finds the repository that a project's name means, or the one that the user is working in. */
export function createRepositoryRoot(deps: RepositoryRootDeps) {
  const { os, reads, guarded, isBlockedPath, namedProjects } = deps
  const { path } = os

  /** Whether a repository is the home folder or more, so that reading it would read everything. */
  function isTooBroad(root: string): boolean {
    // Makes two spellings of a folder comparable: no separator at the end, and no difference of
    // case on Windows.
    const fold = (folder: string) => {
      const plain = path.normalize(folder).replace(/[\\/]+$/, '')
      return os.name === 'win32' ? plain.toLowerCase() : plain
    }
    // On Linux "/home" has one segment and is too broad. On Windows the drive counts as a segment,
    // so "C:\Users" has two and is too broad as well.
    const segments = fold(root).split(path.sep).filter(Boolean)
    return fold(root) === fold(os.homeFolder) || segments.length < (os.name === 'win32' ? 3 : 2)
  }

  return async (project: unknown, openFolders: readonly string[]): Promise<GitRootResult> => {
    const asked = askedName(project)
    // Lives for one call and is filled by `rootOf`. As a set, it names a guarded folder once even
    // if several projects lie in it.
    const closed = new Set<string>()
    const fail = (reason: RootFailure['reason'], line: string): RootFailure => ({
      ok: false,
      reason,
      line,
      ...(asked && { query: asked }),
    })

    async function rootOf(folder: string): Promise<string | null> {
      // The blocked and guarded checks come before `topFolder`, so that git is not started in a
      // folder that may not be read.
      if (!path.isAbsolute(folder) || isBlockedPath(folder)) return null
      const guard = guarded.folderOf(folder)
      if (guard && !(await guarded.isGranted(guard))) {
        closed.add(guard)
        return null
      }
      const root = await reads.topFolder(folder)
      // The top folder can lie above the folder that was checked, so it needs a check of its own.
      return root && !isBlockedPath(root) ? root : null
    }

    // One after another, not in parallel: the order is the preference, and folders after the first
    // hit stay untouched.
    async function firstRoot(folders: readonly string[]): Promise<string | null> {
      for (const folder of folders) {
        const root = await rootOf(folder)
        if (root) return root
      }
      return null
    }

    const answer = (root: string, via: 'named' | 'work-context'): GitRootResult =>
      isTooBroad(root)
        ? fail('refused', "That repo is your whole home folder, so I won't read it automatically.")
        : { ok: true, root, via, asked }

    if (!asked) {
      const root = await firstRoot(openFolders.slice(0, OPEN_MAX))
      if (root) return answer(root, 'work-context')
      // A closed folder may hold the repository, so asking for access goes before asking which
      // project is meant.
      if (closed.size > 0) return fail('folder-access', guarded.requestLine([...closed]))
      const found = (await deps.repositories()).slice(0, FOUND_MAX).map((folder) => path.basename(folder))
      const which =
        found.length > 0 ? `I found ${listWords(found)}.` : "Tell me its folder name and I'll check."
      return fail('no-project', `I'm not sure which project you mean. ${which}`)
    }

    const notFound = fail('not-found', `I couldn't find a project called ${asked}.`)
    const named = await namedProjects(asked, openFolders)
    const root = await firstRoot(named.slice(0, NAMED_MAX).map(({ projectPath }) => projectPath))
    if (root) return answer(root, 'named')
    // Only when no guard stood in the way is it known that the matches were really looked at. The
    // best match then tells whether git failed or the folder is no repository.
    if (named[0] && closed.size === 0) {
      const { projectPath, projectName } = named[0]
      const why = isBlockedPath(projectPath) ? '' : await reads.whyUnreadable(projectPath)
      return why
        ? fail('git-failed', why)
        : fail('not-repo', `I found ${projectName}, but it isn't a git repository, so it has no branches.`)
    }
    // The project may lie in a folder that could not be searched.
    if (!named[0])
      for (const folder of guarded.list()) if (!(await guarded.isGranted(folder))) closed.add(folder)
    // With matches, `closed` holds just the guards that were met while trying them; without any,
    // it holds every guarded folder not yet granted.
    return closed.size > 0 ? fail('folder-access', guarded.requestLine([...closed])) : notFound
  }
}
