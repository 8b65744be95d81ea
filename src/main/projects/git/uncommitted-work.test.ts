/*
 * Runs the uncommitted-work scan on real git repositories in a temporary home folder. Besides two
 * plain repositories there are one that is blocked, one in a folder without access, and the home
 * folder itself, so the single test covers what is left out as well as what is counted.
 */
import { mkdirSync } from 'node:fs'
import { join, posix } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createRepository, runGitOf, userGit, writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { createRepositorySearch } from '../registry/repository-search.ts'
import { createUncommittedScan } from './uncommitted-work.ts'

it('counts the uncommitted files of every readable repository once', async () => {
  const home = tempFolder()
  const [shop, blog] = ['code/shop', 'code/sites/blog', 'code/private', 'Documents/thesis'].map((path) =>
    createRepository(home, path, { 'a.txt': 'a' }),
  )
  // The changed `a.txt` and the untracked folder `new/` give one line of status each, hence the 2
  // expected below.
  writeFiles(shop!.root, { 'a.txt': 'b', 'new/b.txt': 'b' })
  writeFiles(join(home, 'code/private'), { 'a.txt': 'b' })
  userGit(home, home)('init', '-q')
  mkdirSync(join(home, 'notes'))
  const documents = join(home, 'Documents')
  const scan = createUncommittedScan(
    runGitOf(home),
    home,
    createRepositorySearch({
      os: { name: 'linux', path: posix },
      guarded: {
        folderOf: (path) => (path.startsWith(documents) ? documents : ''),
        isGranted: async () => false,
        list: () => [documents],
        requestLine: () => 'I need access to Documents.',
      },
      isBlockedPath: (path) => path.includes('private'),
      roots: () => [documents, join(home, 'code')],
      budgetMs: 60_000,
    }),
  )
  // `new` resolves to the root of `shop`, which the search finds too, so it must not count twice.
  // `notes` lies only in the home repository, which the ceiling keeps git from reaching.
  const { repositories, accessLine } = await scan([join(shop!.root, 'new'), join(home, 'notes'), home])
  expect(repositories).toHaveLength(2)
  expect(repositories).toEqual(
    expect.arrayContaining([
      { root: shop!.root, files: 2 },
      { root: blog!.root, files: 0 },
    ]),
  )
  expect(accessLine).toBe('I need access to Documents.')
})
