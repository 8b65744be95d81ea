import { join, posix } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { loopStep } from '../../../../shared/loop/plan/builders.testing.ts'
import { createRepository, runGitOf, writeFiles } from '../../../desktop/toolchain/git/git.testing.ts'
import { createProjectGit } from '../../../projects/git/project-git.ts'
import { gitOperations } from './git-operations.ts'
import type { ProjectStep } from './operation.ts'

function setUp() {
  const home = tempFolder()
  const shop = createRepository(home, 'shop', { 'a.txt': 'a\n', 'config/server.key': 'a key\n' })
  writeFiles(shop.root, { 'b.txt': 'b\n' })
  shop.git('add', '-A')
  shop.git('commit', '-q', '-m', 'Add b')
  shop.git('remote', 'add', 'origin', 'https://github.com/ada/shop.git')
  writeFiles(shop.root, {
    'c.txt': '',
    '.env': 'KEY=zebra-4711-zebra\n',
    'a.txt': 'zebra-4711-zebra\nnew\n',
    'config/server.key': 'a new key\n',
  })
  const guarded = { folderOf: () => '', isGranted: async () => true, list: () => [], requestLine: () => '' }
  const git = createProjectGit({
    os: { name: 'linux', path: posix, homeFolder: home },
    runGit: runGitOf(home),
    env: {},
    userData: join(home, 'data'),
    guarded,
    opened: guarded,
    isBlockedPath: () => false,
    repositories: async () => [],
    namedProjects: async () => [],
  })
  const operations = gitOperations({ git })
  const read = (action: string, input = {}, folder = shop.root) =>
    operations[action]!.run({ folder, step: loopStep('projects', { input }) } as ProjectStep)
  return { ...shop, home, read }
}

it('describes a repository with links to its commits', async () => {
  const { root, read } = setUp()
  const { out } = await read('state')
  expect(out).toContain(`shop (${root}) is on main.`)
  expect(out).toContain('4 uncommitted files: a.txt, config/server.key, .env, c.txt')
  expect(out).toMatch(/^\w{7} \S+Z Ada: Add b https:\/\/github\.com\/ada\/shop\/commit\/\w{40}$/m)
})

it('shows the changes since a commit or a day, without secrets', async () => {
  const { home, git, read } = setUp()
  const first = git('rev-parse', '--short', 'HEAD~1').trim()
  const { out } = await read('changes', { since: first })
  expect(out).toMatch(
    /1 commit since \w+, and 4 uncommitted files\.\nWhat others have pushed since .*\n.* Add b \(1 file, \+1 -0\)\n.*b\.txt\n/,
  )
  for (const text of ['\n+b\n', 'Uncommitted files: a.txt, config/server.key', '\n+[hidden]\n+new'])
    expect(out).toContain(text)
  expect(out).not.toContain('key\n')
  expect((await read('changes', { since: '2001-02-03' })).out).toContain('the last 2 commits')
  git('config', 'user.email', 'mara@example.com')
  expect((await read('changes', { since: first })).out).toMatch(
    /name no author\.\n.*\n.* Add b \(1 file, \+1 -0, by Ada\)\n/,
  )
  git('config', 'user.name', 'Ada')
  git('remote', 'remove', 'origin')
  expect((await read('changes', { since: first })).out).toMatch(/files\.\nThe user wrote all .*\n.* Add b \(/)
  expect(await read('changes', { since: 'recently' })).toMatchObject({ error: 'bad_input' })
  expect(await read('changes', {}, home)).toMatchObject({ error: 'not_found' })
})
