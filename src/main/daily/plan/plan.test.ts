/*
 * Checks the wording and order of the plan from made-up evidence, without a disk, a calendar or a
 * network. Small builders give quiet defaults that a case overrides, and planOf sends the evidence
 * through brief, spoken line and card as the app does. Many expectations are whole sentences, so a
 * change to a score, a limit or a text shows up here. The reminders case runs the real gathering
 * step first, because the sorting and cutting happen there.
 */
import { expect, it } from 'vitest'
import { planDayFocus } from '../../../shared/daily/plan/plan-day-ask.ts'
import type { PlanAction } from '../../../shared/ipc/project-plans.ts'
import { wordCount } from '../../../shared/speech/word-count.ts'
import type { PrSummary } from '../../projects/github/pull-request.ts'
import { buildPlanBrief } from './brief.ts'
import {
  gatherPlanDayEvidence,
  type PlanDayEvent,
  type PlanDayEvidence,
  type PlanDayTask,
} from './evidence.ts'
import { goalInMemory } from './project-goal.ts'
import type { ProjectSummary } from './projects/project-summary.ts'
import { planDayCard, planDaySpoken } from './texts.ts'

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS
/**
 * Local time in March 2026, by default on Tuesday the 3rd, so the expected hours do not depend on
 * the time zone. at(20, 1) is 8 PM on Sunday the 1st.
 */
const at = (hour: number, day = 3) => new Date(2026, 2, day, hour).getTime()

/**
 * A project with nothing to do, last committed to three hours before the usual 9 AM. Tasks have to
 * name the same root, and plans and pull requests the same id, to land in this project.
 */
const projectOf = (projectName: string, given: Partial<ProjectSummary> = {}): ProjectSummary => ({
  projectId: `path:/code/${projectName}`,
  projectName,
  root: `/code/${projectName}`,
  repoSlug: '',
  branch: 'main',
  upstream: 'origin/main',
  ahead: 0,
  behind: 0,
  changedFiles: 0,
  statusSkipped: false,
  lastCommitAt: at(6),
  lastSubject: '',
  activeBranches: [],
  otherCheckouts: [],
  inWorkContext: false,
  ...given,
})
/**
 * An empty updatedAt parses to NaN, and a comparison with NaN is false, so such a task does not
 * count as stale. The gathering step would drop it for the same reason, but planOf does not run
 * that step.
 */
const taskOf = (title: string, given: Partial<PlanDayTask>): PlanDayTask => ({
  id: title,
  title,
  status: 'failed',
  projectPath: '',
  updatedAt: '',
  ...given,
})
const eventOf = (title: string, start: number, given: Partial<PlanDayEvent> = {}) => ({
  title,
  start,
  end: start + HOUR_MS,
  allDay: false,
  busy: true,
  attendees: ['Ada'],
  video: null,
  ...given,
})
const toDoOf = (text: string) => ({ id: text, text, stated: true })
const calendarOf = (...events: PlanDayEvidence['calendar']['events']) => ({
  state: 'read' as const,
  events,
})

/**
 * A given field replaces its default as a whole: a case that passes projects or a calendar has to
 * pass all of it.
 */
function planOf(ask: string, given: Partial<PlanDayEvidence>) {
  const evidence: PlanDayEvidence = {
    now: at(9),
    projects: [],
    unreadProjects: 0,
    tasks: [],
    questions: [],
    plans: [],
    roadmaps: [],
    aims: { goals: [], toDos: [] },
    calendar: calendarOf(),
    reminders: [],
    ...given,
  }
  const brief = buildPlanBrief(evidence, planDayFocus(ask))
  const spoken = planDaySpoken(brief, evidence.now)
  const { text, sections, chips } = planDayCard(brief, spoken)
  const rows = Object.fromEntries(
    sections.map(({ visual }) => [
      visual.title,
      Object.fromEntries(visual.rows.map(({ label, value }) => [label, value])),
    ]),
  )
  return { spoken, text, rows, chips }
}

const NOTHING = "I don't have much to go on yet. What's the one thing you most want to get done today?"
/**
 * Each gives one item of score 60. With equal scores the first project is expected to lead, not
 * the one with the most commits.
 */
const AHEAD = Array.from({ length: 8 }, (_, n) => projectOf(`repo-${n}`, { ahead: n + 1 }))

// The scores behind some cases: a meeting in 15 minutes gets 120 and beats unpushed commits with
// 60; one in 30 minutes gets 57 and still beats an unfinished branch with 42. Work counts as left
// behind after 7 days, or after 30 in a project of the work context, so 8 and 40 days are both too
// old. A question that holds a key or breaks the word limit is left out of the spoken line, which
// then says just what waits.
it.each<[string, Partial<PlanDayEvidence>, string]>([
  ['an empty day', {}, `Morning. ${NOTHING}`],
  ['an empty Sunday evening', { now: at(20, 1) }, `Okay. ${NOTHING}`],
  [
    'a day of meetings',
    {
      calendar: calendarOf(
        eventOf('Holiday', at(0), { allDay: true, busy: false }),
        eventOf('Standup', at(14)),
      ),
    },
    'Morning. First up: get ready for Standup at 2 PM.',
  ],
  [
    'a meeting that starts soon, before waiting work',
    {
      projects: [projectOf('shop', { ahead: 1 })],
      calendar: calendarOf(eventOf('Standup', at(9) + HOUR_MS / 4)),
    },
    'Morning. First up: get ready for Standup at 9:15 AM. It starts in 15 minutes. One more on the card.',
  ],
  [
    'unpushed work in many projects',
    { now: at(13), projects: AHEAD },
    'Afternoon. First up in repo-0: push 1 commit on main. It is only on this computer. 7 more on the card.',
  ],
  [
    'work that was left behind',
    {
      projects: [
        projectOf('blog', { ahead: 2, lastCommitAt: at(9) - 8 * DAY_MS }),
        projectOf('old', { changedFiles: 1, lastCommitAt: at(9) - 40 * DAY_MS, inWorkContext: true }),
      ],
    },
    'Morning. Nothing pressing today. The older open items are on the card, if you want to clear any.',
  ],
  [
    'a meeting within the hour, before longer work',
    {
      projects: [projectOf('shop', { branch: 'new-theme' })],
      calendar: calendarOf(eventOf('Standup', at(9) + HOUR_MS / 2)),
    },
    'Morning. First up: get ready for Standup at 9:30 AM. It starts in 30 minutes. One more on the card.',
  ],
  [
    'an appointment without guests',
    { calendar: calendarOf(eventOf('Dentist', at(15), { attendees: [] })) },
    'Morning. First up: be on time for Dentist at 3 PM.',
  ],
  [
    'tasks in the words of the user',
    { aims: { goals: [], toDos: [toDoOf('I need to call the bank?'), toDoOf('update shop-api')] } },
    'Morning. First up: I need to call the bank? One more on the card.',
  ],
  [
    'a question with a key in it, which others could hear',
    {
      questions: [{ id: 'q', taskId: 'delegated:1', text: `Is ghp_${'Ab1'.repeat(12)} right?` }],
    },
    'Morning. First up: answer the coding agent that waits for you.',
  ],
  [
    'a question that would take too long to say',
    {
      projects: [projectOf('shop', { ahead: 1 })],
      tasks: [
        taskOf('Fix the login', {
          status: 'waiting_for_input',
          projectPath: '/code/shop',
          question: 'Which of the two ports should the server use from now on, 3000 or 8080?',
        }),
      ],
    },
    'Morning. First up in shop: answer the question of the task "Fix the login". One more on the card.',
  ],
])('says what comes first on %s', (_day, evidence, expected) => {
  const { spoken } = planOf('plan my day', evidence)
  expect(spoken).toBe(expected)
  expect(wordCount(spoken)).toBeLessThanOrEqual(24)
})

it('names what comes first on the card when it was not said', () => {
  // Thirty days without a commit is past the limit of 7, so the push counts as left behind and is
  // not said.
  const blog = projectOf('blog', { ahead: 2, lastCommitAt: at(9) - 30 * DAY_MS })
  const { spoken, text } = planOf('plan my day', { projects: [blog] })
  const first = 'New #1 in blog: push 2 commits on main. They are only on this computer.'
  expect(text).toBe(`${spoken}\n\n${first}\n\n1. blog: Push 2 commits on main.`)
})

it('cuts a line that is too long to say', () => {
  // Nearly 200 characters, which the item cuts to 160. That is still more than 24 words, so the
  // spoken line has to cut again.
  const toDos = [toDoOf(`Write ${'a very long letter '.repeat(10)}`)]
  expect(wordCount(planOf('plan my day', { aims: { goals: [], toDos } }).spoken)).toBe(24)
})

it('shows a section for each project, and what belongs to none', () => {
  // Six items compete: the agent's question with 78, two failed tasks with 74, the push with 60,
  // the changed files with 50, and Standup with 40, as exactly an hour away is not yet near. One
  // is said, which leaves "5 more". The branch wip is listed but not counted.
  const { text, rows, chips } = planOf('plan my day', {
    projects: [
      projectOf('blog'),
      projectOf('shop', {
        branch: 'ada/checkout-flow',
        ahead: 3,
        changedFiles: 4,
        activeBranches: ['wip'],
        lastSubject: 'feat(cart): Add a cart — finally',
      }),
    ],
    tasks: [taskOf('Compare hotels', {}), taskOf('Fix the login', { projectPath: '/code/shop' })],
    questions: [{ id: 'q', taskId: 'delegated:1', text: 'May I run npm publish?' }],
    aims: {
      goals: [
        { text: 'Launch in May', project: 'Shop', stated: true },
        { text: 'Learn Italian', stated: true },
      ],
      toDos: [],
    },
    calendar: calendarOf(eventOf('Standup', at(10))),
  })
  expect(text.split('\n').filter(Boolean)).toEqual([
    'Morning. First up: answer the coding agent that waits for you. May I run npm publish? 5 more on the card.',
    'Before anything else: Answer the coding agent that waits for you.',
    '1. shop: See why the task "Fix the login" failed.',
    '2. blog: nothing open',
  ])
  // The commit subject loses its "feat(cart):", and the goal saved for "Shop" finds the project
  // despite the capital. The hotel task has an empty path and "Learn Italian" names no project, so
  // both go to the sections after the projects.
  expect(rows).toEqual({
    '1. shop': {
      'Where it stands': 'On ada/checkout-flow, last commit 3 hours ago: Add a cart, finally',
      "What's open":
        'See why the task "Fix the login" failed; Push 3 commits on ada/checkout-flow; Finish the checkout-flow branch; Work on the branch wip',
      'Next goal': 'Launch in May',
      'Next step': 'See why the task "Fix the login" failed.',
    },
    '2. blog': {
      'Where it stands': 'On main, last commit 3 hours ago',
      "What's open": 'Nothing open',
      'Next goal': 'No goal saved yet. What are you going for here?',
      'Next step': 'Nothing open.',
    },
    'Also open': {
      1: 'See why the task "Compare hotels" failed.',
      2: 'Get ready for Standup at 10 AM.',
    },
    'Your saved goals': { 'Goal 1': 'Learn Italian' },
    'Today on your calendar': { '10 AM': 'Standup' },
  })
  // The hotel task and the push have an ask too, but a single chip is expected, for the next step
  // of the first project.
  expect(chips).toEqual(['How is the task "Fix the login" going?'])
})

it('names the same work once', () => {
  // Two tasks and three to-dos go in, and three items come out: the one said and the "2 more". A
  // capital or an end mark does not make a different to-do.
  const toDos = ['add a cart to shop', 'Add a cart to shop.', 'fix the login'].map(toDoOf)
  const { spoken } = planOf('plan my day', {
    projects: [projectOf('shop')],
    tasks: ['1', '2'].map((id) => taskOf('Fix the login', { id, status: 'waiting_for_input' })),
    aims: { goals: [], toDos },
  })
  expect(spoken).toContain('answer the question of the task "Fix the login". 2 more on the card.')
})

it('says what could not be read', () => {
  const calendar = { state: 'failed' as const, events: [] }
  for (const projects of [[], [projectOf('shop', { ahead: 1 })]]) {
    const { text } = planOf('plan my day', { calendar, projects, unreadProjects: 2 })
    expect(text).toContain('2 projects took too long to read and may be missing.')
    expect(text).toContain("I couldn't read your calendar, so today's appointments may be missing.")
    expect(text).not.toContain('goals and your calendar')
  }
})

it('names the reminders of today before those of the last days, and no older ones', async () => {
  // In order of due time, since the gathering step reverses the older ones to put the latest
  // first. The passport falls outside the week. Today's two take the first of the ten places, then
  // come Old 11 down to Old 4.
  const open = [
    ['Renew the passport', at(9, 3) - 30 * DAY_MS],
    ...Array.from({ length: 12 }, (_, n) => [`Old ${n}`, at(9, 1) + n * HOUR_MS] as const),
    ['Water the plants', at(8)],
    ['Call the bank', at(17)],
  ] as const
  const evidence = await gatherPlanDayEvidence({
    now: () => at(9),
    reminders: async (before) => {
      // The start of the next day, so 5 PM today is included. A mismatch would be caught by the
      // gathering step and become an empty list, and the test would then fail at the length below.
      expect(before).toBe(at(0, 4))
      return open.map(([title, due]) => ({ title, due }))
    },
    projects: async () => ({ projects: [], scanned: 0, timedOut: 0 }),
    calendar: async () => calendarOf(),
    aims: async () => ({ goals: [], toDos: [] }),
    tasks: () => [],
    openQuestions: () => [],
    plans: () => [],
    roadmaps: () => [],
    pullRequests: async () => null,
  })
  expect(evidence.reminders).toHaveLength(10)
  const { spoken, rows } = planOf('What do I have to do today?', evidence)
  expect(spoken).toBe('Morning. First up: water the plants. Overdue since today at 8 AM. 9 more on the card.')
  expect(rows['Also open']).toMatchObject({
    1: 'Call the bank. Due today at 5 PM.',
    2: 'Old 11. Overdue since Sunday, March 1, at 8 PM.',
  })
})

/**
 * By default without a review, conflicts or checks: such a pull request waits for others and gives
 * no item.
 */
const prOf = (number: number, given: Partial<PrSummary>): PrSummary => ({
  number,
  title: `Change ${number}`,
  author: 'ada',
  isDraft: false,
  branch: '',
  updatedAt: 0,
  reviewDecision: '',
  mergeable: 'MERGEABLE',
  checks: [],
  ...given,
})
/**
 * Number 2 has a failing check and scores 72, number 1 can be merged and scores 66, and number 3
 * asks nothing of the user. The key is the id that projectOf gives to shop.
 */
const prs = new Map([
  [
    'path:/code/shop',
    [
      prOf(1, { reviewDecision: 'APPROVED' }),
      prOf(2, { checks: [{ name: 'test', workflow: '', bucket: 'fail' }] }),
      prOf(3, {}),
    ],
  ],
])

// The focus outweighs the score: the failing check with 72 is named before the waiting task with
// 78. "3 open pull requests" includes the one that needs nothing, while "3 more" counts items: the
// merge, the push and the task. An ask for blog must not settle on blog-theme.
it.each<[string, Partial<PlanDayEvidence>, string]>([
  [
    'plan my day around my pull requests',
    { prs },
    'Morning. You have 3 open pull requests. First up in shop: fix the failing check of pull request 2. 3 more on the card.',
  ],
  [
    'plan my day around my failing checks',
    {},
    'Morning. I couldn\'t read your pull requests. First up in shop: answer the question of the task "Fix it". One more on the card.',
  ],
  [
    'Plan my day for the blog project.',
    { projects: [projectOf('blog-theme', { ahead: 1 }), projectOf('blog', { changedFiles: 1 })] },
    'Morning. First up in blog: finish and commit 1 changed file. 2 more on the card.',
  ],
  [
    'plan my day for the blog project',
    {},
    'Morning. Nothing is open in blog. First up in shop: answer the question of the task "Fix it". One more on the card.',
  ],
])('weighs what %j singles out', (ask, given, expected) => {
  const projects = [projectOf('shop', { ahead: 1 }), projectOf('blog')]
  const tasks = [taskOf('Fix it', { status: 'waiting_for_input', projectPath: '/code/shop' })]
  expect(planOf(ask, { projects, tasks, ...given }).spoken).toBe(expected)
})

// A last commit at 0 stands for none, and nothing else is then said. An empty branch and an
// unchecked status are put into words instead of being left out.
it.each<[Partial<ProjectSummary>, string]>([
  [{ branch: '', lastCommitAt: 0 }, 'No commits yet'],
  [{ branch: '', statusSkipped: true }, 'On no branch, last commit 3 hours ago, changed files not checked'],
  [{ behind: 1 }, 'On main, last commit 3 hours ago, 1 commit behind origin/main'],
])('says where a project with %j stands', (project, expected) => {
  const { rows } = planOf('plan my day', { projects: [projectOf('shop', project)] })
  expect(rows['1. shop']?.['Where it stands']).toBe(expected)
})

// The opening about the user is cut off and the rest gets a capital; a goal of the shop itself
// stays whole.
it.each([
  ['The user wants to launch the shop in May', 'Launch the shop in May'],
  ["The user's main goal is to learn Italian", 'Learn Italian'],
  ['The goal of the shop is 100 orders a day', 'The goal of the shop is 100 orders a day'],
])('reads the goal in the memory %j', (memory, goal) => {
  expect(goalInMemory(memory)).toBe(goal)
})

it('says what an advisor proposed, and not what the user had asked before', () => {
  // An advisor's action swaps its parts: the ask becomes the thing to do, the text becomes the
  // reason, and the why is dropped.
  const action: PlanAction = {
    id: 'a',
    key: 'cto:a',
    status: 'open' as const,
    source: 'cto',
    createdAt: at(8),
    updatedAt: at(8),
    text: 'The cart has no tests',
    ask: 'add tests for the cart',
    why: "why doesn't shop build?",
  }
  const plan = { version: 1, projectId: 'path:/code/shop', projectName: 'shop', goals: [], suppressed: [] }
  const plans = [{ ...plan, actions: [action], updatedAt: 0 }]
  expect(planOf('plan my day', { projects: [projectOf('shop')], plans }).spoken).toBe(
    'Morning. First up in shop: add tests for the cart. The cart has no tests.',
  )
})

it('takes the goal of a project from its plan, then from what was saved, then from the branch', () => {
  const goal = { status: 'open', source: 'stated', confirmed: true, createdAt: 0, updatedAt: 0 } as const
  // The base of two goals. The one from the branch "old" is passed over while the project is on
  // main. The other is stated but not confirmed, so it is still shown as a guess.
  const plan = {
    version: 1,
    projectId: 'path:/code/shop',
    projectName: 'shop',
    actions: [],
    updatedAt: 0,
    goals: [
      { ...goal, id: 'a', text: 'Finish the old branch', source: 'activity', evidence: 'branch:old' },
      { ...goal, id: 'b', text: 'Ship the cart', confirmed: false },
    ],
    suppressed: ['finish new theme'],
  }
  const goalOf = (given: Partial<PlanDayEvidence>, project: Partial<ProjectSummary> = {}) =>
    planOf('plan my day', { projects: [projectOf('shop', project)], ...given }).rows['1. shop']?.['Next goal']
  const guess = '(my guess, tell me if that is wrong)'
  expect(goalOf({ plans: [plan] })).toBe(`Ship the cart ${guess}`)
  const saved = { goals: [{ text: 'Launch the shop in May', stated: true }], toDos: [] }
  expect(goalOf({ aims: saved }, { branch: 'new-theme' })).toBe('Launch the shop in May')
  expect(goalOf({}, { branch: 'new-theme' })).toBe(`Finish new theme ${guess}`)
  // The plan suppresses "finish new theme", so the guess from the branch is held back, although
  // its capital differs.
  expect(goalOf({ plans: [{ ...plan, goals: [] }] }, { branch: 'new-theme' })).toContain('No goal saved yet')
})
