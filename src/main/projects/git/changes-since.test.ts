/*
 * Runs `createChangesSince` against real repositories in a temporary home folder. `setUp` wraps
 * the git runner in a spy and replaces the clock, so tests can count git calls and let a cached
 * reading age without waiting.
 */
import { mkdirSync, symlinkSync } from 'node:fs'
import { join, posix } from 'node:path'
import { expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createRepository, runGitOf, writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { createChangesSince } from './changes-since.ts'

/**
 * The long default lets a test wait for the real reading; 0 makes the fallback answer come at
 * once.
 */
function setUp(answerWaitMs = 60_000) {
  const home = tempFolder()
  const shop = createRepository(home, 'shop', { 'a.txt': 'a\nb\nc\nd\n' })
  const base = shop.git('rev-parse', 'HEAD').trim()
  // The second commit touches three files but adds one line: the picture has no line counts, the
  // rename changes nothing, and `b.txt` brings the single insertion. The double space in its
  // subject must come out as one.
  writeFiles(shop.root, { 'logo.png': 'a\0', 'b.txt': 'b\n' })
  shop.git('mv', 'a.txt', 'a "new" name.txt')
  shop.git('add', '-A')
  shop.git('commit', '-q', '-m', 'Rename  a')
  // Left uncommitted, so it counts as the one dirty file and not as a changed file.
  writeFiles(shop.root, { 'unsaved.txt': '' })
  const clock = { now: 0 }
  const runGit = vi.fn(runGitOf(home))
  const { getGitSince } = createChangesSince({
    os: { name: 'linux', path: posix, homeFolder: home },
    runGit,
    answerWaitMs,
    now: () => clock.now,
    guarded: {
      // Every path with "Documents" in it falls under a guard that is never granted; the empty
      // string means that no guard applies.
      folderOf: (path) => (path.includes('Documents') ? join(home, 'Documents') : ''),
      isGranted: async () => false,
    },
    isBlockedPath: () => false,
  })
  return { home, ...shop, base, clock, runGit, getGitSince }
}

it('tells the commits and files since a commit', async () => {
  const { root, base, git, getGitSince } = setUp()
  git('remote', 'add', 'backup', '/backup/shop.git')
  const changes = {
    ok: true,
    hasRemote: true,
    branch: 'main',
    dirtyFiles: 1,
    commits: [{ subject: 'Rename a', files: 3, insertions: 1, deletions: 0 }],
    changedFiles: ['a "new" name.txt', 'b.txt', 'logo.png'],
  }
  // The id is given in capitals and with spaces around it, which must not keep it from being
  // found.
  expect(await getGitSince(root, ` ${base.toUpperCase()} `)).toMatchObject({
    ...changes,
    unknownBase: false,
    ahead: 1,
  })
  // The first is well formed but names no commit, `HEAD` is not an id, and 7 is too short for one.
  // All three fall back to the whole history.
  for (const unknown of ['f'.repeat(40), 'HEAD', 7])
    expect(await getGitSince(root, unknown)).toMatchObject({
      unknownBase: true,
      ahead: 0,
      commits: [{ subject: 'Rename a' }, { subject: 'Start' }],
    })
})

it('names the author of a commit that the user did not write', async () => {
  const { root, git, getGitSince } = setUp()
  git('config', 'user.name', 'Ada')
  git('commit', '-q', '--allow-empty', '--author', 'Mara <mara@example.com>', '-m', 'Theirs')
  const { commits } = await getGitSince(root)
  // Matching either name or email makes a commit the user's own, so only Mara's, which shares
  // neither, gets an `otherAuthor`.
  expect(commits.map(({ otherAuthor }) => otherAuthor)).toEqual(['Mara', undefined, undefined])
})

it('reads nothing outside the home folder or in a guarded one', async () => {
  const { home, runGit, getGitSince } = setUp()
  const outside = createRepository(tempFolder(), 'other', {})
  symlinkSync(outside.root, join(home, 'link'))
  mkdirSync(join(home, 'Documents/thesis'), { recursive: true })
  // The link lies in the home folder but leads out of it, so only its resolved path gives it away.
  for (const path of [
    outside.root,
    join(home, 'link'),
    join(home, 'Documents/thesis'),
    join(home, 'none'),
    7,
  ])
    expect(await getGitSince(path)).toMatchObject({ ok: false, commits: [] })
  // The refusal has to come before git is started in the folder.
  expect(runGit).not.toHaveBeenCalled()
})

it('shares a reading for a while, and answers with the last one while a slow one runs', async () => {
  const { root, clock, runGit, getGitSince } = setUp()
  const [first, second] = await Promise.all([getGitSince(root), getGitSince(root)])
  // Identity, not equality: both calls must get the result of one reading.
  expect(second).toBe(first)
  const calls = runGit.mock.calls.length
  expect(await getGitSince(root)).toBe(first)
  expect(runGit).toHaveBeenCalledTimes(calls)
  // Well past the 15 seconds for which a reading stays fresh.
  clock.now += 60_000
  expect(await getGitSince(root)).not.toBe(first)

  const slow = setUp(0)
  // With git never answering and no earlier reading to fall back on, the empty answer is all that
  // is left.
  slow.runGit.mockReturnValue(new Promise(() => {}))
  expect(await slow.getGitSince(slow.root)).toMatchObject({ ok: false })
})
