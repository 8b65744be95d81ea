/*
 * Checks which projects an asked name selects, and in what order, using fixed lists in place of
 * the registry, the disk search and the repository activity.
 */
import { basename, posix } from 'node:path'
import { expect, it } from 'vitest'
import { createNamedProjects } from './named-projects.ts'

const LAST_ACTIVITY: Record<string, number> = { '/old/blog': 1, '/new/blog': 2, '/fork/blog-2': 3 }

/**
 * `/code/web/site` can be reached only by its package name, and `/fork/blog-2` fits "blog" only by
 * its remote name.
 */
const FOUND = [
  ...['/code/shop', '/code/shop-admin', '/code/my-garden-app', '/old/blog', '/new/blog', '/code/My App'],
  ...['/code/web/site', '/fork/blog-2'],
].map((projectPath) => ({
  projectPath,
  projectName: basename(projectPath),
  ...(projectPath.endsWith('site') && { packageName: '@larkspur/goods' }),
  ...(projectPath.endsWith('blog-2') && { remoteName: 'blog' }),
}))

const namedProjects = createNamedProjects({
  os: { path: posix },
  isBlockedPath: (path) => path.startsWith('/private'),
  recorded: async () => [
    ...FOUND.slice(0, 2),
    // Two folders that share a database have one record, with the names of both.
    ...['shop-admin', 'Larkspur'].map((projectName) => ({
      projectPath: '/code/shop',
      projectName,
      isLearned: true,
    })),
  ],
  // Returns everything whatever the name, so the choice rests on `nameFit` alone.
  search: async () => FOUND,
  lastActivity: async (folder) => LAST_ACTIVITY[folder] ?? 0,
})

// For "blog", `/fork/blog-2` comes last despite the newest activity, because its folder has
// another name. With `/old/blog` open, the exact name settles it alone; "the blog project" fits
// less surely, so the others follow the open one.
it.each([
  ['shop', [], ['/code/shop']],
  ['the shop repo', [], ['/code/shop']],
  ['shop admin', ['/code/shop'], ['/code/shop-admin']],
  ['larkspur', [], ['/code/shop']],
  ['shop-api', ['/code/shop'], []],
  ['myapp', [], ['/code/My App']],
  ['garden', [], ['/code/my-garden-app']],
  ['goods', [], ['/code/web/site']],
  ['blog', [], ['/new/blog', '/old/blog', '/fork/blog-2']],
  ['blog', ['/old/blog'], ['/old/blog']],
  ['the blog project', ['/old/blog/src'], ['/old/blog', '/new/blog', '/fork/blog-2']],
  ['pins', ['/private/pins'], []],
  ['x', [], []],
])('takes "%s" with %j open for %j', async (asked, open, folders) => {
  expect((await namedProjects(asked, open)).map(({ projectPath }) => projectPath)).toEqual(folders)
})
