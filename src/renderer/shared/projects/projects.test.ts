/*
 * Tests how projects are recognised from addresses, titles and paths, how facts about them are
 * filed and migrated, and how roadmaps are judged and mirrored. The tables check single functions
 * by input and result. The learning tests run the real code on a test memory with a mocked bridge,
 * and compare the texts of the facts that are current. The roadmap tests mock only the bridge's
 * replies and wait for the background refresh to show in the list.
 */
import { describe, expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { ActiveWorkContext } from '../../../shared/coding/work-context.ts'
import type { ProjectContribution } from '../../../shared/ipc/registry.ts'
import { isCurrent } from '../../../shared/memory/item.ts'
import { testPageMemory, testStorage } from '../memory/page-memory.testing.ts'
import type { ProjectBridge } from './bridge.ts'
import { dashboardOf } from './dashboards.ts'
import { migrateProjectScopes } from './migration.ts'
import { projectFromTitle, resolveProjectName } from './names.ts'
import { createProjectLearning } from './project-learning.ts'
import { createRoadmapMirror } from './roadmap/mirror.ts'
import { buildProjectStatus } from './roadmap/project-status.ts'

// The null rows hold an owner without a repository, GitHub's own pages, a host that merely begins
// with "github.com", and a malformed Supabase project. Deeper pages are cut back to the dashboard
// itself.
it.each([
  [
    'http://github.com/acme/shop/pull/4?x=1',
    { service: 'GitHub', url: 'https://github.com/acme/shop', project: 'shop' },
  ],
  ['https://github.com/acme', null],
  ['https://github.com/settings/tokens', null],
  ['https://github.com/trending/javascript', null],
  ['https://github.com.example.org/acme/shop', null],
  [
    'https://gitlab.com/acme/team/shop/-/issues',
    { service: 'GitLab', url: 'https://gitlab.com/acme/team/shop', project: 'shop' },
  ],
  [
    'https://vercel.com/acme/shop/Analytics/x',
    { service: 'Vercel Analytics', url: 'https://vercel.com/acme/shop/analytics', project: 'shop' },
  ],
  ['https://supabase.com/dashboard/project/tooshort', null],
  [
    'https://us.posthog.com/project/12/insights',
    { service: 'PostHog', url: 'https://us.posthog.com/project/12' },
  ],
])('the dashboard of %s is %j', (url, link) => expect(dashboardOf(url)).toEqual(link))

// An app name or a terminal size after the dash is not a project.
it.each([
  ['notes.md — my-app', { name: 'my-app' }],
  ['notes.md — Visual Studio Code', null],
  ['zsh — 80x24', null],
  ['~/code/site (main)', { name: 'site' }],
  ['zsh /Users/me/code/site', { name: 'site', path: '/Users/me/code/site' }],
])('the project of the title "%s" is %j', (title, project) =>
  expect(projectFromTitle(title)).toEqual(project),
)

// Without a path the terminal's folder decides. "/code/website" begins with the same letters as
// "/code/web" but lies outside it, so it must give null.
it.each([
  [undefined, 'web-admin'],
  ['/code/web/src', 'web'],
  ['/code/website', null],
])('the project of the path %s is %s', (path, name) => {
  const sessions = ['web', 'web-admin'].map((projectName) => ({
    projectName,
    projectPath: `/code/${projectName}`,
  }))
  const work = { sessions, terminals: [{ cwd: '/code/web-admin/src' }] } as ActiveWorkContext
  expect(resolveProjectName(work, path)).toBe(name)
})

describe('project learning', () => {
  // Takes a memory so that a test can share one with other code, or replace its ownership check.
  function learning(memory = testPageMemory()) {
    const bridge = {
      getCodingProjects: vi.fn(async () => [
        { name: 'web-admin-worktree', path: '/code/wt', packages: ['/code/wt/api'] },
      ]),
      // Only the first link uses https, so a refresh of this project files one.
      getProjectLinks: async () => [
        { service: 'Vercel', url: 'https://vercel.com/acme/admin' },
        { service: 'Local', url: 'http://localhost' },
      ],
      getLocalRepoSignals: vi.fn(async (folder: string) =>
        folder.endsWith('api') ? ['go.mod'] : { found: ['dep:next', 'fn:initPosthog'] },
      ),
      contributeProject: vi.fn(async (_claim: ProjectContribution) => ({ ok: true })),
    }
    // Superseded facts are left out, so a replaced text does not show up in the expectations.
    const texts = () => memory.readMemory().flatMap((item) => (isCurrent(item) ? item.text : []))
    return { ...createProjectLearning(memory, bridge), bridge, texts }
  }

  it('files a folder’s facts under its repository, and reads it only once', async () => {
    const { learnDashboard, refreshCodingProjects, bridge, texts } = learning()
    // These two facts make both names known, so the worktree must be matched to "web-admin" and
    // not to the shorter "web".
    for (const name of ['web', 'web-admin'])
      learnDashboard(name, dashboardOf(`https://github.com/acme/${name}`)!)
    // The second call joins the first one's refresh, so both resolve to the same single link.
    expect(await Promise.all([refreshCodingProjects(), refreshCodingProjects()])).toEqual([1, 1])
    // Skips the two GitHub facts filed above.
    expect(texts().slice(2)).toEqual([
      'web-admin Vercel: https://vercel.com/acme/admin',
      'web-admin stack: Next.js, Go',
      'web-admin analytics: PostHog',
      'web-admin folder: /code/wt',
    ])
    // The force passes the hourly limit but not the five hours between stack checks. The signals
    // therefore stay at two reads, the folder and its package, and the facts at two plus four.
    await refreshCodingProjects(true)
    expect([bridge.getLocalRepoSignals.mock.calls.length, texts().length]).toEqual([2, 6])
  })

  it('adds a dashboard that was opened to the project records, but no repository', () => {
    const { noteVisited, bridge } = learning()
    noteVisited('https://github.com/acme/shop/pulls', 'shop')
    noteVisited('https://vercel.com/acme/shop/settings', 'shop')
    // The repository page returns early, which leaves the Vercel page as the one call. A partial
    // match is used because the provenance also carries the current time.
    expect(bridge.contributeProject.mock.calls).toMatchObject([
      [
        {
          names: ['shop'],
          host: { provider: 'vercel', team: 'acme' },
          provenance: { source: 'observation' },
        },
      ],
    ])
  })

  it('files nothing that was read for the previous account', async () => {
    const { refreshCodingProjects, learnStack, texts } = learning({
      ...testPageMemory(),
      // Answers as if the account had changed during each wait.
      memoryMutationOwnership: () => () => false,
    })
    // Covers both checks: the refresh stops after reading the links, and the direct call after
    // reading the signals.
    await Promise.all([refreshCodingProjects(), learnStack({ name: 'shop', path: '/code/shop' })])
    expect(texts()).toEqual([])
  })

  it('moves old items to their projects once', async () => {
    const [memory, storage] = [testPageMemory(), testStorage()]
    const old = (text: string, entities = {}, pinned = false) =>
      memory.remember({ kind: 'outcome', source: 'task', text, entities, pinned })
    const migrate = () => migrateProjectScopes(memory, storage, learning(memory).learnDashboard)
    // Each item stands for one case. The address turns "github.com" into "shop" and adds its
    // dashboard, the text "Fixed shop" is then assigned to it, and "Safari" is removed as a
    // project. Of the two items about the bench, only the pinned one stays.
    old('Merged', { project: 'github.com', url: 'https://github.com/acme/shop/pull/1' })
    old('Fixed shop')
    old('Browsed', { project: 'Safari' })
    old('Ran jarn-bench')
    old('Kept jarn-bench', {}, true)
    await migrate()
    // Added after the first run. It keeps "Safari", which shows that the second run changes
    // nothing.
    old('Later', { project: 'Safari' })
    await migrate()
    expect(memory.readMemory().map(({ text, entities }) => [text, entities.project])).toEqual([
      ['Merged', 'shop'],
      ['Fixed shop', 'shop'],
      ['Browsed', undefined],
      ['Kept jarn-bench', undefined],
      ['shop GitHub: https://github.com/acme/shop', 'shop'],
      ['Later', 'Safari'],
    ])
  })
})

describe('roadmaps', () => {
  const clean = { ok: true, ahead: 0, dirtyFiles: 0, unknownBase: false }
  const roadmap = (name: string, days: number) => ({
    repo: { full_name: `acme/${name}`, project_path: `/code/${name}` },
    generated_at: new Date(Date.now() - days * 86_400_000).toISOString(),
  })

  // A failed reading counts as none, which gives "drifted" up to 14 days and "stale" at 40. Ten
  // changed files reach the limit for "fresh", and 21 commits pass the limit of 20 for "drifted".
  it.each([
    [0, {}, 'fresh'],
    [0, { ok: false }, 'drifted'],
    [0, { dirtyFiles: 10 }, 'drifted'],
    [0, { unknownBase: true }, 'stale'],
    [40, { ahead: 3 }, 'drifted'],
    [40, { ok: false }, 'stale'],
    [0, { ahead: 21 }, 'stale'],
  ])('after %i days with %j a roadmap is %s', (days, git, freshness) =>
    expect(buildProjectStatus(roadmap('shop', days), { ...clean, ...git }).freshness).toBe(freshness),
  )

  it('reads git only for the newest projects, keeps them when a read fails, and drops them with the account', async () => {
    // Built oldest first, so the expected order can only come from the mirror's sorting.
    const projects = Object.fromEntries(
      [4, 3, 2, 1, 0].map((days) => [`p${days}`, roadmap(`p${days}`, days)]),
    )
    // The first read uses the single reply set below, and later reads fail. What is listed after
    // that comes from the mirror's own copy.
    const roadmapGet = vi.fn<Required<ProjectBridge>['roadmapGet']>().mockRejectedValue(new Error('offline'))
    roadmapGet.mockResolvedValueOnce({ ok: true, store: { projects } })
    // Each reading returns this same object, so changing it later changes the next reading.
    const git = { ...clean }
    const mirror = createRoadmapMirror({ roadmapGet, getGitSince: async () => git }, () => undefined)
    const states = () => mirror.roadmapProjects().map(({ name, freshness }) => `${name} ${freshness}`)
    // Four projects get a git reading. "p4" gets none, and at four days old it is "drifted" rather
    // than "fresh".
    await soon(states).toEqual(['p0 fresh', 'p1 fresh', 'p2 fresh', 'p3 fresh', 'p4 drifted'])
    git.unknownBase = true
    mirror.refreshRoadmapMirror(true)
    await soon(() => states()[0]).toBe('p0 stale')
    mirror.resetForAccount()
    // Asking for the states starts another refresh, but the list returned at once is the new empty
    // one.
    expect(states()).toEqual([])
  })
})
