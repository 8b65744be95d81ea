/*
 * Checks the timeline's logic without rendering: plans to entries, entries to phases, titles to
 * sentences and chips, and rows to the paths of the branch graph. The small factories supply
 * complete objects, so a test states just the fields it is about. Times are tiny numbers, which
 * keeps the expected order easy to follow.
 */
import { expect, it } from 'vitest'
import type { PlanAction, ProjectPlan } from '../../../../../shared/ipc/project-plans.ts'
import { tourDemoRoadmap } from '../../tour-samples/roadmap.ts'
import { buildBranchGraph } from './branch-graph.ts'
import { buildProjectTimeline, groupTimelineByPhase, type TimelineEntry, timelineSummary } from './entries.ts'
import { detectTargetChip, verbPhrase } from './sentence.ts'

const SHOP = { name: 'shop', repoKey: 'ada/shop', path: '/work/shop' }

/**
 * An open advisor's suggestion at time 1 unless told otherwise. The id equals the key, so row "a"
 * shows up as "cto:a".
 */
const action = (key: string, fields: Partial<PlanAction> = {}): PlanAction => ({
  id: key,
  key,
  text: `About ${key}`,
  status: 'open',
  source: 'cto',
  createdAt: 1,
  updatedAt: 1,
  ...fields,
})

/**
 * Matches SHOP by its path id. It has no projectPath, so a test must add one to stand for a folder
 * elsewhere.
 */
const plan = (actions: PlanAction[], fields: Partial<ProjectPlan> = {}): ProjectPlan => ({
  version: 1,
  projectId: 'path:/work/shop',
  projectName: 'shop',
  goals: [],
  suppressed: [],
  updatedAt: 1,
  actions,
  ...fields,
})

const entry = (fields: Partial<TimelineEntry> = {}): TimelineEntry => ({
  id: 'x',
  category: 'work',
  badge: '',
  state: 'Completed',
  status: 'done',
  title: '',
  timestamp: 0,
  ...fields,
})

it('takes the latest form of each row from the plans of the project, and leaves out dropped ones', () => {
  // The copy of "a" at 5 beats the one at 3. The second plan belongs by its repository despite the
  // name "Store". The last one shares the name "shop" but lies in another folder, so "e" stays
  // out.
  const entries = buildProjectTimeline(
    [
      plan([action('a', { updatedAt: 5, status: 'done' }), action('b', { status: 'dropped' })]),
      plan([action('a', { updatedAt: 3 }), action('c', { reportPath: '/r/speed-audit.md' })], {
        projectId: 'repo:ada/shop',
        projectName: 'Store',
      }),
      plan([action('d')], { projectId: 'path:/work/other', projectName: 'other' }),
      plan([action('e')], { projectId: 'path:/old/shop', projectPath: '/old/shop' }),
    ],
    SHOP,
    null,
  )
  // "a" at 5 comes before "c" at 1, and the dropped "b" is absent.
  expect(entries.map(({ id, state }) => `${id} ${state}`)).toEqual(['cto:a Decided', 'report:c Saved'])
  expect(timelineSummary(entries)).toBe('1 CTO decision · 1 report')
})

it('groups the stream by phase, with the suggestions that wait for the user first', () => {
  // A fixed moment keeps the sample roadmap the same on every run.
  const roadmap = Object.values(tourDemoRoadmap(Date.UTC(2026, 11, 28)).store!.projects)[0]!
  const entries = buildProjectTimeline(
    [
      plan([
        action('decided', { status: 'done', updatedAt: 9 }),
        action('open', { updatedAt: 2 }),
        action('result', { source: 'task', updatedAt: 4 }),
        action('audit', { reportPath: 'a.md', createdAt: 4 }),
      ]),
    ],
    SHOP,
    roadmap,
  )
  // The open suggestion at 2 leads the decided one at 9, because waiting comes before time. The
  // report and the work both stand at 4, so the category settles it; the report gets its 4 from
  // createdAt, although its updatedAt is 1.
  expect(
    groupTimelineByPhase(entries).map(({ phase, entries: own }) => [phase, own.map(({ id }) => id)]),
  ).toEqual([
    ['Plan', ['milestone:assessed', 'milestone:plan:plan-1']],
    ['Decide', ['cto:open', 'cto:decided']],
    ['Build', ['report:audit', 'work:result']],
    [
      'Check',
      [
        'milestone:security:security-1',
        'milestone:backend:backend-1',
        'milestone:ui:ui-2',
        'milestone:ui:ui-1',
      ],
    ],
  ])
})

// Covers a base verb, a past verb, a plain first word and a name for finished work, then a
// suggestion that is open and two that are decided, with and without a verb.
it.each([
  [{}, 'Fix the login redirect', 'fixed the login redirect'],
  [{}, 'Added a cart', 'added a cart'],
  [{}, 'Security review of the API', 'completed security review of the API'],
  [{}, 'Postgres upgrade', 'completed Postgres upgrade'],
  [{ category: 'cto', status: 'open' }, 'Move sessions into Redis', 'suggested moving sessions into Redis'],
  [{ category: 'cto', status: 'done' }, 'Use Postgres', 'decided to use Postgres'],
  [{ category: 'cto', status: 'done' }, 'One region', 'decided on One region'],
] as const)('words what was done: %j %s', (fields, title, phrase) => {
  expect(verbPhrase(entry(fields), title)).toBe(phrase)
})

// The cases go through the ways to split a title: a target after a preposition, a short title with
// and without a verb, a short and a long report, a tool joined with a file from the ask, and the
// cut before the last three words.
it.each([
  [{ title: 'Add rate limits to api/login.ts' }, 'added rate limits to', 'api/login.ts'],
  [{ title: 'Fix login' }, 'fixed', 'login'],
  [{ title: 'Roadmap assessed' }, 'completed', 'Roadmap assessed'],
  [{ title: 'Speed audit', category: 'report' }, 'saved audit report', 'Speed audit'],
  [
    { title: 'What slows the first page down most', category: 'report', reportPath: '/r/speed_audit-2.md' },
    'saved report What slows the first page down most in',
    'speed audit 2',
  ],
  [
    { title: 'Write a Supabase migration that hides deleted habits.', tryAsk: 'open habits_v2.sql' },
    'wrote a Supabase migration that hides deleted habits in',
    'Supabase · habits_v2.sql',
  ],
  [
    { title: 'Updated every page of the shop and its cart' },
    'updated every page of the shop',
    'and its cart',
  ],
] as const)('names what was touched: %j', (fields, prefix, label) => {
  // Compares the wording alone; the detected tool is not checked here.
  expect(detectTargetChip(entry(fields))).toMatchObject({ prefix, label })
})

it('leaves the trunk for suggestions and returns once all of them are decided', () => {
  const decided = entry({ category: 'cto' })
  const rows = [entry(), decided, decided, entry()]
  // Rows lie 42 apart from y = 18, so the last dot is at 144 and the height is 144 + 18 = 162. The
  // trunk runs at x = 10 and suggestions at x = 23. The entries share one id, so the key "cto:1"
  // reflects the position.
  expect(buildBranchGraph(rows)).toMatchObject({
    svgHeight: 162,
    paths: [
      { key: 'trunk', d: 'M 10 18 L 10 144' },
      {
        key: 'cto:1',
        d: 'M 10 21.5 C 10 32.5, 23 30.5, 23 41.5 L 23 102 L 23 120.5 C 23 131.5, 10 129.5, 10 140.5',
      },
    ],
    dots: [{ r: 3 }, { x: 23, y: 60 }, { y: 102 }, { x: 10, y: 144, r: 4.5 }],
  })
  const open = entry({ category: 'cto', status: 'open' })
  // One open suggestion is enough to keep the branch from returning: its path ends at y = 102, the
  // last suggestion's row, even though that one is decided.
  expect(buildBranchGraph([entry(), open, decided, entry()]).paths[1]!.d).toMatch(/L 23 102$/)
  // A lone open suggestion still leaves from the trunk, at y = 4, and ends at its own dot.
  expect(buildBranchGraph([open], [-4])).toMatchObject({
    svgHeight: 36,
    paths: [{ d: 'M 10 4 L 10 8' }, { d: 'M 10 4 C 10 11.7, 23 10.3, 23 18' }],
    dots: [{ x: 23, y: 18, r: 4 }],
  })
})
