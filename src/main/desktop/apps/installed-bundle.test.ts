import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createInstalledBundleInfo, installedBundleDeps } from './installed-bundle.ts'

const plist = (entries: Record<string, string>) =>
  `<plist><dict>${Object.entries(entries).map(([key, value]) => `<key>${key}</key>\n  <string>${value}</string>`)}</dict></plist>`

let root: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'applications-'))
})
afterEach(() => rmSync(root, { recursive: true }))

function install(bundle: string, entries: Record<string, string>) {
  const path = join(root, bundle, 'Contents/Info.plist')
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, plist(entries))
}

function lookup(now = () => 0) {
  const run = vi.fn(async (_: string, args: readonly string[]) => {
    return { code: 0, stdout: await readFile(args.at(-1)!, 'utf8'), stderr: '' }
  })
  const deps = installedBundleDeps(() => [join(root, 'gone'), root], { name: 'darwin', run })
  return { run, bundleInfo: createInstalledBundleInfo({ ...deps, now }) }
}

test('finds an application by its name, in a vendor’s subfolder, or by the end of its name', async () => {
  install('Notes.app', { CFBundleIdentifier: 'com.apple.Notes', CFBundleName: 'Notes &amp; more' })
  install('Tools/Paint.app', { CFBundleDisplayName: 'Paint', CFBundleName: 'P' })
  install('Maker Chrome.app', { CFBundleIdentifier: 'maker.chrome' })
  install('Empty.app', {})
  const { bundleInfo } = lookup()
  expect(await bundleInfo(' Notes.app ')).toEqual({ id: 'com.apple.Notes', name: 'Notes & more' })
  expect(await bundleInfo('Paint')).toEqual({ id: '', name: 'Paint' })
  expect(await bundleInfo('chrome')).toEqual({ id: 'maker.chrome', name: '' })
  expect(await bundleInfo('Empty')).toBeNull()

  install('Other Chrome.app', { CFBundleIdentifier: 'other.chrome' })
  expect(await lookup().bundleInfo('Chrome')).toBeNull()
  expect(await lookup().bundleInfo('hrome')).toBeNull()
})

test.each(['../Notes', '.hidden', 'a:b', 'a\\b', ' '])('doesn’t look for %s', async (name) => {
  install('Notes.app', { CFBundleName: 'Notes' })
  expect(await lookup().bundleInfo(name)).toBeNull()
})

test('caches hits and misses for a while', async () => {
  let time = 0
  install('Notes.app', { CFBundleName: 'Notes' })
  const { bundleInfo, run } = lookup(() => time)
  expect(await bundleInfo('Later')).toBeNull()
  await bundleInfo('Notes')
  await bundleInfo('notes')
  expect(run).toHaveBeenCalledTimes(1)
  install('Later.app', { CFBundleName: 'Later' })
  expect(await bundleInfo('Later')).toBeNull()
  time = 3_600_000
  expect(await bundleInfo('Later')).toMatchObject({ name: 'Later' })
})
