import { mkdirSync, writeFileSync } from 'node:fs'
import { join, posix, win32 } from 'node:path'
import { expect, it } from 'vitest'
import { writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { GitError } from '../../desktop/toolchain/git/run-git.ts'
import { createPractice } from './doctor.testing.ts'
import { validateProjectPath } from './project-path.ts'

it.each([
  ['linux', ' /code/./shop//web ', '/code/shop/web'],
  ['linux', `/${'a'.repeat(399)}`, `/${'a'.repeat(399)}`],
  ['linux', `/${'a'.repeat(400)}`, null],
  ['linux', '/code/../etc', null],
  ['linux', 'code/shop', null],
  ['darwin', '/Users/ada/com~apple~CloudDocs/shop', '/Users/ada/com~apple~CloudDocs/shop'],
  ['darwin', '/code/~shop', null],
  ['win32', String.raw`C:\PROGRA~1\shop`, String.raw`C:\PROGRA~1\shop`],
  ['win32', String.raw`C:\my~shop`, null],
  ['win32', 'C:/code/../shop', null],
] as const)('on %s, takes the path %j as %j', (name, given, path) => {
  expect(validateProjectPath({ name, path: name === 'win32' ? win32 : posix }, given)).toBe(path)
})

it('explains a folder without a repository, and one without a commit', async () => {
  const { home, git, doctor } = createPractice()
  const folder = join(home, 'site')
  mkdirSync(folder)
  writeFileSync(join(folder, 'README.md'), 'Made with Lovable.')
  writeFileSync(join(folder, 'bun.lock'), '')
  expect(await doctor.diagnoseRepo(folder)).toMatchObject({
    isRepo: false,
    originTool: 'lovable',
    packageManager: 'bun',
    missingGitignore: true,
    healthy: false,
    problems: [{ code: 'no-git' }],
  })
  git('init', '-q', '-b', 'main', folder)
  const { problems, ...report } = await doctor.diagnoseRepo(folder)
  expect(report).toMatchObject({ isRepo: true, unborn: true, branch: 'main', untrackedCount: 2 })
  expect(problems.map(({ code }) => code)).toEqual(['unborn', 'no-remote', 'uncommitted', 'no-gitignore'])
  expect((await doctor.diagnoseRepo(join(home, 'missing'))).problems[0]).toMatchObject({ code: 'bad-path' })
})

it('counts changes, the distance to the origin and tracked secrets', async () => {
  const practice = createPractice({ 'a.txt': 'a', 'b.txt': 'b', '.env.local': 'KEY=1', '.gitignore': '' })
  const { root, git, doctor, commit, createColleague } = practice
  createColleague().push('Theirs', { 'c.txt': 'c' })
  git('fetch', '-q')
  git('config', 'remote.origin.url', 'https://ada:secret@example.com/shop.git')
  commit('Mine', { 'd.txt': 'd' })
  git('mv', 'a.txt', 'renamed.txt')
  writeFiles(root, { 'b.txt': 'staged' })
  git('add', 'b.txt')
  writeFiles(root, { 'b.txt': 'again', 'neu ä.txt': '', 'x/y.txt': '' })
  const report = await doctor.diagnoseRepo(root)
  expect(report).toMatchObject({
    upstream: 'origin/main',
    ahead: 1,
    behind: 1,
    stagedCount: 2,
    dirtyCount: 1,
    untrackedCount: 2,
    trackedSecrets: ['.env.local'],
    remotes: [{ name: 'origin', url: 'https://example.com/shop.git' }],
  })
  expect(report.problems.map(({ code }) => code)).toEqual([
    'behind',
    'ahead',
    'tracked-secret',
    'uncommitted',
  ])
})

it.each([
  [
    "fatal: detected dubious ownership in repository at '/code/shop'\nTo add an exception",
    '/code/shop belongs to',
  ],
  ['fatal: bad config line 1 in file .git/config', 'bad config line 1 in file .git/config'],
])('takes no folder for untracked when git says "%s"', async (said, told) => {
  const { root, doctor } = createPractice({ 'a.txt': 'a' }, ([name]) => {
    if (name === 'rev-parse') throw new GitError(said)
  })
  const { isRepo, problems } = await doctor.diagnoseRepo(root)
  const message = expect.stringContaining(told)
  expect([isRepo, problems]).toEqual([false, [{ code: 'unreadable', severity: 'blocker', message }]])
  for (const op of ['init', 'checkpoint'])
    expect(await doctor.runGitRepair(op, root)).toMatchObject({ ok: false, message })
})

it('says that changes are unknown where git would start a program of the repository', async () => {
  const { root, git, doctor } = createPractice({ 'a.txt': 'a', '.gitattributes': '*.txt filter=spy' })
  git('config', 'filter.spy.clean', 'tr a b')
  const report = await doctor.diagnoseRepo(root)
  expect(report).toMatchObject({ branch: 'main', dirtyCount: 0, riskySetting: 'filter.spy.clean' })
  expect(report.problems.map(({ code }) => code)).toContain('risky-settings')
  expect(await doctor.runGitRepair('checkpoint', root)).toMatchObject({
    ok: false,
    message: expect.stringContaining('filter.spy.clean'),
  })
})
