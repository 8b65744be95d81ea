import { realpathSync, symlinkSync } from 'node:fs'
import { join, posix } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { readExcerpts } from './excerpts.ts'
import { pickKeyFiles } from './key-files.ts'
import { createReadSources } from './read-sources.ts'

function openHome() {
  const home = realpathSync(tempFolder())
  writeFiles(home, {
    'shop/package.json': '{}',
    'shop/src/App.tsx': 'one\ntwo\n',
    'shop/src/cart.ts': 'cart',
    'shop/.env': 'KEY=1',
    'shop/photo.png': Buffer.from([137, 0, 1]),
    'shop/latin.txt': Buffer.from([0x66, 0xfc, 0x72]),
    'shop/large.txt': 'x'.repeat(100_001),
    'shop/hidden/plan.md': 'plan',
    'blog/package.json': '{}',
    'blog/post.md': 'post',
  })
  symlinkSync(join(home, 'shop/src/cart.ts'), join(home, 'shop/link.ts'))
  const os = { name: 'darwin', path: posix, homeFolder: home } as const
  const { readLocalSources, localSourcesExist } = createReadSources({
    os,
    isBlockedPath: (path) => path.includes('/hidden'),
    guarded: {
      folderOf: (path) => (path.startsWith(join(home, 'Documents')) ? join(home, 'Documents') : ''),
      isGranted: async () => false,
      requestLine: () => 'I need access.',
    },
  })
  return { os, home, read: readLocalSources, exist: localSourcesExist }
}

it('reads the files of a project with numbered lines, and names what it could not read', async () => {
  const { home, read } = openHome()
  expect(await read({ paths: ['~/shop/src/App.tsx', 'cart.ts', 'src/cart.ts', 'src/gone.ts'] })).toEqual({
    files: [
      { path: join(home, 'shop/src/App.tsx'), text: '1: one\n2: two\n3: ', bytes: 8, lineCount: 3 },
      ...[1, 2].map(() => ({
        path: join(home, 'shop/src/cart.ts'),
        text: '1: cart',
        bytes: 4,
        lineCount: 1,
      })),
    ],
    errors: [{ path: 'src/gone.ts', error: 'File not found.' }],
  })
})

it.each([
  ['.env', /private credentials/],
  ['link.ts', /symbolic link/],
  ['../blog/post.md', /outside the named project/],
  ['photo.png', /binary/],
  ['latin.txt', /not valid/],
  ['large.txt', /read limit/],
  ['hidden/plan.md', /blocked/],
  ['src', /not a regular/],
])('refuses %s', async (path, error) => {
  const { home, read } = openHome()
  const answer = await read({ paths: [path, 'src/cart.ts'], projectPath: join(home, 'shop') })
  expect(answer.errors).toEqual([{ path, error: expect.stringMatching(error) }])
  expect(answer.files).toHaveLength(1)
})

it('reads nothing from a folder with keys that is named as the project, or next to a refused file', async () => {
  const { home, read } = openHome()
  writeFiles(home, { '.ssh/config': 'Host secret' })
  symlinkSync(join(home, '.ssh'), join(home, 'keys'))
  for (const request of [
    { paths: ['config'], projectPath: join(home, '.ssh') },
    { paths: ['config'], projectPath: join(home, 'keys') },
    { paths: ['~/.ssh/none', 'config'] },
  ])
    expect((await read(request)).files).toEqual([])
})

it('asks for access to a guarded folder that the named project holds', async () => {
  const { home, read } = openHome()
  writeFiles(home, { 'Documents/a.ts': 'a' })
  expect(await read({ paths: ['Documents/a.ts'], projectPath: home })).toEqual({
    files: [],
    errors: [{ path: 'Documents/a.ts', error: 'I need access.' }],
  })
})

it.each([
  [{ paths: [] }, /between one and eight/],
  [{ paths: ['a.ts'] }, /Which project folder/],
  [{ paths: ['~/Documents/shop/a.ts'] }, /I need access/],
  [{ paths: ['~/shop/src/App.tsx', '~/blog/post.md', 'src/cart.ts'] }, /more than one named folder/],
])('refuses the unclear request %j', async (request, error) => {
  const { files, errors } = await openHome().read(request)
  expect([files, errors]).toEqual([[], [{ path: expect.anything(), error: expect.stringMatching(error) }]])
})

it('picks the files that show best how a project works', () => {
  const paths =
    `docs/auth.ts src/App.tsx src/routes.ts src/login.tsx src/auth/session.ts src/authGuard.ts vercel.json
    .github/workflows/a.yml .github/workflows/b.yml .github/workflows/c.yml src/server.ts App.tsx`.split(
      /\s+/,
    )
  expect(pickKeyFiles(paths)).toEqual([
    ...['src/App.tsx', 'src/routes.ts', 'docs/auth.ts', 'src/login.tsx', 'vercel.json'],
    ...['.github/workflows/a.yml', '.github/workflows/b.yml', 'src/server.ts'],
  ])
})

it('says which of the files can be read', async () => {
  const { home, exist } = openHome()
  const paths = ['src/cart.ts', 'src/gone.ts', 'src', '.env', '../blog/post.md']
  expect(await exist({ paths, projectPath: join(home, 'shop') })).toEqual([true, false, false, false, false])
  expect(await exist({ paths: [] })).toEqual([])
})

it('reads the beginnings of the key files without their imports and keys', async () => {
  const { os, home } = openHome()
  const token = `ghp_${'a1B2'.repeat(9)}`
  writeFiles(home, {
    'shop/src/App.tsx': `import React from 'react'\nimport {\n  Cart,\n} from './cart'\n\n\n\nexport const App = "${token}"\n`,
    'shop/vercel.json': '{}',
  })
  expect(await readExcerpts(os, join(home, 'shop'))).toEqual([
    { path: 'src/App.tsx', text: expect.stringMatching(/^export const App = "(?!ghp_)/) },
    { path: 'vercel.json', text: '{}' },
  ])
})
