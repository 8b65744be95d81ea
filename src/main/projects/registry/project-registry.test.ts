/*
 * Tests the project registry on real files in a temporary home folder, along with the helpers it
 * relies on for guarded folders, access answers and Windows roots. `write` lays out projects and
 * `registry` builds a fresh instance over the same storage file, so a second call stands for a
 * restart. The later tests replace the probe or the existence check by a stub and count its calls
 * or compare the paths.
 */
import { mkdirSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, posix, win32 } from 'node:path'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import {
  createFolderAccessCache,
  type FolderAccess,
  type FolderAccessState,
} from '../../safety/blocked-folders/folder-access.ts'
import { folderAccessLine, protectedFolderOf } from '../../safety/blocked-folders/guarded-folders.ts'
import { createOpenedFolders } from '../../safety/blocked-folders/opened-folders.ts'
import { flushDurableFiles } from '../../storage/durable-file.ts'
import { StoredList } from '../../storage/stored-list.ts'
import { commonProjectRoots, isUnderWindowsDevRoot } from './common-roots.ts'
import { BackgroundProjectRegistry } from './project-registry.ts'

let home: string
const os = () => ({ name: 'darwin' as const, path: posix, homeFolder: home })

beforeEach(() => {
  // The registry lists real paths, so the home folder must be resolved as well; where the
  // temporary folder is reached through a link, the comparisons would fail otherwise.
  home = realpathSync(tempFolder())
})

/**
 * Returns the folder around the file, which for a manifest is the project folder that `add` takes.
 */
function write(path: string, content = ''): string {
  const file = join(home, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
  return dirname(file)
}

function registry(folderAccess: FolderAccess = async () => 'granted'): BackgroundProjectRegistry {
  const projects = new BackgroundProjectRegistry({
    os: os(),
    storagePath: join(home, 'data', 'projects.json'),
    folderAccess,
    isBlockedPath: (path) => path.includes('diary'),
  })
  projects.load()
  return projects
}

describe('the list', () => {
  it('keeps registered folders over a restart, each once under its real path', () => {
    write('code/shop/package.json')
    write('code/blog/package.json')
    symlinkSync(join(home, 'code/shop'), join(home, 'shop-link'))
    const first = registry()
    first.add(join(home, 'code/shop'))
    first.add(join(home, 'code/blog'))
    // The link leads to a folder that is already listed, so it must not make a third entry.
    first.add(join(home, 'shop-link'))
    const names = ['blog', 'shop']
    expect(first.list().map(({ projectName }) => projectName)).toEqual(names)
    expect(
      registry()
        .list()
        .map(({ projectName }) => projectName),
    ).toEqual(names)
    expect(() => first.add('code/shop')).toThrow('Choose an absolute project folder.')
    expect(() => first.add(join(home, 'code/shop/package.json'))).toThrow(
      'The project path must be a directory.',
    )
  })

  it('survives damage of its file, and keeps no folder that could not be saved', () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const file = join(home, 'data/projects.json')
    const shop = write('code/shop/package.json')
    registry().add(shop)
    // This cut-off JSON can't be parsed, so the shop has to come back from somewhere other than
    // the content of this file.
    writeFileSync(file, '[{"projectPa')
    const projects = registry()
    expect(projects.list()).toMatchObject([{ projectPath: shop }])

    rmSync(file)
    // A folder that isn't empty at the file's own path makes the save fail.
    mkdirSync(join(file, 'in the way'), { recursive: true })
    expect(() => projects.add(write('code/blog/package.json'))).toThrow('cannot be saved')
    expect(projects.list()).toHaveLength(1)
    rmSync(file, { recursive: true })
    // With the obstacle gone, pending writes could succeed. The fresh registry must still show
    // only the shop, which proves that the refused folder isn't written later.
    flushDurableFiles()
    expect(registry().list()).toMatchObject([{ projectPath: shop }])
  })
})

describe('the search by name', () => {
  const names = async (query: string, access?: FolderAccess) => {
    // Paths are cut to their part below the home folder. The budget is the greatest that
    // `findProjects` accepts.
    const found = await registry(access).find(query, { extraRoots: [join(home, 'code')], budgetMs: 3000 })
    return found.map(({ projectPath }) => projectPath.slice(home.length + 1))
  }

  beforeEach(() => {
    write('code/online-shop/package.json', '{"name": "shop-web", "dependencies": {"next": "15.0.0"}}')
    write('code/pocket-shop/package.json', '{"name": "pocket", "dependencies": {"expo": "~52.0.0"}}')
    // The folder name `x17` fits no query below, so this project can be found only through its
    // remote address.
    write('code/x17/.git/config', '[remote "origin"]\n\turl = git@github.com:mara/garden-planner.git\n')
    // Has neither manifest nor marker, so it is found only because the query equals its whole
    // name.
    write('code/shop photos/one.jpg')
    write('Documents/thesis/.git/config')
    write('code/diary/package.json', '{"name": "diary"}')
    // The search passes over what takes too long to read, and on a busy machine anything may.
    vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
    // Vitest calls the function that a `beforeEach` returns after each test, so the real clock is
    // back for the tests that follow.
    return () => void vi.useRealTimers()
  })

  it.each([
    ['online shop', ['code/online-shop']],
    ['shop web', ['code/online-shop']],
    ['the garden planner', ['code/x17']],
    ['pocket shop expo', ['code/pocket-shop']],
    ['shop photos', ['code/shop photos']],
    ['s', []],
    ['diary', []],
  ])('finds "%s"', async (query, expected) => {
    // Only the best results are compared, since weaker ones may follow: "online shop" also fits
    // `pocket-shop` by one word. When nothing is expected, one result is still taken, so that any
    // find fails the test.
    expect((await names(query)).slice(0, Math.max(1, expected.length))).toEqual(expected)
  })

  it('reads a guarded folder only once access to it is granted', async () => {
    expect(await names('thesis')).toEqual(['Documents/thesis'])
    const asked = vi.fn(async (): Promise<FolderAccessState> => 'unknown')
    expect(await names('thesis', asked)).toEqual([])
    // The walk and the later pass over the other folders both come to `Documents`, but one search
    // asks about it once. The question names the guarded folder, not the project inside it.
    expect(asked).toHaveBeenCalledExactlyOnceWith(join(home, 'Documents'))
  })
})

it('names the guarded folder of a path and asks for access to it', () => {
  const at = (path: string) => protectedFolderOf(os(), join(home, path))
  // The answer has the folder's usual spelling even if the path was written in lower case. Whole
  // folder names are compared, so `Documents-old` isn't guarded, and under `CloudStorage` each
  // service's folder is guarded on its own.
  expect(at('documents/thesis')).toBe(join(home, 'Documents'))
  expect(at('Documents-old/thesis')).toBe('')
  expect(at('Library/CloudStorage/Dropbox/shop')).toBe(join(home, 'Library/CloudStorage/Dropbox'))
  expect(at('Library/CloudStorage')).toBe('')
  expect(folderAccessLine(os(), [join(home, 'Desktop'), join(home, 'Documents')])).toBe(
    'I need access to your Desktop and Documents folders. Please allow it in the macOS prompt or in Privacy and Security, then ask me again.',
  )
  expect(folderAccessLine(os(), [at('Library/Mobile Documents/com~apple~CloudDocs/shop')])).toContain(
    'access to your iCloud Drive folder.',
  )
})

it('probes a folder again at each call until access is granted', async () => {
  // The value given once comes first: the first probe says "denied" and later ones "granted". Two
  // calls at the same time share the first probe, the next call makes the second, and the last is
  // answered from memory, which makes two in all.
  const probe = vi.fn<FolderAccess>().mockResolvedValue('granted').mockResolvedValueOnce('denied')
  const access = createFolderAccessCache(probe)
  expect(await Promise.all([access('/d'), access('/d')])).toEqual(['denied', 'denied'])
  for (const _call of [1, 2]) expect(await access('/d')).toBe('granted')
  expect(probe).toHaveBeenCalledTimes(2)
})

it("waits only once for the system's prompt, and notices its answer", async () => {
  const prompt = Promise.withResolvers<FolderAccessState>()
  // The first probe ends at once with "unknown" and the second hangs like an open prompt. The
  // second call must answer "unknown" without waiting for it, and the third must pick up the grant
  // without a third probe.
  const probe = vi.fn<FolderAccess>().mockReturnValue(prompt.promise).mockResolvedValueOnce('unknown')
  const access = createFolderAccessCache(probe)
  for (const _call of [1, 2]) expect(await access('/d')).toBe('unknown')
  prompt.resolve('granted')
  expect(await access('/d')).toBe('granted')
  expect(probe).toHaveBeenCalledTimes(2)
})

it('lists the usual project folders of Windows once each', () => {
  const windows = { name: 'win32' as const, path: win32, homeFolder: String.raw`C:\Users\Mara` }
  const exists = (path: string) => [String.raw`C:\dev`, String.raw`D:\apps\shop`].includes(path)
  // A raw template can't end in a backslash, as that would escape the closing backtick, so a space
  // follows it and is trimmed off.
  const roots = commonProjectRoots(windows, { exists, cwd: String.raw`D:\apps\shop\ `.trim() })
  expect(roots.slice(0, 3)).toEqual([
    String.raw`D:\apps\shop`,
    String.raw`C:\dev`,
    String.raw`C:\Users\Mara\Developer`,
  ])
  // The home list has both `Projects` and `projects`, which are one folder on Windows, and the
  // stub knows no `C:\projects`.
  expect(roots.filter((root) => root.toLowerCase().endsWith(String.raw`\projects`))).toHaveLength(1)
  expect(isUnderWindowsDevRoot(windows, String.raw`c:\Dev\shop`)).toBe(true)
  // The root itself doesn't count, only what lies inside it.
  expect(isUnderWindowsDevRoot(windows, String.raw`C:\dev`)).toBe(false)
  expect(isUnderWindowsDevRoot(windows, String.raw`C:\Windows\dev`)).toBe(false)
})

it('knows after a restart which guarded folders the user has opened, without a probe', async () => {
  const file = join(home, 'opened.json')
  let state: FolderAccessState = 'granted'
  const probe = vi.fn(async () => state)
  // Each call reads the same file through a new list, as after a restart. `isOpened` answers from
  // what is stored, so the probe count stays at one until `probe` is called again, and a denial
  // then takes the stored answer back.
  const open = () => createOpenedFolders(new StoredList(file, 'list'), probe)
  expect(open().isOpened('/d')).toBe(false)
  await open().probe('/d')
  expect(open().isOpened('/d')).toBe(true)
  expect(probe).toHaveBeenCalledTimes(1)
  state = 'denied'
  await open().probe('/d')
  expect(open().isOpened('/d')).toBe(false)
})
