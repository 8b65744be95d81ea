/*
 * Builds the gallery samples of the roadmap page, each from a fixed roadmap result and, where
 * needed, the clicks that bring the page into a certain state. The projects are variations of the
 * first one in the tour's demo roadmap. `storeOf` keys them by the name of their repo, and
 * `roadmapPage` answers the calls of the page with that store, two plans and a fixed git state.
 * The plans name `ada/shop` and the garden folder, so they line up with `RICH` and `NEW`.
 */
import { tourDemoRoadmap } from '../../../src/renderer/island/pages/tour-samples/roadmap.ts'
import { IPC_DOMAIN } from '../../../src/shared/ipc/ipc.ts'
import type { PlanAction, ProjectPlan } from '../../../src/shared/ipc/project-plans.ts'
import type { ProjectRoadmap, RoadmapResult } from '../../../src/shared/roadmap/roadmap.ts'
import { openPage } from './open-page.ts'
import type { Sample } from './sample.ts'

const { background } = IPC_DOMAIN
const DAY_MS = 86_400_000

/**
 * Read once, when the module loads. The demo has to hold a store with at least one project:
 * without a store this line throws, and without a project the first call of `project` does.
 */
const STREAKS = Object.values(tourDemoRoadmap(Date.now()).store!.projects)[0]!

/**
 * `fields` comes last and replaces top-level values as a whole. A caller that passes its own
 * `repo` has to spread `STREAKS.repo` again, and loses the name and commit set here.
 */
const project = (key: string, fields: Partial<ProjectRoadmap> = {}): ProjectRoadmap => ({
  ...STREAKS,
  repo: { ...STREAKS.repo, full_name: key, commit_sha: '4f1c2aa' },
  ...fields,
})

/**
 * Keeps two phases of the demo at most, in the demo's order. Its `repo` sets no commit, so it has
 * that of the demo and not the one from `project`.
 */
const NEW = project('local:garden', {
  repo: { ...STREAKS.repo, full_name: 'local:garden', project_path: '/Users/ada/Projects/garden' },
  project_summary: 'A page that says when to water the plants.',
  stack: { framework: 'Vite', hosting: 'unknown', notable_deps: [] },
  phases: STREAKS.phases.filter(({ id }) => id === 'plan' || id === 'ui'),
})

/**
 * Repeats the commit because its `repo` replaces the one from `project`. The live address is
 * marked as not ok here, while `MANY` has the same address marked as ok.
 */
const RICH = project('ada/shop', {
  repo: {
    ...STREAKS.repo,
    full_name: 'ada/shop',
    commit_sha: '4f1c2aa',
    project_path: '/Users/ada/Projects/shop',
    project_url: 'https://github.com/ada/shop',
  },
  project_summary: 'A shop for second-hand instruments, with reserved items, a cart and payments by card.',
  stack: {
    framework: 'Next.js',
    hosting: 'Vercel',
    notable_deps: [
      '@supabase/supabase-js',
      'stripe',
      'posthog-js',
      'resend',
      'tailwindcss',
      'vitest',
      'sentry',
    ],
  },
  live_url: 'https://larkspur-goods.com',
  live_url_ok: false,
})

/**
 * `daysAgo` may be a fraction: 0.2 gives 17,280,000 ms, so 4 hours and 48 minutes. An action
 * counts as done unless `fields` says otherwise.
 */
const action = (key: string, daysAgo: number, fields: Partial<PlanAction>): PlanAction => {
  const at = Date.now() - daysAgo * DAY_MS
  return { id: key, key, text: '', status: 'done', createdAt: at, updatedAt: at, ...fields }
}

/**
 * One open suggestion, then finished entries from three sources, newest first.
 */
const PLAN: ProjectPlan = {
  version: 1,
  projectId: 'repo:ada/shop',
  projectName: 'shop',
  repoKey: 'ada/shop',
  updatedAt: 1,
  goals: [],
  suppressed: [],
  actions: [
    action('cto:a', 0.2, {
      source: 'cto',
      status: 'open',
      text: 'Move the sessions into the database',
      question: 'Do you want people to stay signed in after a restart?',
      ask: 'move the sessions of shop into the database',
      tryLabel: 'Show me how',
    }),
    action('cto:b', 1, { source: 'cto', text: 'Use Stripe for payments', doneEvidence: 'Started with Jarn' }),
    action('result:c', 1.5, {
      source: 'task',
      text: 'Fix the failing test in cart.ts',
      why: 'The total left out the shipping. All 84 tests pass now.',
    }),
    action('report:d', 2, {
      source: 'watcher',
      text: 'Review the report: Speed audit',
      reportPath: '/r/speed-audit.md',
      why: 'Three pictures make up two thirds of the first page.',
    }),
  ],
}

/** Half of them finished work, and half of them suggestions. */
const LONG_PLAN: ProjectPlan = {
  ...PLAN,
  projectId: 'path:/Users/ada/Projects/garden',
  actions: Array.from({ length: 500 }, (_, at) =>
    action(`row:${at}`, at / 4, { source: at % 2 ? 'task' : 'cto', text: `Fix the test ${at} in cart.ts` }),
  ),
}

/**
 * The first project is the active one, and no projects give `null`. Two projects with the same
 * `full_name` would end up as one entry, the later one.
 */
const storeOf = (...projects: ProjectRoadmap[]): RoadmapResult => ({
  ok: true,
  store: {
    version: 1,
    active_repo: projects[0]?.repo.full_name ?? null,
    projects: Object.fromEntries(projects.map((each) => [each.repo.full_name, each])),
  },
})

const roadmapPage = (result: RoadmapResult, clicks?: string[]): Sample =>
  openPage(
    'roadmap',
    (main) => {
      main.answer(background, 'jarn:roadmap:get', () => result)
      // Choosing a project returns the same store as reading it, so `active_repo` stays the first
      // project whatever is clicked.
      main.answer(background, 'jarn:roadmap:setActive', () => result)
      // The empty store and the failed result, which has no store at all, both lead to an empty
      // list.
      main.answer(background, 'jarn:roadmap:folders', () =>
        result.store?.active_repo ? [{ name: 'notes-app', path: '/Users/ada/Projects/notes-app' }] : [],
      )
      // Both plans are returned for each sample, even if the store lacks their projects.
      main.answer(background, 'jarn:projectPlans:list', () => [PLAN, LONG_PLAN])
      main.answer(background, 'jarn:projects:icon', () => null)
      main.answer(background, 'jarn:projects:gitSince', () => ({
        ok: true,
        head: 'b',
        branch: 'main',
        dirtyFiles: 1,
        unknownBase: false,
        ahead: 2,
        commits: [],
        changedFiles: [],
      }))
    },
    clicks,
  )

/**
 * Every third one is a repo with a live address: 0, 3 and so on up to 27, so 10 repos and 20 local
 * folders. The index in the name keeps the keys of the store apart.
 */
const MANY = Array.from({ length: 30 }, (_, at) =>
  at % 3 === 0
    ? project(`ada/shop-${at}`, { live_url: 'https://larkspur-goods.com', live_url_ok: true })
    : project(`local:garden-${at}`),
)

const FIRST_PROJECT = '[aria-label="Your projects"] button'

export const ROADMAP: Record<string, Sample> = {
  'page roadmap empty': roadmapPage(storeOf()),
  'page roadmap idea': roadmapPage(storeOf(), ['[class*=suggestions] button:last-child']),
  'page roadmap new': roadmapPage(storeOf(NEW)),
  'page roadmap rich': roadmapPage(storeOf(RICH, NEW), [
    FIRST_PROJECT,
    '[aria-label^="Build"]',
    // Its entries take the place of the earlier stage's once it is chosen.
    '[aria-label^="Build"][aria-checked="true"]',
    'li[data-open]:nth-child(3) [aria-expanded]',
    'li[data-open] li [aria-expanded]',
  ]),
  'page roadmap phases': roadmapPage(storeOf(RICH, NEW), [
    FIRST_PROJECT,
    '[aria-label="Show all phases"]',
    'li[data-open]:nth-child(16) [aria-expanded]',
  ]),
  'page roadmap thirty': roadmapPage(storeOf(RICH, ...MANY)),
  'page roadmap failed': roadmapPage({ ok: false }),
}
