import { mkdirSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createKeyValueStores } from '../../storage/key-value-store.ts'
import { createBlockedFolders } from './blocked-folders.ts'
import { blockedFolderInText, blockedFolderOf, blockedFoldersWithin } from './matching.ts'
import { normalizeBlockedFolder, normalizeBlockedFolders } from './normalize.ts'

const WINDOWS_HOME = 'C:\\Users\\Name'
const SECRET = `${WINDOWS_HOME}\\Secret`

const storeOf = (get: () => unknown) => ({ get, set: vi.fn(), mayHaveLost: () => false })

it.each([
  ['darwin', '~/Private/', '/Users/name/Private'],
  ['darwin', '~', null],
  ['darwin', '/users/NAME/', null],
  ['darwin', '/', null],
  ['darwin', 'relative/dir', null],
  ['win32', '%USERPROFILE%\\Secret', SECRET],
  ['win32', '%NOPE%\\x', null],
  ['win32', 'C:\\', null],
  ['win32', '\\\\server\\share', null],
  ['win32', 'c:/users/name', null],
  ['win32', '\\\\?\\C:\\Data\\', 'C:\\Data'],
  ['win32', '\\\\?\\UNC\\server\\share\\x', '\\\\server\\share\\x'],
] as const)('on %s normalises %s to %s', (system, text, folder) => {
  const home = system === 'win32' ? WINDOWS_HOME : '/Users/name'
  expect(normalizeBlockedFolder(text, home, system, {})).toBe(folder)
})

it('drops repeats, invalid entries and everything after the 200th folder of a stored list', () => {
  const many = Array.from({ length: 300 }, (_, index) => `/data/${index}`)
  const list = normalizeBlockedFolders(['/A/b', 7, '/a/B', ...many], '/Users/name', 'darwin', {})
  expect([list.length, list[0], list[1]]).toEqual([200, '/A/b', '/data/0'])
})

it.each([
  ['c:/users/name/secret/x', true],
  ['C:\\\\Users\\\\Name\\\\Secret', true],
  ['%USERPROFILE%\\Secret', true],
  ['$env:USERPROFILE\\Secret', true],
  ['\\Users\\Name\\Secret', true],
  ['C:\\Users\\Name\\Secret.', true],
  ['C:\\Users\\Name\\Other\\..\\Secret:stream', true],
  ['file:///C:/Users/Name/Secret/a.txt', true],
  ['\\\\127.0.0.1\\c$\\Users\\Name\\Secret', true],
  ['C:\\Users\\Name\\SecretPlans', false],
  ['D:\\Users\\Name\\Secret', false],
])('finds the blocked folder in "type %s": %s', (word, isNamed) => {
  expect(blockedFolderInText(`type ${word}`, [SECRET], {}, WINDOWS_HOME)).toBe(isNamed ? SECRET : '')
})

it('compares whole components, ignoring case and Unicode composition', () => {
  const list = ['/Users/Name/Priv\u00e9']
  expect(blockedFolderOf('/users/name/prive\u0301/notes.txt', list, 'darwin')).toBe(list[0])
  expect(blockedFolderOf('/Users/Name/Priv\u00e9X', list, 'darwin')).toBe('')
  expect(blockedFoldersWithin('/a/proj/', ['/A/proj/Keys', '/a/proj', '/a/projX/y'], 'darwin')).toEqual([
    'Keys',
  ])
  expect(blockedFoldersWithin('c:/users', [SECRET], 'win32')).toEqual(['Name/Secret'])
})

it('throws while the store is unreadable, and reads the list once it is readable', () => {
  const get = vi.fn((): unknown => ['~/Private'])
  get.mockImplementationOnce(() => {
    throw new Error('EIO')
  })
  const os = { name: 'darwin', homeFolder: '/Users/name' } as const
  const { isBlockedPath } = createBlockedFolders({ store: storeOf(get), os, env: {} })
  expect(() => isBlockedPath('/Users/name/Private')).toThrow('EIO')
  expect(isBlockedPath('/Users/name/Private')).toBe(true)
})

it("blocks a folder that was listed through a link under its real path, and in AppleScript's colon form", () => {
  const home = realpathSync(tempFolder())
  const real = join(home, 'Real')
  mkdirSync(real)
  symlinkSync(real, join(home, 'Link'))
  const store = storeOf(() => ['~/Link'])
  const folders = createBlockedFolders({ store, os: { name: 'darwin', homeFolder: home }, env: {} })
  expect(folders.isBlockedPath(join(real, 'pin.txt'))).toBe(true)
  expect(folders.inText(`open folder "Macintosh HD${real.replaceAll('/', ':')}:"`)).toBe(real)
  expect(folders.list()).toEqual([join(home, 'Link')])
})

it('blocks a folder under its new real path once a cloud has taken over the one around it', () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const home = realpathSync(tempFolder())
  const store = storeOf(() => ['~/Documents/Private'])
  const folders = createBlockedFolders({ store, os: { name: 'darwin', homeFolder: home }, env: {} })
  const inCloud = join(home, 'Cloud/Documents')
  expect(folders.isBlockedPath(join(inCloud, 'Private/pin.txt'))).toBe(false)
  mkdirSync(inCloud, { recursive: true })
  symlinkSync(inCloud, join(home, 'Documents'))
  vi.advanceTimersByTime(60_000)
  expect(folders.isBlockedPath(join(inCloud, 'Private/pin.txt'))).toBe(true)
  expect(folders.isBlockedPath(join(home, 'Documents/Private/pin.txt'))).toBe(true)
  expect(folders.isBlockedPath(join(inCloud, 'letter.txt'))).toBe(false)
})

it('blocks the home folder after the list was lost, until the user removes it', () => {
  const folder = tempFolder()
  writeFileSync(join(folder, 'settings.json'), '{"privacy.blockedFolders": ["/Users/na')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const os = { name: 'darwin', homeFolder: '/Users/name' } as const
  const onLost = vi.fn()
  const launch = () =>
    createBlockedFolders({ store: createKeyValueStores(folder).open('settings'), os, env: {}, onLost })
  expect(launch().isBlockedPath('/Users/name/Diary/today.txt')).toBe(true)
  const blocked = launch()
  expect(blocked.isBlockedPath('/Users/name/Diary/today.txt')).toBe(true)
  expect(onLost).toHaveBeenCalledTimes(2)

  blocked.save([...blocked.list(), '/Users/name/Diary'])
  expect(launch().isBlockedPath('/Users/name/Notes')).toBe(true)
  blocked.save(['/Users/name/Diary'])
  expect([
    launch().isBlockedPath('/Users/name/Notes'),
    launch().isBlockedPath('/Users/name/Diary/a'),
  ]).toEqual([false, true])
})

it('blocks a folder that could not be saved yet, and says so', () => {
  const onUnsaved = vi.fn()
  const blocked = createBlockedFolders({
    store: { get: () => [], set: () => ({ ok: false, diskFull: true }), mayHaveLost: () => false },
    os: { name: 'darwin', homeFolder: '/Users/name' },
    env: {},
    onUnsaved,
  })
  blocked.save(['~/Diary'])
  expect(blocked.isBlockedPath('/Users/name/Diary/today.txt')).toBe(true)
  expect(onUnsaved).toHaveBeenCalledOnce()
})
