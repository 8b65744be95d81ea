/*
 * Checks that plain questions about a project's past are read and answered correctly, from the day
 * they name to the wording of the reply. Some tests call requestedDay or createIdentifyProject
 * directly; the others go through `answers`, which builds the whole answering function around
 * stubs. Git runs on real repositories in temporary folders, while replies from GitHub are JSON
 * written by hand. Days are counted from the fixed NOW, so an expected date holds only as long as
 * NOW stays as it is.
 */
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createRepository, runGitOf, userGit } from '../../desktop/toolchain/git/git.testing.ts'
import type { GhResult } from '../../desktop/toolchain/github/run-gh.ts'
import { createMemoryEvidence, type HistoryDeps } from './history-answer.ts'
import { createIdentifyProject } from './identify-project.ts'
import { requestedDay } from './requested-day.ts'

/**
 * Noon on Monday, June 1, 2026, in local time. The weekday matters: "since Friday" goes back (1 -
 * 5 + 7) % 7 = 3 days, to May 29. Being the first of a month, it also makes "yesterday" cross into
 * May.
 */
const NOW = new Date(2026, 5, 1, 12).getTime()

// Months count from 0, as in Date, so [2026, 2, 5] is March 5. December 20 without a year would
// lie after NOW and so falls in 2025. February 30 would roll over into March, which is why it
// gives null instead of a day.
it.each([
  ['on 2026-02-30', null],
  ['what changed on March 5th?', [2026, 2, 5]],
  ['on december 24, 2025', [2025, 11, 24]],
  ['commits since December 20', [2025, 11, 20]],
  ['on 2025-01-02, not May 3', [2025, 0, 2]],
  ['what did we ship yesterday', [2026, 4, 31]],
  ['what did I commit the day before yesterday', [2026, 4, 30]],
  ['commits since the 5th of March', [2026, 2, 5]],
  ['what have I committed since Friday', [2026, 4, 29]],
  ['last week', null],
])('finds the day in "%s"', (ask, day) => {
  // Without a day, `?.start` is undefined, so the null of the table is turned into undefined
  // before the two are compared.
  const start = requestedDay(ask, NOW)?.start
  expect(start && [start.getFullYear(), start.getMonth(), start.getDate()]).toEqual(day ?? undefined)
})

/** A repository with commits on two days. */
function openShop() {
  // createRepository leaves a commit of its own, "Start", so the shop has four commits in total.
  const home = tempFolder()
  const { root, git } = createRepository(home, 'shop', { 'a.txt': '' })
  const commit = (day: string, subject: string) => {
    // Noon without an offset is local time, like the days that requestedDay builds, so a commit
    // stays within its day in whatever time zone the tests run. Author and committer date are both
    // set, so it makes no difference which of them is read.
    const at = `${day}T12:00:00`
    userGit(home, root, { GIT_COMMITTER_DATE: at, GIT_AUTHOR_DATE: at })(
      'commit',
      '-q',
      '--allow-empty',
      '-m',
      subject,
    )
  }
  // Two commits on one day and one two days later tell "on March 5th" (2) from "since March 5th"
  // (3).
  commit('2026-03-05', 'Add a cart')
  commit('2026-03-05', 'Price the tea')
  commit('2026-03-07', 'Ship')
  return { home, root, git }
}

function answers(home: string, deps: Partial<HistoryDeps> = {}) {
  // The defaults describe a user with no gh, no tasks, no open folders and no project that can be
  // identified. `deps` is spread last, so a test overrides just what it is about.
  return createMemoryEvidence({
    runGit: runGitOf(home),
    runGh: async () => ({ out: '', failure: 'missing' }),
    tasks: () => [],
    openFolders: async () => [],
    isReadable: async () => true,
    identify: async () => null,
    now: () => NOW,
    ...deps,
  })
}

it('answers from the commits of a day, of a project and of all open projects', async () => {
  const { home, root } = openShop()
  const project = { id: 'shop', name: 'shop', path: root, repo: 'ada/shop' }
  const ask = answers(home, {
    // `root` supplies the 4 commits across 1 project; `home`, the folder around it, is the one
    // reported as unreadable.
    openFolders: async () => [root, home],
    identify: async (text) => (text.includes('shop') ? { project, isNamed: true } : null),
  })
  const ofDay = await ask('what did we ship in shop on March 5th?')
  expect(ofDay).toMatchObject({
    status: 'ok',
    answer: 'I found 2 commits in shop on the requested date.',
    evidence: [{ label: 'Price the tea', url: expect.stringMatching(/ada\/shop\/commit\/[\da-f]{40}$/) }, {}],
  })
  expect((await ask('what have we shipped in shop since March 5th?')).answer).toBe(
    'I found 3 commits in shop since the requested date.',
  )
  expect((await ask('show the git history of shop')).answer).toBe(
    'I found 4 commits in shop on its current branch.',
  )
  expect((await ask('what have I worked on lately?')).answer).toBe(
    'I found 4 recent commits across 1 project. Some project folders couldn’t be read.',
  )
  // An ask to change something is not a question about the past, even though it mentions the last
  // commit.
  expect(await ask('fix the last commit')).toMatchObject({ status: 'unavailable', kind: 'audit' })
  expect(await ask('when was the last audit?')).toMatchObject({
    status: 'unavailable',
    answer: expect.stringMatching(/^Which project/),
  })
})

it("lists only the user's commits after an ask about their own work", async () => {
  const { home, root, git } = openShop()
  // This identity decides which commits are the user's own. Those that openShop makes count as
  // theirs too.
  git('config', 'user.name', 'ada')
  git('config', 'user.email', 'ada@home.example')
  const commitAs = (name: string, email: string, subject: string) =>
    git('commit', '-q', '--allow-empty', '--author', `${name} <${email}>`, '-m', subject)
  // The name differs but the address is the user's, so the commit counts as their own.
  commitAs('adalove', 'ada@home.example', 'Draw a logo')
  // GitHub writes this address into what it merges.
  commitAs('Ada', '1+ada@users.noreply.github.com', 'Sell coffee')
  // "Nada" contains "ada" in both name and address, so a match on part of the text would wrongly
  // include these. They are also the newest eight: picking the user's commits only after cutting
  // the list to the latest six would leave none.
  for (let count = 0; count < 8; count++) commitAs('Nada', 'nada@example.com', 'Theirs')
  const project = { id: 'shop', name: 'shop', path: root }
  const ask = answers(home, {
    openFolders: async () => [root],
    identify: async (text) => (text.includes('shop') ? { project, isNamed: true } : null),
  })
  // Sorted, so the comparison doesn't depend on the order of the evidence.
  const subjects = async (text: string) => (await ask(text)).evidence.map(({ label }) => label).sort()
  const own = ['Add a cart', 'Draw a logo', 'Price the tea', 'Sell coffee', 'Ship', 'Start']
  expect(await subjects('What have I been working on?')).toEqual(own)
  expect(await subjects('Which commits did I make last in shop?')).toEqual(own)
  expect(await subjects('What have we been working on?')).toEqual(Array(6).fill('Theirs'))
  // "my shop" says whose project it is, not whose commits are wanted, so it gets everything: 4
  // from openShop, 2 of the user's and 8 of Nada's.
  expect(await subjects('What are the latest commits in my shop?')).toHaveLength(14)
})

it.each([
  ['What have I been working on?', true],
  ['What have I been working on in the last week?', true],
  ['What did we ship last week?', true],
  ['When did I last commit?', true],
  ['When will my order ship?', false],
  ['What was I working on in Word last week?', false],
  ['What did we ship to customers last week?', false],
  ['When did we last commit to a lease?', false],
  ['Which orders did we ship last week?', false],
  ['Have I worked on the report recently?', false],
  ['When should I use git rebase, and when git merge?', false],
  ["What's the latest version of git?", false],
  ['When was the last audit?', false],
])('answers "%s" from the only open project: %s', async (text, isAnswered) => {
  // Uses the real createIdentifyProject with no records and no folder found by name, so the only
  // project it can give is the one open folder. "in Word" names a place that isn't a project and
  // gives null, while "in the last week" yields only "last", which is no name, and so falls
  // through to the open folder.
  const { home, root } = openShop()
  const identify = createIdentifyProject({
    recordInAsk: () => null,
    findFolder: async () => null,
    projectRootOf: (path) => path,
    openFolders: async () => [root],
    baseName: () => 'shop',
    isReadable: async () => true,
    githubRepo: async () => undefined,
  })
  const { status, project } = await answers(home, { openFolders: async () => [root], identify })(text)
  // What is unavailable without a project goes to the planner.
  expect(status === 'unavailable' && !project).toBe(!isAnswered)
})

it.each([
  ['What did Mara commit last in shop?', false],
  ['What has Mara shipped in shop since Friday?', false],
  ["What are Mara's latest commits in shop?", false],
  ['Who made the last commit in shop?', false],
  ['What have we shipped in shop since Friday?', true],
  ['When was the last commit in shop?', true],
  ["What are shop's latest commits?", true],
])('answers "%s" from the commits here: %s', async (text, isAnswered) => {
  // The project is found every time here, so the outcome depends on whom the ask is about. "Mara's
  // latest commits" is turned down, but "shop's latest commits" is not, since that is the project
  // itself.
  const { home, root } = openShop()
  const project = { id: 'shop', name: 'shop', path: root }
  const result = await answers(home, { identify: async () => ({ project, isNamed: true }) })(text)
  expect(result).toMatchObject(isAnswered ? { status: 'ok', project } : { status: 'unavailable' })
  // toMatchObject ignores extra keys, so a refusal that still carried a project would pass the
  // check above.
  expect('project' in result).toBe(isAnswered)
})

it('answers which audit was the last, and what its record does not show', async () => {
  const task = {
    id: 't',
    status: 'completed',
    projectPath: '/shop',
    title: '',
    goal: '',
    steps: [],
    updatedAt: '2026-05-01',
  }
  // Only the second task should win. The first is older, and the last two are newer but failed or
  // belong to another project, so dropping either filter would change the answer. Noon UTC keeps
  // May 2 the local date in nearly every time zone.
  const tasks = [
    { ...task, summary: 'A security audit of the cart.', updatedAt: '2026-04-01T00:00:00Z' },
    { ...task, summary: 'Ran npm audit.', updatedAt: '2026-05-02T12:00:00Z' },
    { ...task, summary: 'A full audit', status: 'failed', updatedAt: '2026-06-01T00:00:00Z' },
    { ...task, summary: 'A full audit', projectPath: '/blog', updatedAt: '2026-06-01T00:00:00Z' },
  ]
  const identify = async () => ({ project: { id: 's', name: 'shop', path: '/shop' }, isNamed: true })
  expect(
    (await answers('/', { tasks: () => tasks, identify })('when was the last audit of shop?')).answer,
  ).toBe(
    'The latest completed audit record I found for shop is a dependency audit, recorded May 2, 2026. This is evidence of a dependency scan, not the date of the last comprehensive code audit.',
  )
})

/**
 * `day` must be a single digit, since the zero before it is fixed. A merged pull request gets the
 * same moment for its update and its merge.
 */
const node = (number: number, day: number, merged = false) => {
  const at = `2026-06-0${day}T00:00:00Z`
  return { number, title: `PR ${number}`, createdAt: at, updatedAt: at, mergedAt: merged ? at : null }
}
/**
 * Four are open but the answer lists three, which brings out ", and more".
 */
const pullRequests = (hasNextPage: boolean, merged: object[]) => ({
  pullRequests: { nodes: [node(9, 9)] },
  recentMerged: { nodes: merged, pageInfo: { hasNextPage } },
  openPullRequests: { nodes: [node(9, 9), node(8, 8), node(7, 7), node(6, 6)], totalCount: 4 },
})

// In the sample case, #5 was merged on June 4 but updated on June 9, and there are more pages. One
// left out may have been updated on June 8 and merged on June 7, so the latest merge can't be
// proven.
it.each<[string, GhResult, object]>([
  [
    'all merges',
    {
      out: JSON.stringify({
        data: { repository: pullRequests(false, [node(5, 5, true), node(4, 4, true)]) },
      }),
    },
    {
      answer:
        'There are 4 open pull requests in ada/shop: #9 PR 9; #8 PR 8; #7 PR 7, and more. #9 was opened most recently; #5 was merged most recently.',
      limitations: [],
    },
  ],
  [
    'a sample of the merges',
    {
      out: JSON.stringify({
        data: {
          repository: pullRequests(true, [{ ...node(5, 4, true), updatedAt: '2026-06-09T00:00:00Z' }]),
        },
      }),
    },
    { answer: expect.stringContaining('#5 is the latest merge in the checked sample. I cannot establish') },
  ],
  [
    'an error',
    { out: '{"errors":[{}]}' },
    { status: 'unavailable', fallbackUrl: 'https://github.com/ada/shop/pulls' },
  ],
  [
    'no answer',
    { out: '', failure: 'timeout' },
    { answer: expect.stringContaining('did not answer in time') },
  ],
])('answers about pull requests from %s', async (_, reply, result) => {
  // Keeps whatever is logged on the way out of the test output.
  vi.spyOn(console, 'log').mockReturnValue()
  // A project with a repository but no folder is enough for questions about pull requests.
  const identify = async () => ({ project: { id: 's', name: 'shop', repo: 'ada/shop' }, isNamed: true })
  const ask = answers('/', { identify, runGh: async () => reply })
  expect(await ask('when was the last PR merged?')).toMatchObject(result)
})

it('tells a review of the bot from one that its quota has blocked', async () => {
  // The capitals check that the login is matched regardless of case.
  const author = { __typename: 'Bot', login: 'Greptile-Apps' }
  const reviews = { nodes: [{ author, body: 'Fine', submittedAt: '2026-06-01T00:00:00Z' }] }
  // Dated a day after the review, so a comment that counts becomes the latest activity.
  const said = (body: string, login = 'Greptile-Apps') => ({
    nodes: [{ author: { ...author, login }, body, createdAt: '2026-06-02T00:00:00Z' }],
  })
  const answerFor = async (comments: object) => {
    const data = { repository: { pullRequests: { nodes: [{ number: 3, comments, reviews }] } } }
    const identify = async () => ({ project: { id: 's', name: 'shop', repo: 'ada/shop' }, isNamed: true })
    const ask = answers('/', { identify, runGh: async () => ({ out: JSON.stringify({ data }) }) })
    return (await ask('did greptile review my last PR?')).answer
  }
  expect(await answerFor(said('You are out of credits'))).toMatch(/a quota block on PR #3\./)
  // A comment by another bot is skipped although it is newer, which leaves the review of June 1.
  expect(await answerFor(said('Looks good', 'another-bot'))).toMatch(/a review on PR #3\./)
})

/**
 * One record with the names of two folders: "shop-admin" has a folder of its own, while "Larkspur"
 * is only another name for /code/shop.
 */
const SHOP = {
  id: 'path:/code/shop',
  names: ['shop', 'shop-admin', 'Larkspur'],
  domains: [],
  analytics: [],
  folder: '/code/shop',
  provenance: [],
}

it.each([
  ['when was the last PR of ada/blog merged?', { project: { repo: 'ada/blog' }, isNamed: true }],
  [
    'show the last commits in garden',
    { project: { path: '/code/garden', repo: 'ada/garden' }, isNamed: true },
  ],
  ['when was the last PR opened/merged in ada/blog?', { project: { repo: 'ada/blog' }, isNamed: true }],
  ['which commits did I make on 12/24?', { project: { path: '/code/shop' }, isNamed: false }],
  ['when was the last PR merged on main?', { project: { path: '/code/shop' }, isNamed: false }],
  ['when was the last release of Node?', null],
  ['what changed in the latest iPhone release?', null],
  ['when did I last change my password?', null],
  // The record of shop has the name too, since both share a database.
  ['what changed in shop-admin?', { project: { path: '/code/shop-admin' }, isNamed: true }],
  ['what changed in larkspur?', { project: { path: '/code/shop' }, isNamed: true }],
])('identifies the project of "%s"', async (ask, found) => {
  // findFolder is asked for "shop admin" with a space, because names from a record arrive
  // normalized, and for "garden" as it stands in the ask. It doesn't know "larkspur", so that ask
  // falls back to the folder of the record.
  const identify = createIdentifyProject({
    recordInAsk: (text) => (/shop-admin|larkspur/.test(text) ? SHOP : null),
    findFolder: async (name) =>
      /^(?:garden|shop admin)$/.test(name) ? `/code/${name.replace(' ', '-')}` : null,
    // Both open folders lead to the root /code/shop and count as one project. Without this they
    // would be two, and the asks that name no project would come out as "ambiguous".
    projectRootOf: (path) => path.replace(/\/src$/, ''),
    openFolders: async () => ['/code/shop/src', '/code/shop'],
    baseName: (path) => path.split('/').at(-1)!,
    isReadable: async () => true,
    githubRepo: async (folder) => (folder.endsWith('garden') ? 'ada/garden' : undefined),
  })
  // Stands in for the caller's judgment of whether an ask is about code. The password and iPhone
  // asks yield no place name, so it is this flag being false that keeps them from the open
  // project.
  const identified = await identify(ask, /\b(?:commits|PR)\b/.test(ask))
  if (found) expect(identified).toMatchObject(found)
  else expect(identified).toBeNull()
})
