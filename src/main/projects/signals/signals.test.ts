import { mkdirSync, realpathSync } from 'node:fs'
import { join, posix, win32 } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createRepository, writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { ingest } from '../records/claims/ingest.ts'
import { contributionFromLinks, contributionFromSignals } from './claims.ts'
import { codingProjects } from './coding-projects.ts'
import { linksFromText, strongestLinks } from './links/links-in-text.ts'
import { collectProjectLinks } from './links/project-links.ts'
import { canonicalContribution, liveCheckoutOf } from './main-checkout.ts'
import { isNonProjectFolder, projectRootOf } from './project-folder.ts'
import { readLocalRepoSignals } from './repository-signals.ts'
import { workingProjectDir } from './working-folder.ts'

const mac = { name: 'darwin', path: posix, homeFolder: '/Users/ada' } as const
const windows = { name: 'win32', path: win32, homeFolder: 'C:\\Users\\Ada' } as const
const osOf = (homeFolder: string) => ({ name: 'darwin', path: posix, homeFolder }) as const
const REF = 'abcdefghijklmnopqrst'

it.each([
  [
    mac,
    ['/', '/Users', '/Users/ada/', '/Users/ada/Documents', '/Users/bob'],
    ['/Users/ada/shop', '/opt/shop'],
  ],
  [
    windows,
    ['C:\\', 'D:/Users/Bob/Desktop', 'c:\\users\\ada'],
    ['C:\\Users\\Ada\\Desktop\\shop', 'D:\\shop'],
  ],
])('tells projects from folders that hold many things', (os, mixed, projects) => {
  expect(mixed.filter((folder) => !isNonProjectFolder(os, folder))).toEqual([])
  expect(projects.filter((folder) => isNonProjectFolder(os, folder))).toEqual([])
})

it.each([
  [mac, '/Users/ada/shop/src/cart/index.ts', '/Users/ada/shop'],
  [mac, '/Users/ada/Documents/notes.txt', ''],
  [mac, 'shop/src', ''],
  [windows, 'C:\\Users\\Ada\\shop\\src', 'C:\\Users\\Ada\\shop'],
])('finds the project of a path', (os, path, project) => {
  const marked = ['/Users/ada/shop/package.json', 'C:\\Users\\Ada\\shop\\.git', '/Users/ada/Documents/.git']
  expect(projectRootOf(os, path, (file) => marked.includes(file))).toBe(project)
})

it('takes the links that belong to the project, and no address of a single deployment', () => {
  const text = `See https://github.com/ada/Shop.git, https://github.com/ada/blog and https://vercel.com/ada-team/shop/logs.
    Live: https://shop-ada.vercel.app/cart. Preview: https://shop-git-cart-ada.vercel.app https://shop-k3x9a1b2c-ada.vercel.app
    https://${REF}.supabase.co/rest https://larkspur.netlify.app`
  expect(strongestLinks(linksFromText(text, 'shop', false))).toEqual([
    { service: 'Live site', url: 'https://shop-ada.vercel.app', count: 3 },
    { service: 'GitHub', url: 'https://github.com/ada/Shop', count: 1 },
    { service: 'Vercel', url: 'https://vercel.com/ada-team/shop', count: 1 },
    { service: 'Supabase', url: `https://supabase.com/dashboard/project/${REF}`, count: 1 },
  ])
  expect(linksFromText('https://larkspur.netlify.app', 'shop', true)).toHaveLength(1)
})

it('reads the links and the stack of a project, and makes one record of them', async () => {
  const home = tempFolder()
  const { root, git } = createRepository(home, 'shop', {
    'package.json': JSON.stringify({
      homepage: 'https://larkspur-goods.com',
      dependencies: { react: '19', 'posthog-js': '1', '@supabase/supabase-js': '2' },
    }),
    'README.md': 'Live at https://shop-ada.vercel.app',
    'index.html': '<script src="https://www.googletagmanager.com/gtag/js?id=G-ABCDEF1"></script>',
    'src/App.tsx': 'import { track } from "./measure"\ntrackEvent("open"); render()',
    'vercel.json': '{}',
    'tsconfig.json': '{}',
    '.vercel/project.json': '{"projectName":"shop-web"}',
    '.env': 'KEY=1',
    'supabase/.temp/project-ref': `${REF}\n`,
  })
  git('remote', 'add', 'origin', 'https://ada:secret@github.com/ada/shop.git')
  writeFiles(join(home, '.claude/projects', root.replace(/[^a-z\d]/gi, '-')), {
    'one.jsonl': `{"text":"open https://supabase.com/dashboard/project/${REF.replace('a', 'z')}/sql"}`,
  })
  const os = osOf(home)
  const links = await collectProjectLinks(os, root)
  expect(Object.fromEntries(links.map(({ service, url }) => [service, url]))).toEqual({
    GitHub: 'https://github.com/ada/shop',
    'Live site': 'https://shop-ada.vercel.app',
    Supabase: `https://supabase.com/dashboard/project/${REF}`,
    Vercel: 'https://vercel.com/ada/shop-web',
  })
  const signals = (await readLocalRepoSignals(os, root))!
  expect(signals).toEqual({
    stack_signals: ['dep:react', 'dep:posthog-js', 'dep:@supabase/supabase-js', 'tsconfig.json'],
    analytics_signals: ['dep:posthog-js', 'html:gtag', 'fn:trackEvent'],
    hosting_files: ['vercel.json'],
    backend_signals: ['@supabase/supabase-js'],
    auth_signals: [],
    live_url: 'https://larkspur-goods.com',
  })

  const first = ingest([], contributionFromLinks(os, root, links, 1)!)
  expect(ingest(first.records, contributionFromSignals(os, root, signals, 2)).records).toMatchObject([
    {
      id: `path:${root}`,
      names: ['shop'],
      domains: ['shop-ada.vercel.app', 'larkspur-goods.com'],
      repo: { url: 'https://github.com/ada/shop' },
      host: { provider: 'vercel', team: 'ada' },
      db: { provider: 'supabase', ref: REF },
      analytics: [
        { provider: 'Vercel Analytics', dashboardUrl: 'https://vercel.com/ada/shop-web/analytics' },
        ...[{ provider: 'PostHog' }, { provider: 'Google Analytics' }, { provider: 'Analytics' }],
      ],
    },
  ])
  expect(await readLocalRepoSignals(os, join(home, 'missing'))).toBeNull()
})

it('sees a project once through its worktrees and packages', async () => {
  const home = tempFolder()
  const { root, git } = createRepository(home, 'shop', {
    'package.json': '{}',
    'apps/web/package.json': '{}',
    'packages/notes/readme.md': '',
  })
  const worktree = join(home, 'shop-cart')
  git('worktree', 'add', '-q', worktree)
  mkdirSync(join(home, 'Documents', 'diary'), { recursive: true })
  const closed = createRepository(home, 'Documents/ledger', { 'package.json': '{}' })
  const [ofClosed, looseOfClosed] = [join(home, 'ledger-a'), join(home, 'ledger-b')]
  closed.git('worktree', 'add', '-q', ofClosed)
  closed.git('worktree', 'add', '-q', '--detach', looseOfClosed)
  const os = osOf(home)
  expect(
    await codingProjects({
      os,
      isBlockedPath: (path) => path.endsWith('secret'),
      guarded: {
        folderOf: (path) => (path.includes('Documents') ? 'Documents' : ''),
        isGranted: async () => false,
      },
      folders: async () => [
        worktree,
        join(root, 'apps'),
        home,
        join(home, 'Documents/diary'),
        join(home, 'gone'),
        ofClosed,
        looseOfClosed,
      ],
    }),
  ).toEqual([{ name: 'shop', path: root, packages: [join(root, 'apps/web')] }])

  const provenance = { source: 'static', at: 1 } as const
  expect(
    canonicalContribution(os, { names: ['shop-cart', 'Larkspur'], folder: worktree, provenance }),
  ).toMatchObject({
    names: ['shop', 'Larkspur'],
    folder: root,
  })
  const ofHome = { names: [posix.basename(home)], folder: home, provenance }
  expect(canonicalContribution(os, ofHome)).toBeNull()
  expect(canonicalContribution(os, { ...ofHome, brand: 'Larkspur' })).toEqual({
    names: [],
    brand: 'Larkspur',
    provenance,
  })
})

it("names a project's folder in the main checkout for a worktree that is on no branch", async () => {
  const home = realpathSync(tempFolder())
  const { root, git } = createRepository(home, 'shop', { 'apps/web/package.json': '{}' })
  const [loose, named] = [join(home, 'loose'), join(home, 'named')]
  git('worktree', 'add', '-q', '--detach', loose)
  git('worktree', 'add', '-q', '-b', 'cart', named)
  mkdirSync(join(loose, 'new'))
  const os = osOf(home)
  expect(
    [join(loose, 'apps/web'), join(loose, 'new'), join(named, 'apps/web'), join(root, 'apps'), home].map(
      (folder) => liveCheckoutOf(os, folder),
    ),
  ).toEqual([join(root, 'apps/web'), root, join(named, 'apps/web'), join(root, 'apps'), home])
})

it.each([
  ['"cwd":"/code/blog" ready on :3000, as the page says\n"cwd":"/code/shop/src"', ':3000', '/code/blog'],
  ['"cwd":"/code/blog"\nready on :3000 "cwd":"/code/shop/src"', ':3000', '/code/shop'],
  ['cd /code/shop && npm run dev', undefined, '/code/shop'],
  ['\\u001b[1m/code/shop/node_modules/vite/bin.js\\u001b[0m', undefined, '/code/shop'],
  ['see http://localhost:3000/code/shop and /tmp/x', undefined, ''],
])('finds the project that the transcript %j works in', (text, near, folder) => {
  const known = [
    '/code/shop/package.json',
    '/code/blog/package.json',
    '/code/shop/node_modules/vite/package.json',
  ]
  const position = near === undefined ? undefined : text.indexOf(near)
  expect(workingProjectDir(mac, text, position, (path) => known.includes(path))).toBe(folder)
})
