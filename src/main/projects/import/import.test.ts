/*
 * Checks importing end to end on practice folders on the disk: zip files, plain folders, linked
 * worktrees and clones go in, and the tests look at the result object, the files and the git
 * history that come out. Each test that touches the disk calls setUp for a home folder and an
 * importer, with Documents as the destination that needs permission. The last tests cover the
 * parsing of GitHub addresses, folder names, and the search for repositories stuck in a merge,
 * which runs on the same kind of practice home.
 */
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { basename, join, posix } from 'node:path'
import { expect, it } from 'vitest'
import { createRepository, runGitOf, userGit, writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { zipOf } from '../../updates/updates.testing.ts'
import { createPractice } from '../doctor/doctor.testing.ts'
import { createConflictScan } from '../doctor/stuck-repositories.ts'
import { createRepositorySearch } from '../registry/repository-search.ts'
import { githubSource } from './github-source.ts'
import { createImporter, safeName } from './import-project.ts'

function setUp() {
  const { home, doctor } = createPractice()
  const into = join(home, 'Documents')
  // An object rather than a plain boolean, so that a test can withdraw the permission after the
  // importer has been built.
  const access = { isGranted: true }
  const guarded = {
    // Documents is the one guarded folder here; an empty string means that a path needs no
    // permission.
    folderOf: (path: string) => (path.startsWith(into) ? into : ''),
    isGranted: async () => access.isGranted,
    list: () => [into],
    requestLine: (folders: readonly string[]) =>
      `I need access to ${folders.map((each) => basename(each)).join()}.`,
  }
  const os = { name: 'linux', path: posix } as const
  const isBlockedPath = (path: string) => path.startsWith(join(home, 'private'))
  const importProject = createImporter({
    os,
    runGit: runGitOf(home),
    env: {},
    doctor,
    guarded,
    isBlockedPath,
  })
  // Runs in Documents, which does not exist at first: a test has to create it, or import something
  // into it, before it calls this.
  const git = (...args: string[]) => userGit(home, into)(...args)
  const zip = (name: string, files: Record<string, string>) => {
    writeFileSync(join(home, name), zipOf(files))
    return join(home, name)
  }
  return { home, into, access, doctor, guarded, os, isBlockedPath, git, zip, importProject }
}

it('unpacks a zip file into a repository, without its secret file in the checkpoint', async () => {
  const { into, git, zip, importProject } = setUp()
  // The project takes its name from the zip file, and the single folder around the content,
  // my-site-main, is dropped: index.html ends up directly in My Site.
  const source = zip('My Site.zip', {
    'my-site-main/index.html': '<h1>Hi</h1>',
    'my-site-main/.env': 'KEY=1',
    'my-site-main/.bolt/config.json': '{}',
    '__MACOSX/._x': '',
  })
  const path = join(into, 'My Site')
  expect(await importProject({ source, into })).toMatchObject({
    path,
    gitInitialized: true,
    checkpointed: true,
    message:
      'I brought My Site onto this Mac and started tracking it with git and saved a first checkpoint. It looks like a bolt project.',
  })
  // The secret file is missing from the list and a .gitignore that the zip did not hold has joined
  // it, while .env itself stays on the disk.
  expect(git('-C', path, 'ls-files')).toBe('.bolt/config.json\n.gitignore\nindex.html\n')
  expect(readFileSync(join(path, '.env'), 'utf8')).toBe('KEY=1')
  expect(git('-C', path, 'log', '--format=%s')).toBe('Imported My Site into Jarn\n')
  // The same zip again finds its folder taken. The import is refused, and neither overwrites the
  // folder nor picks another name.
  expect(await importProject({ source, into })).toMatchObject({ ok: false, error: 'exists', path })
})

it.each([
  ['core.fsmonitor', 'core.fsmonitor'],
  ['filter.spy.clean', 'filter.spy.clean'],
  ['core.worktree', 'core.worktree'],
])(
  'imports a repository whose setting %s names something outside, and leaves its git alone',
  async (key, named) => {
    const { home, into, git, importProject } = setUp()
    const { root, git: own } = createRepository(home, 'odd', {
      'a.txt': 'a',
      '.gitattributes': '*.txt filter=spy',
    })
    writeFiles(root, { 'b.txt': 'b' })
    // For the first two settings the value is a shell command that leaves a file behind as proof
    // that git ran it. The closing ;: passes whatever arguments git appends to a command that does
    // nothing.
    own('config', key, key === 'core.worktree' ? home : `touch ${join(home, 'started')};:`)
    const result = await importProject({ source: root, into })
    expect(result).toMatchObject({ ok: true, checkpointed: false, message: expect.stringContaining(named) })
    expect(existsSync(join(home, 'started'))).toBe(false)
    // Names the git folder directly, and finds only the commit that was there before the import,
    // so no checkpoint was added.
    expect(git('--git-dir', join(into, 'odd/.git'), 'log', '--format=%s')).toBe('Start\n')
  },
)

it('commits neither the repository around the projects folder nor the one that a copied worktree belongs to', async () => {
  const { home, into, git, importProject } = setUp()
  mkdirSync(into)
  // Makes Documents itself a repository, so git run in a subfolder without its own .git would find
  // this one and commit there.
  git('init', '-q')
  const site = join(home, 'site')
  writeFiles(site, { 'a.txt': 'a' })
  expect(await importProject({ source: site, into })).toMatchObject({
    gitInitialized: true,
    checkpointed: true,
  })
  // The checkpoint went into the new repository of the site, because the one around it still has
  // no commit.
  expect(() => git('log')).toThrow(/does not have any commits/)

  const shop = createRepository(home, 'shop2', { 'a.txt': 'a' })
  const tree = join(home, 'tree')
  // A linked worktree has a .git file that points back to the repository of shop2. A commit made
  // in a copy of the folder would therefore land on the branch wip of the original.
  shop.git('worktree', 'add', '-q', '-b', 'wip', tree)
  writeFiles(tree, { 'new.txt': '' })
  expect(await importProject({ source: tree, into })).toMatchObject({ ok: true, checkpointed: false })
  expect(shop.git('log', '--format=%s', 'wip')).toBe('Start\n')
})

it('copies a folder in which a program listens on a socket', async () => {
  const { home, into, importProject } = setUp()
  const source = join(home, 'site')
  writeFiles(source, { 'a.txt': 'a' })
  const server = createServer().listen(join(source, 'watch.ipc'))
  // The socket appears in the folder only once the server listens, so the import has to wait for
  // that.
  await once(server, 'listening')
  expect(await importProject({ source, into })).toMatchObject({ ok: true, checkpointed: true })
  server.close()
})

it('refuses what is no project, unsafe paths and closed folders, and leaves nothing behind', async () => {
  const { home, into, access, zip, importProject } = setUp()
  writeFileSync(join(home, 'a.txt'), '')
  // The blocked path does not exist either, yet it gives bad-source and not missing-source, so
  // blocking is checked first. The last zip holds a good entry before the bad one, to show that a
  // half-unpacked folder is removed again.
  for (const [source, error] of [
    [join(home, 'a.txt'), 'not-importable'],
    [join(home, 'none.zip'), 'missing-source'],
    [join(home, 'private/x'), 'bad-source'],
    ['shop', 'bad-source'],
    [
      zip('evil.zip', { 'a/ok.txt': '', '../evil.txt': '' }),
      expect.stringContaining('invalid relative path'),
    ],
  ])
    expect(await importProject({ source: source as string, into })).toMatchObject({ ok: false, error })
  expect(existsSync(join(into, 'evil'))).toBe(false)
  expect(existsSync(join(home, 'evil.txt'))).toBe(false)
  // From here the destination is closed. The source lies outside Documents, so the message can
  // only be about the folder to write into.
  access.isGranted = false
  expect(await importProject({ source: join(home, 'shop'), into })).toMatchObject({
    error: 'folder-access',
    message: 'I need access to Documents.',
  })
})

it('clones a repository from GitHub once, and takes its secret file out of git', async () => {
  const { home, into, git, importProject } = setUp()
  createRepository(home, 'github/ada/Shop.git', { '.env': 'KEY=1', 'a.txt': 'a' })
  // Git rewrites the GitHub address to a folder under the practice home, so the clone needs no
  // network.
  writeFileSync(join(home, '.gitconfig'), `[url "${home}/github/"]\n\tinsteadOf = https://github.com/\n`)
  // Occupies the name Shop with an unrelated folder, which pushes the clone to Shop-2.
  mkdirSync(join(into, 'Shop/other'), { recursive: true })
  const source = 'https://github.com/ada/Shop/tree/main'
  const path = join(into, 'Shop-2')
  expect(await importProject({ source, into })).toMatchObject({
    ok: true,
    path,
    checkpointed: true,
    contribution: { repo: { service: 'GitHub', url: 'https://github.com/ada/Shop' } },
    message: expect.stringMatching(
      /^I copied Shop-2 from GitHub into your Documents folder\. Your \.env file was/,
    ),
  })
  // The file was committed in the source repository. The import takes it out of the index and
  // ignores it, but leaves it on the disk for the project to use.
  expect(git('-C', path, 'ls-files')).toBe('.gitignore\na.txt\n')
  expect(readFileSync(join(path, '.env'), 'utf8')).toBe('KEY=1')
  // A repeated clone is recognised by where it came from: it returns Shop-2 instead of making a
  // Shop-3.
  expect(await importProject({ source, into })).toMatchObject({ path, alreadyExisted: true })
  const stopped = { into, name: 'stopped', signal: AbortSignal.abort() }
  // The signal is aborted before the start, for a clone and for a copied folder alike, and neither
  // may leave the folder "stopped" behind.
  for (const each of [source, join(into, 'Shop')])
    expect(await importProject({ ...stopped, source: each })).toMatchObject({ error: 'cancelled' })
  expect(existsSync(join(into, 'stopped'))).toBe(false)
  expect(await importProject({ source: 'github.com/ada/none', into })).toMatchObject({
    ok: false,
    message: expect.stringContaining('sign in to GitHub'),
  })
})

// The host has to be GitHub itself: github.com further along a path, on another site or on the
// disk, gives no address, and neither does a bare owner and name.
it.each([
  ['git@github.com:ada/shop.git', 'git@github.com:ada/shop.git'],
  ['github.com/ada/shop', 'https://github.com/ada/shop.git'],
  ['https://github.com/ada/shop?tab=readme', 'https://github.com/ada/shop.git'],
  ['https://example.com/github.com/ada/shop', undefined],
  ['/Users/ada/github.com/ada/shop', undefined],
  ['ada/shop', undefined],
])('clones %s from %s', (source, address) => {
  expect(githubSource(source)?.address).toBe(address)
})

it('makes a safe folder name', () => {
  // The zip ending goes, leading dots, slashes and dashes go, and separators inside become dashes.
  // When nothing is left, as with "..", the name is "project".
  expect(['site.zip', '../x', '..', '-rf', 'a/b:c'].map(safeName)).toEqual([
    'site',
    'x',
    'project',
    'rf',
    'a-b-c',
  ])
})

it('finds stuck repositories among the hints, or else on the disk', async () => {
  const { home, doctor, access, guarded, os, isBlockedPath } = setUp()
  const { root, git } = createRepository(home, 'code/deep/shop', { 'a.txt': 'a' })
  // A second way to the same repository, which must not be reported twice.
  symlinkSync(root, join(home, 'code/link'))
  // Both branches change the same line of a.txt, so the merge below stops with a conflict and
  // leaves the repository stuck.
  git('switch', '-q', '-c', 'other')
  writeFiles(root, { 'a.txt': 'b' })
  git('commit', '-qam', 'Other')
  git('switch', '-q', 'main')
  writeFiles(root, { 'a.txt': 'c' })
  git('commit', '-qam', 'Main')
  expect(() => git('merge', 'other')).toThrow()
  const scan = createConflictScan({
    os,
    git: doctor.git,
    beginSearch: createRepositorySearch({
      os,
      guarded,
      isBlockedPath,
      roots: () => [join(home, 'Documents'), join(home, 'code')],
      budgetMs: 60_000,
    }),
  })
  const stuck = { root, conflictFiles: ['a.txt'], since: expect.any(Number) }
  expect(await scan([])).toEqual({ repositories: [stuck], accessLine: '' })
  // The hints hold the repository twice and a parent folder that is none, and still give one
  // result.
  expect(await scan([root, join(root, '..'), root])).toEqual({ repositories: [stuck], accessLine: '' })
  git('merge', '--abort')
  access.isGranted = false
  // With Documents closed the search still covers the folder "code", and says which folder it
  // could not enter.
  expect(await scan([])).toEqual({ repositories: [], accessLine: 'I need access to Documents.' })
})
