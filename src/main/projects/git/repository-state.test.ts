/*
 * Checks the reading of repository state from the choice of the folder to the finished result,
 * with git commands run on repositories in a temporary folder. The git reads, the root finder, the
 * latest commit and the state reader are the real ones, while guards, project search and recorded
 * activity are simple substitutes. Each test builds its own set and then changes the repositories,
 * the found projects or the access between reads.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { basename, join, posix } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createFetchOrigin } from '../../desktop/toolchain/git/fetch-origin.ts'
import { createRepository, runGitOf, userGit, writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { GitError, type RunGit } from '../../desktop/toolchain/git/run-git.ts'
import { createNamedProjects } from '../registry/named-projects.ts'
import type { FoundProject } from '../registry/project-names.ts'
import { createGitReads } from './git-reads.ts'
import { createLatestCommit } from './latest-commit.ts'
import { createRepositoryRoot } from './repository-root.ts'
import { createRepositoryState } from './repository-state.ts'

function setUp() {
  const home = tempFolder()
  const shop = createRepository(home, 'shop', { 'a.txt': 'apples\n' })
  const theirs = join(home, 'theirs')
  const git = runGitOf(home)
  const runGit: RunGit = async (cwd, ...given) => {
    // Imitates git's refusal of a folder that another user owns, without needing a second account.
    if (cwd === theirs) throw new GitError(`fatal: detected dubious ownership in repository at '${cwd}'`)
    return git(cwd, ...given)
  }
  const reads = createGitReads(runGit, home)
  const os = { name: 'linux', homeFolder: home, path: posix } as const
  const documents = join(home, 'Documents')
  // The search and the list of repositories both read this one array at each call, so tests change
  // it in place.
  const found: FoundProject[] = []
  // An object, so that a test can grant access later and the guard sees it at its next call.
  const access = { isGranted: false }
  const findRoot = createRepositoryRoot({
    os,
    reads,
    guarded: {
      folderOf: (path) => (path.startsWith(documents) ? documents : ''),
      isGranted: async () => access.isGranted,
      list: () => [documents],
      requestLine: (folders) => `I need access to ${folders.map((folder) => basename(folder)).join()}.`,
    },
    isBlockedPath: (path) => path.startsWith(join(home, 'private')),
    repositories: async () => found.map(({ projectPath }) => projectPath),
    namedProjects: createNamedProjects({
      os,
      isBlockedPath: (path) => path.startsWith(join(home, 'private')),
      recorded: async () => [],
      search: async () => found,
      lastActivity: async () => 0,
    }),
  })
  // Wrapped, not replaced: the fetch still happens, and its calls can be counted.
  const fetchOrigin = vi.fn(createFetchOrigin(runGit, {}))
  // Far longer than the default of 4 seconds, so that a slow machine does not turn "fresh" into
  // "stale".
  const latestCommit = createLatestCommit({ reads, fetchOrigin, fetchWaitMs: 20_000 })
  const read = createRepositoryState({ os, reads, findRoot, latestCommit, userData: join(home, 'data') })
  const project = (path: string): FoundProject => ({
    projectPath: join(home, path),
    projectName: basename(path),
  })
  return { home, ...shop, found, access, read, fetchOrigin, latestCommit, project }
}

it("tells a repository's branches, changes, worktrees and distance to its origin", async () => {
  const { home, root, git, read } = setUp()
  git('clone', '-q', '--bare', root, join(home, 'origin.git'))
  git('remote', 'add', 'origin', join(home, 'origin.git'))
  // Creates origin/main here, which the next command needs as its upstream.
  git('fetch', '-q')
  git('branch', '-q', '-u', 'origin/main')
  // This branch and the agent's one stay at the first commit, which main contains, so both count
  // as merged.
  git('branch', 'merged')
  git('branch', 'claude/fix-login')
  git('worktree', 'add', '-q', '-b', 'wip', join(home, 'wip tree'))
  // Lies under the `userData` folder given in `setUp`, so it must be missing from the expected
  // worktrees.
  git('worktree', 'add', '-q', '--detach', join(home, 'data/tasks/1/checkout'))
  // Gives wip a commit that main lacks; without it the branch would count as merged too.
  userGit(home, join(home, 'wip tree'))('commit', '-q', '--allow-empty', '-m', 'Try')
  // Puts main one commit ahead of its upstream. Of the message, only the first line may appear as
  // the subject.
  git('commit', '-q', '--allow-empty', '-m', 'Say "hello"\n\nand more')
  // One new file and one changed file. Git by default escapes letters such as "Ü" in paths, and
  // the name must still arrive readable.
  writeFiles(root, { 'Übung.txt': 'new', 'a.txt': 'pears\n' })

  // The first two folders yield no root and are passed over, so the third one is the answer.
  const state = await read({ remote: true }, ['relative', join(home, 'missing'), root])
  expect(state).toMatchObject({
    ok: true,
    projectName: 'shop',
    root,
    via: 'work-context',
    current: 'main',
    upstream: 'origin/main',
    ahead: 1,
    behind: 0,
    commits: [{ subject: 'Say "hello"', author: 'Ada' }, { subject: 'Start' }],
    changes: [{ path: 'a.txt' }, { path: 'Übung.txt' }],
    remoteBranches: [{ name: 'origin/main', isRemote: true, merged: false }],
    worktrees: [
      { path: root, branch: 'main' },
      { path: join(home, 'wip tree'), branch: 'wip' },
    ],
    statusSkipped: false,
  })
  const branches = state.ok ? state.branches : []
  // The columns are name, agent, merged and active. The base branch is not reported as merged into
  // itself, and a merged branch is not active however recent it is.
  expect(branches.map(({ name, agent, merged, active }) => [name, agent, merged, active])).toEqual([
    ['claude/fix-login', true, true, false],
    ['main', false, false, true],
    ['merged', false, true, false],
    ['wip', false, false, true],
  ])
  // The name matches despite its capital letter. Two commits are expected, "Try" and the first
  // one, so the log follows `ref` and not the checked out main.
  expect(await read({ project: 'Shop', ref: 'wip' }, [root])).toMatchObject({
    commits: [{ subject: 'Try' }, {}],
  })
})

it('leaves the changes unread when git would run a program of the repository for them', async () => {
  const { root, git, read } = setUp()
  // A clean filter is a command that git may run on file contents while it looks for changes. The
  // commits can be read without it, so they are still expected.
  git('config', 'filter.evil.clean', 'touch started')
  expect(await read({}, [root])).toMatchObject({ ok: true, changes: [], statusSkipped: true, commits: [{}] })
})

it('says why no repository was read', async () => {
  const { home, found, access, read, project } = setUp()
  // Folds success and failure into one string: the root, or the reason with its sentence.
  const reasonOf = async (name: string, open: string[] = []) => {
    const answer = await read({ project: name }, open)
    return answer.ok ? answer.root : `${answer.reason}: ${answer.line}`
  }
  // One character more than the 60 that are allowed.
  expect(await reasonOf('x'.repeat(61))).toMatch(/^bad-request/)
  // Git would take a name with a leading dash for an option, so it is refused before any
  // repository is looked for.
  expect(await read({ ref: '--output=x' }, [])).toMatchObject({ reason: 'bad-request' })
  expect(await reasonOf('')).toMatch(/^no-project/)
  // Nothing was found, but Documents is closed and could hold the project, so access is asked for
  // instead of "not-found".
  expect(await reasonOf('notes')).toBe('folder-access: I need access to Documents.')

  mkdirSync(join(home, 'notes'))
  found.push(project('notes'))
  expect(await reasonOf('')).toBe("no-project: I'm not sure which project you mean. I found notes.")
  // The extra "the" does not keep the name from matching. The folder exists but was never made a
  // repository.
  expect(await reasonOf('the notes')).toMatch(/^not-repo: I found notes, but/)
  mkdirSync(join(home, 'theirs'))
  found.splice(0, 1, project('theirs'))
  expect(await reasonOf('theirs')).toMatch(/^git-failed: .*theirs belongs to/)
  // Now the project is known, and the guard is met while its folder is tried, not after an empty
  // search.
  createRepository(home, 'Documents/Lager', {})
  found.splice(0, 1, project('Documents/Lager'))
  expect(await reasonOf('lager')).toBe('folder-access: I need access to Documents.')
  access.isGranted = true
  // The same question succeeds without a new `setUp`, since the grant is asked for again at each
  // call.
  expect(await reasonOf('lager')).toBe(join(home, 'Documents/Lager'))
  // With Documents open, nothing is left that could hide the project, so the plain "not-found" is
  // right.
  expect(await reasonOf('pears')).toBe("not-found: I couldn't find a project called pears.")

  createRepository(home, 'private/pins', {})
  // A blocked repository stays unmentioned, even when it is open and asked for by its exact name.
  expect(await reasonOf('pins', [join(home, 'private/pins')])).toMatch(/^not-found/)
  userGit(home, home)('init', '-q')
  // The home folder is a repository from here on, but a plain folder inside it must not be
  // answered with that one. Only opening the home folder itself leads to the refusal below.
  expect(await reasonOf('', [join(home, 'notes')])).toMatch(/^no-project/)
  expect(await reasonOf('', [home])).toMatch(/^refused/)
})

it('finds the newest commit at the origin with one fetch for all worktrees', async () => {
  const { home, root, git, latestCommit, fetchOrigin } = setUp()
  // Without an origin there is nothing to fetch, so this call does not add to the count at the
  // end.
  expect(await latestCommit(root)).toMatchObject({ subject: 'Start', branch: 'main', freshness: 'local' })
  const shared = createRepository(home, 'shared', { 'b.txt': 'b' })
  git('remote', 'add', 'origin', shared.root)
  // Leaves no branch checked out, which is why `checkout.branch` is expected to be empty.
  git('checkout', '-q', '--detach')
  // Git keeps whole seconds, and at equal times a local branch wins over a remote one. A time 100
  // seconds ahead makes "Next" clearly the newest.
  const later = { GIT_COMMITTER_DATE: `${Math.floor(Date.now() / 1000) + 100} +0000` }
  writeFileSync(join(shared.root, 'b.txt'), 'c')
  userGit(home, shared.root, later)('commit', '-qam', 'Next')
  git('worktree', 'add', '-q', '--detach', join(home, 'second'))

  const latest = await latestCommit(root)
  expect(latest).toMatchObject({
    subject: 'Next',
    branch: 'origin/main',
    freshness: 'fresh',
    checkout: { branch: '', sha: git('rev-parse', 'HEAD').trim() },
  })
  // The second worktree shares the repository's common folder, and with it the fetch made moments
  // ago.
  expect(await latestCommit(join(home, 'second'))).toEqual(latest)
  expect(fetchOrigin).toHaveBeenCalledTimes(1)
})

it('prefers the upstream to a branch that is behind it, also when its commit has an earlier time', async () => {
  const { home, root, git, latestCommit } = setUp()
  const shared = join(home, 'shared.git')
  git('clone', '-q', '--bare', root, shared)
  git('remote', 'add', 'origin', shared)
  git('fetch', '-q')
  git('branch', '-q', '-u', 'origin/main')
  git('clone', '-q', shared, join(home, 'laptop'))
  // By time alone the local "Start" would win, being 100 seconds newer. "Next" is found because a
  // branch that is behind and not ahead is left out in favour of its upstream.
  const earlier = { GIT_COMMITTER_DATE: `${Math.floor(Date.now() / 1000) - 100} +0000` }
  const onLaptop = userGit(home, join(home, 'laptop'), earlier)
  onLaptop('commit', '-q', '--allow-empty', '-m', 'Next')
  onLaptop('push', '-q')
  expect(await latestCommit(root)).toMatchObject({ subject: 'Next', branch: 'origin/main' })
})

it('says that a commit is old news while the origin cannot be reached', async () => {
  const { home, root, git, latestCommit } = setUp()
  // Nothing exists at this address yet, so the fetch fails and the local commit is told as stale.
  git('remote', 'add', 'origin', join(home, 'away.git'))
  expect(await latestCommit(root)).toMatchObject({ subject: 'Start', freshness: 'stale' })
  git('clone', '-q', '--bare', root, join(home, 'away.git'))
  // A failed fetch is forgotten at once. If it were kept like a good one, this second ask would
  // still be stale for up to a minute.
  expect(await latestCommit(root)).toMatchObject({ subject: 'Start', freshness: 'fresh' })
})
