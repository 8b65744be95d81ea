/*
 * Checks how repositories are found, merged, ranked and summarised for the day's plan, against
 * repositories that git commands build in a temporary home folder. Each test calls setUp for its
 * own home, creates repositories there, then passes folder lists to gather, which runs
 * gatherPlanDayProjects with summarizeRepo as its reader. The time limits are generous unless a
 * test shortens one.
 */
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { createRepository, runGitOf, userGit } from '../../../desktop/toolchain/git/git.testing.ts'
import { createGitReads } from '../../../projects/git/git-reads.ts'
import { gatherPlanDayProjects, type PlanDayProjectsDeps } from './gather-projects.ts'
import { type FoundRepository, summarizeRepo } from './project-summary.ts'

const DAY_MS = 86_400_000
/** A busy machine must fail no test. */
const PATIENT = { deadline: 60_000, folderList: 60_000, identity: 60_000, project: 60_000 }

/**
 * Folders under Documents are guarded and never granted, and those under private are blocked. What
 * a test passes to gather is spread last, so it can replace any of these dependencies.
 */
function setUp() {
  const home = tempFolder()
  const reads = createGitReads(runGitOf(home), home)
  const documents = join(home, 'Documents')
  const read = vi.fn((repository: FoundRepository, now: number) => summarizeRepo(reads, repository, now))
  const gather = (given: Partial<PlanDayProjectsDeps> & { open?: string[]; known?: string[] }) =>
    gatherPlanDayProjects({
      homeFolder: home,
      workContextPaths: async () => given.open ?? [],
      knownPaths: () => given.known ?? [],
      guarded: {
        // An empty string means unguarded: it is falsy, so isGranted is not asked.
        folderOf: (path) => (path.startsWith(documents) ? documents : ''),
        isGranted: async () => false,
      },
      isBlockedPath: (path) => path.startsWith(join(home, 'private')),
      read,
      limits: PATIENT,
      ...given,
    })
  return { home, gather, read }
}

/** The variables that date a commit some days ago. */
function daysAgo(days: number) {
  // Git stores an author date and a committer date, so both are set to make the commit old by
  // either.
  const date = new Date(Date.now() - days * DAY_MS).toISOString()
  return { GIT_AUTHOR_DATE: date, GIT_COMMITTER_DATE: date }
}

it('lists each repository once, with what is unfinished in it', async () => {
  const { home, gather } = setUp()
  const shop = createRepository(home, 'shop', { 'a.txt': 'a', 'src/b.txt': 'b' })
  shop.git('remote', 'add', 'origin', 'git@github.com:ada/shop.git')
  shop.git('branch', 'checkout-flow')
  userGit(home, shop.root)('switch', '-q', 'checkout-flow')
  // Gives the branch a commit that main lacks. Without one it would count as merged and drop out
  // of activeBranches.
  shop.git('commit', '-q', '--allow-empty', '-m', 'Add the form')
  shop.git('switch', '-q', 'main')
  shop.git('worktree', 'add', '-q', '-b', 'wip', join(home, 'shop-wip'))
  // The hidden .agent folder above worktrees makes isAgentCheckout match, which keeps this one out
  // of otherCheckouts.
  shop.git('worktree', 'add', '-q', '-b', 'agent-1', join(home, 'shop/.agent/worktrees/one'))
  const blog = createRepository(home, 'blog', {})

  const { projects, scanned } = await gather({
    open: [join(shop.root, 'src'), home],
    known: [blog.root, join(home, 'shop-wip'), shop.root, join(home, 'shop/.agent/worktrees/one')],
  })
  // Folders are counted before they are merged by repository: four of the six lead to shop, one is
  // blog and one is the home folder.
  expect(scanned).toBe(6)
  expect(projects).toMatchObject([
    {
      projectId: `path:${shop.root}`,
      repoSlug: 'ada/shop',
      branch: 'main',
      activeBranches: ['checkout-flow'],
      otherCheckouts: [{ name: 'shop-wip', branch: 'wip' }],
      inWorkContext: true,
    },
    { projectName: 'blog', inWorkContext: false, otherCheckouts: [] },
  ])
})

it('leaves out guarded, blocked, forgotten and slow projects', async () => {
  const { home, gather, read } = setUp()
  const [guarded, blocked, old] = ['Documents/tax', 'private/diary', 'old'].map(
    (name) => createRepository(home, name, {}).root,
  )
  // 90 days is past both the 14-day limit and the 60-day limit for unfinished work.
  userGit(home, old!, daysAgo(90))('commit', '-q', '--amend', '--allow-empty', '-m', 'Start')
  expect(await gather({ known: [guarded!, blocked!, old!] })).toEqual({
    projects: [],
    scanned: 3,
    timedOut: 0,
  })
  // The guarded and blocked folders are dropped before any read; the old one is read, then dropped
  // for its age.
  expect(read.mock.calls.map(([{ root }]) => root)).toEqual([old])
  const never = () => new Promise<never>(() => {})
  const limits = { ...PATIENT, project: 1 }
  expect(await gather({ known: [old!], read: never, limits })).toMatchObject({ projects: [], timedOut: 1 })
})

it('lists a project whose changes are too many to read', async () => {
  const { home, gather } = setUp()
  const { root } = createRepository(home, 'shop', {})
  // Null is no array, so summarizeRepo sets statusSkipped instead of failing.
  const reads = { ...createGitReads(runGitOf(home), home), changes: async () => null }
  const read: PlanDayProjectsDeps['read'] = (repository, now) => summarizeRepo(reads, repository, now)
  const { projects } = await gather({ known: [root], read })
  expect(projects).toMatchObject([{ projectName: 'shop', branch: 'main', statusSkipped: true }])
})

it('looks at 60 folders, the open ones first', async () => {
  const { home, gather } = setUp()
  const { root } = createRepository(home, 'shop', {})
  const others = Array.from({ length: 60 }, (_, n) => join(home, `${n}`))
  // With 61 known folders, shop is last and falls outside the limit of 60.
  expect(await gather({ known: [...others, root] })).toMatchObject({ projects: [], scanned: 60 })
  expect(await gather({ open: [root], known: others })).toMatchObject({
    projects: [{ projectName: 'shop' }],
  })
})

it('counts a submodule as its project', async () => {
  const { home, gather } = setUp()
  const library = createRepository(home, 'library', { 'a.txt': 'a' })
  const app = createRepository(home, 'app', {})
  // Git refuses by default to clone a submodule from a local path, so this one command allows it.
  app.git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', library.root, 'vendor/library')
  const { projects } = await gather({ open: [join(app.root, 'vendor/library')] })
  expect(projects.map(({ root }) => root)).toEqual([app.root])
})
