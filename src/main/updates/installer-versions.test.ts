/*
 * Checks how versions are read from Windows installers, using small programs built in memory and
 * written to temporary files. It covers the comparison with the feed and the running version,
 * malformed files that must give null instead of an error, and the parser on damaged bytes.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { checkDownloadedInstaller, readInstallerVersions } from './installer-versions.ts'
import { type InstallerShape, installerOf, versionBlock, versionResource } from './updates.testing.ts'
import { parseVersionInfo } from './version-resource.ts'

/**
 * A new folder for each call keeps files of the same name apart.
 */
function fileOf(bytes: Buffer): string {
  const path = join(mkdtempSync(join(tmpdir(), 'jarn-installer-')), 'Jarn Setup.exe')
  writeFileSync(path, bytes)
  return path
}

test.each<[string, Record<string, string>, boolean, string]>([
  ['the feed’s version', { ProductVersion: '1.4.0' }, true, '1.4.0'],
  ['its four-part form', { FileVersion: '1.4.0.1', ProductVersion: '1.4.0.0' }, true, '1.4.0'],
  ['it as the file version only', { ProductVersion: '1.4.0.1', FileVersion: '1.4.0' }, true, '1.4.0'],
  ['another one', { ProductVersion: '1.4.1', FileVersion: '1.4' }, false, '1.4.1'],
])('checks an installer that names %s', async (_what, strings, ok, bundleVersion) => {
  const path = fileOf(installerOf({ strings }))
  expect(await checkDownloadedInstaller(path, '1.4.0', '1.3.9')).toEqual({ ok, bundleVersion })
  // The same file is refused once 1.4.0 is already running, since an update has to be newer.
  expect((await checkDownloadedInstaller(path, '1.4.0', '1.4.0')).ok).toBe(false)
})

test('a 32-bit program is read as well', async () => {
  const path = fileOf(installerOf({ strings: { ProductVersion: '1.4.0' }, wide: false }))
  expect(await readInstallerVersions(path)).toEqual({ productVersion: '1.4.0', fileVersion: null })
})

const strings = { ProductVersion: '1.4.0' }
// Several rows sit at a limit: 97 sections is one too many, and 128 bytes end before the resource
// entry, which needs 112 + 24 = 136. A size of 16 MiB passes the limit but not the bounds of the
// file; one byte more fails the limit itself.
test.each<[string, Buffer | InstallerShape]>([
  ['no program', Buffer.from('#!/bin/sh')],
  ['a cut program', installerOf({ strings }).subarray(0, 500)],
  ['too many sections', { strings, sectionCount: 97 }],
  ['no room for the resource directory', { strings, optionalSize: 128 }],
  ['more resources than the file holds', { strings, resourcesSize: 16 * 1024 * 1024 }],
  ['too many resources', { strings, resourcesSize: 16 * 1024 * 1024 + 1 }],
  ['no versions', { strings: { CompanyName: 'Example' } }],
])('a file with %s has no version', async (_what, shape) => {
  const path = fileOf(Buffer.isBuffer(shape) ? shape : installerOf(shape))
  expect(await readInstallerVersions(path)).toBeNull()
  expect(await checkDownloadedInstaller(path, '1.4.0', '1.3.9')).toEqual({ ok: false, bundleVersion: null })
})

test('uses the first language’s versions, and never throws on a damaged file', () => {
  // The second language fills in the product version that the first lacks, but its file version
  // "9" must not replace the first one's.
  const resource = versionResource(
    { CompanyName: 'Exämple', FileVersion: '1.4.0.0' },
    { FileVersion: '9', ProductVersion: '1.4.0' },
  )
  expect(parseVersionInfo(resource)).toEqual({ productVersion: '1.4.0', fileVersion: '1.4.0.0' })
  expect(parseVersionInfo(versionBlock('OTHER', ''))).toBeNull()
  // Every position is tried twice, overwritten and as the cut-off point. A throw alone fails the
  // test, so no result is compared.
  for (let at = 0; at < resource.length; at++) {
    const damaged = Buffer.from(resource)
    damaged[at] = 0xff
    parseVersionInfo(damaged)
    parseVersionInfo(resource.subarray(0, at))
  }
})
