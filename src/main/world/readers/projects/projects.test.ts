import { join, win32 } from 'node:path'
import { expect, it } from 'vitest'
import { claudeProjectFolders } from '../../../desktop/terminals/agent-files/claude/project-folders.ts'
import { testReader } from '../../../safety/blocked-folders/folder-reader.testing.ts'
import {
  folderWith,
  git,
  macAt,
  makeRepo,
  readAll,
  writeFiles,
  writeTranscript,
} from '../../world.testing.ts'
import { shortcutsReader } from '../shortcuts.ts'
import { projectDescriptor } from './description.ts'
import { gitInfo } from './git-info.ts'
import { registryReader } from './registry.ts'
import { reposReader } from './repos.ts'

const isBlocked = (path: string) => path.includes('private')
const WINDOWS = {
  os: { name: 'win32', path: win32, homeFolder: 'C:\\Users\\ada' } as const,
  isBlocked,
  describe: async () => ({ site: 'https://described.example' }),
}

it('reads the repositories and folders in which coding sessions ran', async () => {
  const home = folderWith({
    'notes/index.html': '<title>Vite + React</title>',
    'notes/README.md': '```\n# install\n```\n# [Field notes](https://a.example) ![CI](ci.svg)\n',
    'private/README.md': '# Diary',
  })
  const shop = makeRepo(join(home, 'shop'), 'https://ada:hunter2@github.com/acme/shop.git', 'Start', {
    'package.json': '{"homepage":"https://shop.example"}',
    'public/index.html': '<title>Tea &amp; Cake</title><meta content="Ada\'s shop" name="description">',
  })
  for (const folder of [shop, home, ...['notes', 'private', 'deleted'].map((name) => join(home, name))])
    writeTranscript(home, folder, 's1', [])
  const folders = () => claudeProjectFolders(home)
  const facts = await readAll(
    reposReader({ os: macAt(home), isBlocked, describe: projectDescriptor, git: gitInfo, folders }),
  )
  expect(facts?.toSorted((a, b) => a.id.localeCompare(b.id))).toMatchObject([
    { id: `project:${home}/notes`, attrs: { name: 'notes', title: 'Field notes' } },
    {
      id: 'repo:acme/shop',
      attrs: {
        title: 'Tea & Cake',
        about: "Ada's shop",
        site: 'https://shop.example',
        path: shop,
        branch: 'main',
      },
    },
  ])
  expect(JSON.stringify(facts)).not.toContain('hunter2')
})

it("takes a worktree's remote from the main repository and its branch from its own HEAD", async () => {
  const home = folderWith()
  const shop = makeRepo(join(home, 'shop'), 'git@github.com:acme/shop.git', 'Start', { a: '' })
  git(shop, 'worktree', 'add', '-b', 'fix/cart', '../cart')
  git(shop, 'checkout', '--detach')
  expect(await gitInfo(join(home, 'cart'))).toEqual({
    remote: 'git@github.com:acme/shop.git',
    branch: 'fix/cart',
  })
  expect((await gitInfo(shop))?.branch).toBeUndefined()
})

it('accepts Windows paths, and prefers the folder of a repository that was used last', async () => {
  const paths = ['C:\\old', 'C:\\code\\shop\\', 'c:\\users\\ada', 'C:\\', 'relative']
  const reader = reposReader({
    ...WINDOWS,
    folders: async () => paths.map((path, at) => ({ path, at })),
    git: async (path) => (/old|shop/.test(path) ? { remote: 'git@github.com-work:acme/shop' } : {}),
  })
  expect(await readAll(reader)).toMatchObject([{ id: 'repo:acme/shop', attrs: { path: 'C:\\code\\shop' } }])
})

it('reads the registry without its blocked projects, and keeps the stored facts when it is damaged', async () => {
  const read = (text: string | null) => readAll(registryReader(async () => text, WINDOWS))
  const records = [
    { names: ['Shop'], folder: 'C:\\code\\shop', domains: ['shop.example', 'not a domain'] },
    { folder: 'C:\\private\\diary', domains: ['diary.example'] },
    { domains: ['solo.example'] },
    null,
  ]
  expect(await read(JSON.stringify(records))).toMatchObject([
    { id: 'project:C:\\code\\shop', attrs: { name: 'Shop', site: 'https://shop.example' } },
    { id: 'link:https://shop.example', attrs: { for: 'Shop live site' } },
    { id: 'link:https://solo.example', attrs: { for: 'live site' } },
  ])
  expect([await read(null), await read('{"cut'), await read('{}')]).toEqual([[], null, null])
})

it('reads desktop shortcuts without their credentials, refuses scripts, and lists local programs', async () => {
  const home = writeFiles(folderWith(), {
    'Desktop/Wiki.URL': '[InternetShortcut]\r\nurl = https://ada:pw@wiki.example/start?token=abc&lang=en\r\n',
    'Desktop/Trap.url': 'URL=javascript:alert(1)\nURL=https://trap.example',
    'Desktop/Reset.url': 'URL=https://a.example/reset/8f3kq92m',
    'Desktop/private.url': 'URL=https://diary.example',
    '.local/bin/deploy': '',
  })
  expect(await readAll(shortcutsReader(macAt(home), testReader(isBlocked)))).toMatchObject([
    { id: 'link:https://wiki.example/start?lang=en', attrs: { name: 'Wiki' } },
    { id: 'app:deploy' },
  ])
})
