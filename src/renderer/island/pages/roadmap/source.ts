import type { RoadmapFolder } from '../../../../shared/ipc/roadmap.ts'
import type { RoadmapResult, RoadmapStore, StackPlan } from '../../../../shared/roadmap/roadmap.ts'
import { buildProjectStatus } from '../../../shared/projects/roadmap/project-status.ts'
import { projectCardFrom, projectViewFromRoadmap } from './model/project-view.ts'
import type { NextAction, ProjectCard, ProjectView } from './model/records.ts'

const STORE_TTL_MS = 30_000

export interface RoadmapOverview {
  /** "failed" when nothing could be read and nothing was read before. */
  state: 'loading' | 'signed_out' | 'failed' | 'empty' | 'ready'
  /** The projects are those of an earlier read. */
  isOutdated: boolean
  /** Those with something to fix first, then the most recently assessed. */
  projects: ProjectCard[]
  /** The project that the user works on now. */
  activeKey: string | null
  /** The first project with something to do. */
  upNext: { key: string; name: string; action: NextAction } | null
  /** Folders that have no roadmap yet. */
  unmapped: RoadmapFolder[]
}

const NOTHING = { isOutdated: false, projects: [], activeKey: null, upNext: null, unmapped: [] }

type Bridge = Pick<
  Window['jarn'],
  | 'PHASE_GRAPH'
  | 'roadmapGet'
  | 'roadmapLocalFolders'
  | 'roadmapSetActive'
  | 'roadmapSaveStackPlan'
  | 'roadmapRemoveProject'
  | 'getGitSince'
  | 'onAuthChanged'
>

const projectsOf = (store: RoadmapStore | null | undefined) =>
  Object.values(store?.projects ?? {}).filter(({ repo }) => repo?.full_name)

export type RoadmapSource = ReturnType<typeof createRoadmapSource>

/**
 * Reads the account's roadmaps and keeps them for a short time. An answer is dropped when a later action or a change
 * of the account has overtaken it. With a sample, only that is shown.
 */
export function createRoadmapSource(jarn: Bridge, given?: RoadmapResult) {
  let sample = given
  /** The last answer that was no failure. */
  let kept: { result: RoadmapResult; at: number } | null = null
  // Each object stands for a period; a new one ends it.
  let account = {}
  let latestRead = {}
  let latestChange = {}

  function keep(result: RoadmapResult): void {
    latestRead = {}
    kept = { result: { ...result }, at: Date.now() }
  }

  /** The next read asks again; if that fails, the last answer is still shown. */
  function expire(): void {
    latestRead = {}
    if (kept) kept = { ...kept, at: 0 }
  }

  /** Returns null when there is nothing to show, and `isOutdated` when the read failed. */
  async function read(force: boolean): Promise<{ result: RoadmapResult; isOutdated: boolean } | null> {
    if (!force && kept && Date.now() - kept.at < STORE_TTL_MS)
      return { result: kept.result, isOutdated: false }
    const [ownAccount, own] = [account, {}]
    latestRead = own
    const result = await jarn.roadmapGet().catch(() => ({ ok: false }) as RoadmapResult)
    if (ownAccount !== account) return null
    if (own !== latestRead) return kept && { result: kept.result, isOutdated: false }
    if (!result.ok && !result.signedOut) return { result: kept?.result ?? result, isOutdated: true }
    keep(result)
    return { result, isOutdated: false }
  }

  const serve = async (force: boolean) => (sample ? { result: sample, isOutdated: false } : read(force))

  const viewOf = (
    roadmap: ReturnType<typeof projectsOf>[number],
    git?: Awaited<ReturnType<Bridge['getGitSince']>>,
  ) => projectViewFromRoadmap(roadmap, buildProjectStatus(roadmap, git), jarn.PHASE_GRAPH)

  function overviewOf({ store }: RoadmapResult, folders: RoadmapFolder[]): RoadmapOverview {
    const keys = Object.keys(store?.projects ?? {})
    const unmapped = folders.filter(({ name }) => !keys.includes(`local:${name}`))
    if (keys.length === 0) return { ...NOTHING, unmapped, state: 'empty' }
    const views = projectsOf(store)
      .map((roadmap) => viewOf(roadmap))
      .sort(
        (a, b) => b.attention.length - a.attention.length || b.freshness.assessedAt - a.freshness.assessedAt,
      )
    const active = views.find(({ key }) => key === store!.active_repo) ?? views[0]
    const next = [active, ...views].find((view) => view && view.next.kind !== 'done')
    return {
      state: 'ready',
      isOutdated: false,
      projects: views.map(projectCardFrom),
      activeKey: active?.key ?? null,
      upNext: next ? { key: next.key, name: next.name, action: next.next } : null,
      unmapped,
    }
  }

  return {
    async overview(force = false): Promise<RoadmapOverview> {
      const own = account
      const served = await serve(force)
      const folders = await jarn.roadmapLocalFolders().catch(() => [])
      if (!served || own !== account) return { ...NOTHING, state: 'loading' }
      const { result, isOutdated } = served
      if (result.signedOut) return { ...NOTHING, state: 'signed_out' }
      if (!result.ok) return { ...NOTHING, state: 'failed' }
      return { ...overviewOf(result, folders), isOutdated }
    },

    /** Compares the project with the code in its folder. Null when there is no such project. */
    async project(key: string): Promise<ProjectView | null> {
      const own = account
      const served = await serve(false)
      const roadmap = served?.result.store?.projects[key]
      if (!roadmap?.repo?.full_name) return null
      const { project_path: folder, commit_sha: commit } = roadmap.repo
      const git = folder ? await jarn.getGitSince(folder, commit || null).catch(() => undefined) : undefined
      return own === account ? viewOf(roadmap, git) : null
    },

    /** Resolves to whether the choice was saved; a later choice makes that false. */
    async setActive(key: string): Promise<boolean> {
      if (sample) return true
      const own = {}
      latestChange = own
      latestRead = {}
      const result = await jarn.roadmapSetActive(key).catch(() => null)
      if (own !== latestChange || !result?.ok || result.saved === false) return false
      if (result.store) keep(result)
      return true
    },

    /** Resolves to whether the plan was saved. */
    async saveStackPlan(key: string, plan: StackPlan): Promise<boolean> {
      if (sample) return false
      const [ownAccount, own] = [account, {}]
      latestChange = own
      expire()
      const result = await jarn.roadmapSaveStackPlan(key, plan).catch(() => null)
      if (ownAccount !== account || !result?.ok || result.saved === false) return false
      if (result.store && own === latestChange) keep(result)
      return true
    },

    async remove(key: string, folder: string | null): Promise<boolean> {
      if (sample?.store) {
        const { [key]: _, ...projects } = sample.store.projects
        const active_repo = Object.keys(projects)[0] ?? null
        sample = { ...sample, store: { ...sample.store, projects, active_repo } }
        return true
      }
      const [ownAccount, own] = [account, {}]
      latestChange = own
      expire()
      const result = await jarn.roadmapRemoveProject(key, folder).catch(() => null)
      if (ownAccount !== account || !result?.ok) return false
      if (result.store && own === latestChange) keep(result)
      return true
    },

    /** The callback runs after a change of the account. Returns an unsubscribe function. */
    subscribe: (onChange: () => void): (() => void) =>
      jarn.onAuthChanged(() => {
        account = {}
        latestChange = {}
        latestRead = {}
        kept = null
        onChange()
      }),
  }
}
