/*
 * Builds the block of text about recent work and serves it through a block cache. Folders come
 * from the sessions and the registry, are resolved to repositories one after another, and the
 * repositories are then read a few at a time. Every age is measured from the same start time, and
 * `isWanted` is asked between steps so that a build can stop early.
 */
import pMap from 'p-map'
import type { FolderReader } from '../../../desktop/folder-reader.ts'
import { createBlockCache } from '../block-cache.ts'
import { buildThreads } from './build.ts'
import { renderThreads } from './render.ts'
import { gitThrough, holdsRepos as holdsReposIn, type Repo, readRepo, repoOf } from './repos.ts'
import { readClaudeSessions } from './sessions.ts'

const THREADS_TTL_MS = 10 * 60_000
/**
 * Limits the repositories read, not the grouping: sessions in an eleventh repository still share
 * its root, but get no commits or plans from git.
 */
const MAX_REPOS = 10
const CONCURRENCY = 4

interface ThreadsDeps {
  on(): boolean
  home: string
  folders: FolderReader
  registryFolders(): Promise<string[]>
}

async function buildBlock(deps: ThreadsDeps, isWanted: () => boolean): Promise<string | null> {
  const git = gitThrough(deps.folders)
  const isBlockedPath = deps.folders.isBlocked
  const holdsRepos = (folder: string) => holdsReposIn(deps.folders, folder)
  const startedAt = Date.now()
  const sessions = await readClaudeSessions({ home: deps.home, isBlockedPath, holdsRepos }, startedAt)
  const folders = new Set([...sessions.map(({ folder }) => folder), ...(await deps.registryFolders())])

  const places = new Map<string, { root?: string; workspace?: boolean }>()
  // Keyed by root, so that several folders or worktrees of one repository lead to a single read.
  const repos = new Map<string, Repo>()
  for (const folder of [...folders].filter((each) => each && !isBlockedPath(each))) {
    if (!isWanted()) return null
    const repo = await repoOf(git, folder)
    // A repository whose top folder itself holds several repositories is no single piece of work,
    // so its folder is placed as if it had no repository.
    if (repo && !isBlockedPath(repo.root) && !(await holdsRepos(repo.root))) {
      places.set(folder, { root: repo.root })
      if (repos.size < MAX_REPOS) repos.set(repo.root, repo)
    } else places.set(folder, { workspace: await holdsRepos(folder) })
  }

  // An unwanted or empty reading becomes an empty array, which `flat()` removes.
  const read = async (repo: Repo) => (isWanted() && (await readRepo(git, repo, startedAt))) || []
  const readings = (await pMap(repos.values(), read, { concurrency: CONCURRENCY })).flat()
  // A session whose folder is blocked or empty has no place and keeps its own fields only.
  const placed = sessions.map((session) => ({ ...session, ...places.get(session.folder) }))
  const text = renderThreads(buildThreads(placed, readings, startedAt), startedAt)
  const sizes = `${sessions.length} sessions, ${readings.length} repos, ${Buffer.byteLength(text)} bytes`
  console.log(`[jarn-threads] ${sizes} in ${Date.now() - startedAt} ms`)
  return text
}

export const createThreadsCache = (deps: ThreadsDeps) =>
  createBlockCache({ ttlMs: THREADS_TTL_MS, on: deps.on, build: (isWanted) => buildBlock(deps, isWanted) })
