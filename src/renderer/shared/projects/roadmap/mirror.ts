/*
 * Keeps a list of the newest roadmaps, joined with git readings of their local folders. Reading
 * the list returns what is there at once and starts a background refresh if one is due, so new
 * results appear on a later read. The roadmaps and the git readings have separate minimum gaps,
 * ten and two minutes, so the list can be rebuilt from kept roadmaps. One state object carries all
 * of this and lets one refresh run at a time.
 */
import type { WorkMirror } from '../../work-sessions/work-mirror.ts'
import type { ProjectBridge } from '../bridge.ts'
import { lastPart, slug } from '../names.ts'
import { buildProjectStatus, type ProjectRoadmap, type ProjectStatus } from './project-status.ts'

const STORE_MIN_GAP_MS = 10 * 60_000
const GIT_MIN_GAP_MS = 2 * 60_000
const MAX_PROJECTS = 12
const MAX_GIT_PROBES = 4

const byRoadmapRecency = (a: ProjectStatus, b: ProjectStatus) =>
  b.generatedAt - a.generatedAt || a.key.localeCompare(b.key)

const emptyState = () => ({
  roadmaps: [] as ProjectRoadmap[],
  projects: [] as ProjectStatus[],
  readAt: Number.NEGATIVE_INFINITY,
  builtAt: Number.NEGATIVE_INFINITY,
  isRefreshing: false,
})

/** The page's copy of the account's roadmaps, each judged against the code on this machine. */
export function createRoadmapMirror(bridge: ProjectBridge, workMirror: WorkMirror['workMirror']) {
  /** Replaced at an account change, so that a refresh under way fills a copy that nobody reads. */
  let state = emptyState()

  // The roadmap's own path comes first, then that of a session whose project name or last folder
  // matches an alias. An empty string means that no folder is known.
  const pathFor = ({ projectPath, aliases }: ProjectStatus): string =>
    projectPath ||
    (workMirror()?.sessions.find((session) =>
      [session.projectName, lastPart(session.projectPath)].some((name) => aliases.includes(slug(name))),
    )?.projectPath ??
      '')

  async function readRoadmaps(): Promise<ProjectRoadmap[] | undefined> {
    const reply = await bridge.roadmapGet?.().catch(() => undefined)
    // An empty list clears the copy, while undefined makes the refresh keep the roadmaps it has.
    if (reply?.signedOut) return []
    if (!reply?.ok || !reply.store?.projects) return undefined
    return Object.values(reply.store.projects)
      .filter(({ repo }) => repo?.full_name)
      .sort((a, b) => byRoadmapRecency(buildProjectStatus(a), buildProjectStatus(b)))
      .slice(0, MAX_PROJECTS)
  }

  async function refresh(own: typeof state, isStoreDue: boolean): Promise<void> {
    if (isStoreDue) {
      own.roadmaps = (await readRoadmaps()) ?? own.roadmaps
      own.readAt = Date.now()
    }
    let probes = 0
    own.projects = await Promise.all(
      own.roadmaps.map(async (roadmap) => {
        // Each callback runs up to its first wait before the next starts, so the probes are handed
        // out in list order, newest first. A roadmap without a path uses none up.
        const path = pathFor(buildProjectStatus(roadmap))
        const git =
          path && probes++ < MAX_GIT_PROBES ? bridge.getGitSince?.(path, roadmap.repo?.commit_sha) : undefined
        return buildProjectStatus(roadmap, await git?.catch(() => undefined))
      }),
    )
    own.builtAt = Date.now()
  }

  function refreshRoadmapMirror(force = false): void {
    // The refresh writes to the state it started with, even if an account change replaces it
    // meanwhile.
    const own = state
    const isStoreDue = force || Date.now() - own.readAt >= STORE_MIN_GAP_MS
    if (own.isRefreshing || (!isStoreDue && Date.now() - own.builtAt < GIT_MIN_GAP_MS)) return
    own.isRefreshing = true
    refresh(own, isStoreDue)
      .catch(() => {})
      .finally(() => {
        own.isRefreshing = false
      })
  }

  return {
    pathFor,
    refreshRoadmapMirror,
    /** The most recently assessed first. Starts a refresh when one is due. */
    roadmapProjects(): readonly ProjectStatus[] {
      refreshRoadmapMirror()
      return state.projects
    },
    resetForAccount(): void {
      state = emptyState()
    },
  }
}
