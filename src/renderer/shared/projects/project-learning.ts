/*
 * Turns readings of local repositories, dashboards, folders and tools into memory facts keyed by
 * project, and resolves a page or title to a project. The facts go through learn, which builds the
 * claim key, while visited pages go to the bridge as contributions instead. A refresh walks the
 * bridge's projects one after another, filing their links and then their stack. The closure shares
 * the current project, the time of the last stack check per project and the refresh under way.
 * Work that waits on the bridge takes an ownership check before the wait and tests it before
 * filing, so a result that arrives too late is dropped.
 */
import { isCurrent, type MemoryDraft } from '../../../shared/memory/item.ts'
import { linkClaims } from '../../../shared/projects/link-claims.ts'
import { isWithin } from '../../../shared/util/is-within.ts'
import { withoutWaiting } from '../bridge/without-waiting.ts'
import type { PageMemory } from '../memory/page-memory.ts'
import type { ProjectBridge } from './bridge.ts'
import { canonicalProjectName, type DashboardLink, dashboardOf } from './dashboards.ts'
import { isProjectName, okName, type ProjectRef, projectFromTitle, slug } from './names.ts'
import { analyticsFromSignals, stackFromSignals } from './stack.ts'

export const PROJECT_CLAIM_PREFIX = 'project:'
const STACK_RECHECK_MS = 5 * 3_600_000
const REFRESH_EVERY_MS = 3_600_000
const PROJECTS_MAX = 30
const PACKAGES_MAX = 8
const TOOL_NAME_MAX = 40

/**
 * Each part is slugged on its own before joining, so the folder fact of a project has the key
 * "project:", its slug, then ":folder". Spellings with the same slug share one claim.
 */
const claim = (project: string, ...facet: string[]) =>
  PROJECT_CLAIM_PREFIX + [project, ...facet].map(slug).join(':')

export type ProjectLearning = ReturnType<typeof createProjectLearning>

/** Files what can be read about the user's coding projects as memory facts. Every failure is silent. */
export function createProjectLearning(memory: PageMemory, bridge: ProjectBridge) {
  const stackCheckedAt = new Map<string, number>()
  let currentProject: ProjectRef | null = null
  // Makes the first refresh due without a force.
  let refreshedAt = Number.NEGATIVE_INFINITY
  let refreshing: Promise<number> | undefined

  const canonical = (name: string) => canonicalProjectName(name, memory.readMemory())

  function learn(
    project: string,
    facet: string[],
    text: string,
    salience: number,
    more: Partial<MemoryDraft> = {},
  ): void {
    // Callers such as learnDashboard rely on this check and may pass a name that is not usable;
    // nothing is filed then.
    if (!okName(project)) return
    // The extra fields are spread after the defaults, so they can replace them. The entities are
    // merged after that spread, because otherwise the caller's entities would replace the whole
    // object and drop the project.
    memory.remember({
      kind: 'fact',
      text: `${project} ${text}`,
      source: 'observation',
      staleAt: null,
      claimKey: claim(project, ...facet),
      salience,
      ...more,
      entities: { project, ...more.entities },
    })
  }

  const learnDashboard = (project: string, { service, url }: DashboardLink) =>
    learn(project, ['dashboard', service], `${service}: ${url}`, 0.75, { entities: { url, tool: service } })

  function learnFolder(name: string, path: string, deviceId: string | undefined, homeDir = ''): void {
    // A fact from before folders named their device would otherwise stay beside the new one.
    const old = memory
      .readMemory()
      .filter(
        (item) => deviceId && !item.deviceId && item.claimKey === claim(name, 'folder') && isCurrent(item),
      )
      .find(({ entities: { file = '' } }) => file !== path && isWithin(file, homeDir))
    // The superseded fact is a current one with the same claim, no device, another path and a
    // place inside the home folder. Without a device id none is looked for.
    learn(name, ['folder'], `folder: ${path}`, 0.6, {
      entities: { file: path },
      deviceId,
      supersedesId: old?.id,
    })
  }

  /** Resolves to the stack's names, or to null when nothing was learned. */
  async function learnStack(
    { name, path }: ProjectRef,
    packages: readonly string[] = [],
  ): Promise<string[] | null> {
    const checkedAt = stackCheckedAt.get(slug(name)) ?? Number.NEGATIVE_INFINITY
    // Without a path there is nothing to read. A project checked less than five hours ago is
    // skipped too, so null does not mean that it has no stack.
    if (!path || !okName(name) || Date.now() - checkedAt < STACK_RECHECK_MS) return null
    // Noted before the first wait, so that a second call for the same project returns null while
    // this one is still reading.
    stackCheckedAt.set(slug(name), Date.now())
    const isOwned = memory.memoryMutationOwnership()
    const folders = [path, ...packages.slice(0, PACKAGES_MAX)]
    // Reads at most nine folders, the project's own and eight packages. A folder that fails counts
    // as empty, so it does not cost the others their signals.
    const signals = await Promise.all(
      folders.map((folder) => bridge.getLocalRepoSignals?.(folder).catch(() => [])),
    )
    const identity = await memory.loadInstallIdentity()
    const [stack, analytics] = [stackFromSignals(signals), analyticsFromSignals(signals)]
    // Tested after the last wait, so ownership cannot change between here and the facts below.
    // Without a stack, the analytics and the folder are not filed either.
    if (stack.length === 0 || !isOwned()) return null
    learn(name, ['stack'], `stack: ${stack.join(', ')}`, 0.7)
    if (analytics.length > 0) learn(name, ['analytics'], `analytics: ${analytics.join(', ')}`, 0.7)
    learnFolder(name, path, identity?.deviceId, identity?.homeDir)
    return stack
  }

  async function refresh(): Promise<number> {
    const isOwned = memory.memoryMutationOwnership()
    const projects = await bridge.getCodingProjects?.().catch(() => undefined)
    if (!projects) return 0
    let filed = 0
    for (const { name: found, path, packages } of projects.slice(0, PROJECTS_MAX)) {
      // A worktree's folder name can differ from its project: with a known dashboard of
      // "web-admin", the folder "web-admin-worktree" is filed as "web-admin".
      const name = canonical(found)
      if (!okName(name)) continue
      const links = (await bridge.getProjectLinks?.(path).catch(() => [])) ?? []
      // Asked again for each project, because each one waits on the bridge. The links filed so far
      // still count.
      if (!isOwned()) return filed
      const usable = links.filter(({ service, url }) => service && url.startsWith('https://'))
      for (const link of usable) learnDashboard(name, link)
      filed += usable.length
      await learnStack({ name, path }, packages)
    }
    console.log(
      `[jarn-project] coding projects refreshed: ${projects.length} project(s), ${filed} link(s) filed`,
    )
    return filed
  }

  return {
    learnDashboard,
    learnStack,

    /** A page that only members of the project can open tells where the project is hosted. */
    noteVisited(address: string, project: string): void {
      const link = dashboardOf(address)
      // Anybody can look at a repository.
      if (!link || /^Git/.test(link.service) || !okName(project)) return
      // A link that yields no claims would contribute nothing but a name.
      const claims = linkClaims([link])
      if (Object.keys(claims).length === 0) return
      const provenance = { source: 'observation', at: Date.now(), feeder: 'visited-page' } as const
      withoutWaiting(() => bridge.contributeProject?.({ names: [project], ...claims, provenance }))
    },

    learnTool(project: string, name: string): void {
      const tool = name.trim()
      if (tool && tool.length <= TOOL_NAME_MAX)
        learn(project, ['tool', tool], `uses ${tool}`, 0.55, { entities: { tool } })
    },

    knownProjects(): string[] {
      const names = memory
        .readMemory()
        .map(({ entities }) => entities.project)
        .filter(isProjectName)
      // Names with the same slug count as one project, shown in the spelling that memory lists
      // first. A group has at least one member, so its first exists.
      return [...Map.groupBy(names, slug).values()].map(([first]) => first!)
    },

    setCurrentProject(project: ProjectRef): void {
      currentProject = project
    },

    resolveProject({
      url,
      title = '',
      session,
    }: {
      url?: string
      title?: string
      session?: ProjectRef | null
    }): ProjectRef | null {
      // The address wins over the title, and the title over the session. A dashboard without a
      // project name, such as a numbered PostHog one, falls through to the title.
      const name = dashboardOf(url)?.project
      const found = name ? { name } : (projectFromTitle(title) ?? (okName(session?.name) ? session : null))
      // The spread keeps a known path while the name changes. The current project is returned as
      // it was set.
      return found ? { ...found, name: canonical(found.name) } : currentProject
    },

    /** Resolves to the number of dashboard links that were filed. */
    refreshCodingProjects(force = false): Promise<number> {
      // Callers during a refresh share its promise, even with force, so two calls at once read the
      // bridge once. When nothing runs and nothing is due, the answer is 0.
      if (!refreshing && (force || Date.now() - refreshedAt >= REFRESH_EVERY_MS)) {
        refreshedAt = Date.now()
        refreshing = refresh().finally(() => {
          refreshing = undefined
        })
      }
      return refreshing ?? Promise.resolve(0)
    },

    resetForAccount(): void {
      currentProject = null
      stackCheckedAt.clear()
    },
  }
}
