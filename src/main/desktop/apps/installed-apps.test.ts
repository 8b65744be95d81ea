import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, posix, win32 } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { SystemName } from '../../../platform/operating-system.ts'
import { installedAppRoots, installedApps } from './installed-apps.ts'
import { createInstalledAppsCache } from './installed-apps-cache.ts'

let root: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'applications-'))
})
afterEach(() => rmSync(root, { recursive: true }))

function put(path: string, content = '') {
  mkdirSync(dirname(join(root, path)), { recursive: true })
  writeFileSync(join(root, path), content)
}
const system = (name: SystemName) => {
  const run = async () => ({ code: 0, stdout: '', stderr: '' })
  return {
    os: {
      name,
      path: name === 'win32' ? win32 : posix,
      homeFolder: name === 'win32' ? 'C:\\Me' : '/me',
      run,
    },
  }
}

test('finds macOS applications, including only the user-facing system ones', async () => {
  const plist = (flag: string) => `<plist><dict>${flag}</dict></plist>`
  const hidden = plist('<key>LSUIElement</key><true/>')
  put('apps/Zebra.app/Contents/Info.plist', hidden)
  put('apps/Zebra.app/Contents/Helper.app/Contents/Info.plist')
  put('apps/Utilities/Console.app/Contents/Info.plist')
  put('apps/Maker/Suite/Deep.app/Contents/Info.plist')
  put('apps/.old/Gone.app/Contents/Info.plist')
  put('apps/Manual.lnk')
  put('services/Finder.app/Contents/Info.plist', plist(''))
  put('services/Dock.app/Contents/Info.plist', hidden)
  put('services/Broken.app/notes.txt')
  put('services/Applications/Late.app/Contents/Info.plist', plist(''))
  const folders = ['apps', 'services', 'missing'].map((name) => join(root, name))
  expect(await installedApps(folders, { ...system('darwin'), serviceRoots: [folders[1]!] })).toEqual([
    'Console',
    'Finder',
    'Zebra',
  ])
})

test('lists the Start menu’s entries, except installers’ extras', async () => {
  for (const file of ['Notepad.lnk', 'Maker/Paint.LNK', 'Maker/Store.appref-ms', 'Maker/Paint/Deep.url'])
    put(file)
  for (const file of [
    'Uninstall Paint.lnk',
    'Maker/Paint Help.url',
    'notes.txt',
    'Safari (Mac).lnk',
    ' .lnk',
    'Old.lnk/Inside.lnk',
  ])
    put(file)
  expect(await installedApps([root], system('win32'))).toEqual([
    'Deep',
    'Inside',
    'Notepad',
    'Paint',
    'Store',
  ])
})

test('returns each system’s application folders', () => {
  const programs = 'Microsoft\\Windows\\Start Menu\\Programs'
  expect(installedAppRoots(system('win32').os, { PROGRAMDATA: 'D:\\Data' })).toEqual([
    `D:\\Data\\${programs}`,
    `C:\\Me\\AppData\\Roaming\\${programs}`,
  ])
  expect(installedAppRoots(system('darwin').os)).toContain('/me/Applications')
})

test('caches the names until a folder changes, they expire, or a read fails', async () => {
  let time = 0
  const scan = vi.fn(async () => ['Notes'])
  const changes: (() => void)[] = []
  const close = vi.fn()
  const cache = createInstalledAppsCache({
    ...system('darwin'),
    roots: () => ['/a', '/b'],
    scan,
    now: () => time,
    watchFolder(folder, onChange) {
      if (folder === '/b') throw new Error('ENOENT')
      changes.push(onChange)
      return { close }
    },
  })
  const [names] = await Promise.all([cache.names(), cache.names()])
  names.push('mine')
  expect(await cache.names()).toEqual(['Notes'])
  expect(scan).toHaveBeenCalledTimes(1)

  changes[0]!()
  await cache.names()
  changes[0]!()
  await cache.names()
  expect(scan).toHaveBeenCalledTimes(2)
  expect(close).toHaveBeenCalledTimes(1)

  time = 24 * 3_600_000
  scan.mockRejectedValueOnce(new Error('no'))
  expect(await cache.names()).toEqual([])
  expect(await cache.names()).toEqual(['Notes'])
  cache.clear()
  expect(close).toHaveBeenCalledTimes(changes.length)
})

test('notices an application that is installed during a read', async () => {
  put('Notes.app/Contents/Info.plist')
  const cache = createInstalledAppsCache({ ...system('darwin'), roots: () => [root] })
  expect(await cache.names()).toEqual(['Notes'])
  put('Paint.app/Contents/Info.plist')
  await soon.passes(async () => expect(await cache.names()).toEqual(['Notes', 'Paint']))
  cache.clear()
})
