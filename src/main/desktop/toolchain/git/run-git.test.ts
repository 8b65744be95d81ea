/*
 * Runs the git runner over the real git in temporary repositories, most of which name programs of
 * their own, and checks that none of these starts. The proof is a file that such a program
 * creates: it must be missing after the runner's call. Several tests then make the same call as
 * the user, to show that the program would have started. That call has to come last, because
 * nothing removes the file again.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { createFetchOrigin } from './fetch-origin.ts'
import { createRepository, runGitOf, userGit, writeFiles } from './git.testing.ts'
import { GitError, RiskyRepositoryError } from './run-git.ts'

/** A repository whose settings name programs that leave the file "started". */
function hostileRepository() {
  // The attributes name a filter `spy`, but no command is set for it here. Tests that need the
  // filter add its settings themselves.
  const home = tempFolder()
  const { root, git } = createRepository(home, 'shop', {
    'a.txt': 'apples\n',
    '.gitattributes': '*.txt diff=spy filter=spy\n',
  })
  const started = join(home, 'started')
  // Git appends arguments to such a command. The closing `:` takes them and succeeds, so `touch`
  // sees only the one path.
  const spy = `touch ${started}; :`
  for (const key of ['core.fsmonitor', 'core.pager', 'diff.external', 'diff.spy.textconv', 'core.sshCommand'])
    git('config', key, spy)
  // "pears!" is as long as "apples", so the size of the file does not show git the change.
  writeFiles(root, { '.git/hooks/post-checkout': `#!/bin/sh\n${spy}\n`, 'a.txt': 'pears!\n' })
  git('config', 'core.hooksPath', '.git/hooks')
  return { home, root, git, started, spy, runGit: runGitOf(home) }
}

it.each([
  [['status', '--porcelain'], ' M a.txt\n'],
  [['diff', '--stat'], expect.stringContaining('a.txt | 2 +-')],
  [['log', '-p', '--format=%s'], expect.stringContaining('+apples')],
  [['checkout', '-q', 'HEAD'], ''],
])("starts none of a repository's programs with git %s", async (args, output) => {
  const { root, git, started, runGit } = hostileRepository()
  // With no filter command set, the check finds nothing to refuse and git does run. What keeps the
  // programs from starting here are the runner's fixed settings and options, such as
  // `--no-textconv`.
  expect(await runGit(root, args)).toEqual(output)
  expect(existsSync(started)).toBe(false)
  // The same call by the user does start one.
  git(...args)
  expect(existsSync(started)).toBe(true)
})

it('refuses a call that would run a filter of the repository, and can run it without filters', async () => {
  const { root, git, started, spy, runGit } = hostileRepository()
  for (const key of ['filter.spy.clean', 'filter.spy.process', 'filter.spy.required'])
    git('config', key, key.endsWith('required') ? 'true' : spy)
  await expect(runGit(root, ['status', '--porcelain'])).rejects.toThrow(
    /another program \(filter\.spy\.clean\)/,
  )
  // `log` reads only objects: its list in `STARTERS` is empty, so the filters do not matter to it.
  expect(await runGit(root, ['log', '-1', '--format=%s'])).toBe('Start\n')
  // Git fails when a required filter has no command, so this also needs `filter.spy.required` to
  // be turned off along with the commands.
  expect(await runGit(root, ['status', '--porcelain'], { withoutFilters: true })).toBe(' M a.txt\n')
  expect(existsSync(started)).toBe(false)
})

it('starts no filter for the files that git write-tree reads again', async () => {
  const { home, root, git, runGit } = hostileRepository()
  // A separate file, because the user's `git add` below may already start one of the other
  // programs, which create `started`.
  const started = join(home, 'filtered')
  // Git reads the files again that are as new as its index.
  const later = new Date(Date.now() + 10_000)
  utimesSync(join(root, 'a.txt'), later, later)
  git('add', 'a.txt')
  const index = readFileSync(join(root, '.git/index'))
  // Set only after `git add`, which would otherwise run the filter and create the file too early.
  git('config', 'filter.spy.clean', `touch ${started}; cat`)
  await expect(runGit(root, ['write-tree'])).rejects.toBeInstanceOf(RiskyRepositoryError)
  expect(await runGit(root, ['write-tree'], { withoutFilters: true })).toMatch(/^[\da-f]{40}\n$/)
  expect(existsSync(started)).toBe(false)
  // Puts the index back as it was before the runner's calls, so that the user's `write-tree` has
  // to read the file again too.
  writeFileSync(join(root, '.git/index'), index)
  git('write-tree')
  expect(existsSync(started)).toBe(true)
})

// The rows are refused for different reasons: `fetch` and `push` for `core.sshcommand`, `merge`
// for the `diff` settings, `log` because `--textconv` makes all patterns count, and `ls-remote`
// because a command that `STARTERS` does not list is checked against all of them as well.
it.each([
  ['fetch', 'origin'],
  ['push', 'origin'],
  ['pull', 'origin'],
  ['merge', 'main'],
  ['log', '--textconv', '-p'],
  ['ls-remote', 'origin'],
])('refuses git %s %s when the repository names a program for it', async (...args) => {
  const { root, git, started, runGit } = hostileRepository()
  git('remote', 'add', 'origin', 'ssh://example.invalid/shop.git')
  await expect(runGit(root, args)).rejects.toBeInstanceOf(RiskyRepositoryError)
  expect(existsSync(started)).toBe(false)
})

it('starts no program that a repository inside another one names', async () => {
  const { home, root: inner, started, spy, runGit } = hostileRepository()
  const root = join(home, 'outer')
  mkdirSync(root)
  const outer = userGit(home, root)
  renameSync(inner, join(root, 'inner'))
  outer('init', '-q')
  // Records `inner` in the index with mode 160000, by which the later calls find it and look into
  // its settings.
  await runGit(root, ['add', '-A'])
  // Of the same length, so that git has to compare the content.
  const change = () => writeFileSync(join(root, 'inner/a.txt'), 'grapes\n')
  change()
  await runGit(root, ['add', '-A'])
  expect(existsSync(started)).toBe(false)
  // Set in the inner repository only, so the refusal below has to come from `innerFilters`.
  outer('-C', 'inner', 'config', 'filter.spy.clean', spy)
  change()
  await expect(runGit(root, ['add', '-A'])).rejects.toBeInstanceOf(RiskyRepositoryError)
  await runGit(root, ['add', '-A'], { withoutFilters: true })
  expect(existsSync(started)).toBe(false)
  outer('add', '-A')
  expect(existsSync(started)).toBe(true)
})

it("rejects with git's own message", async () => {
  const { root, runGit } = hostileRepository()
  await expect(runGit(root, ['rev-parse', '--verify', 'missing'])).rejects.toThrow(
    new GitError('fatal: Needed a single revision'),
  )
})

it('fetches one branch without moving the remote branches of the user', async () => {
  const home = tempFolder()
  const runGit = runGitOf(home)
  const shared = createRepository(home, 'shared', { 'a.txt': 'apples\n' })
  const { root, git } = createRepository(home, 'shop', { 'a.txt': 'apples\n' })
  git('remote', 'add', 'origin', shared.root)
  git('fetch', '-q', 'origin')
  const known = git('rev-parse', 'origin/main')
  // Puts the shared repository one commit ahead, so that FETCH_HEAD and `origin/main` have to
  // differ after the fetch.
  shared.git('commit', '-q', '--allow-empty', '-m', 'Next')
  const fetchOrigin = createFetchOrigin(runGit, {})
  expect(await fetchOrigin(root, { branch: 'main', timeoutMs: 10_000 })).toBe(true)
  expect(git('rev-parse', 'FETCH_HEAD')).toBe(shared.git('rev-parse', 'HEAD'))
  expect(git('rev-parse', 'origin/main')).toBe(known)
  expect(await fetchOrigin(root, { branch: 'missing', timeoutMs: 10_000 })).toBe(false)
})
