/*
 * Checks which installer addresses are accepted relative to the feed's folder, and which checksum
 * is picked from a release.
 */
import { expect, test } from 'vitest'
import { feedInstallerSha512, updateFileRefusal } from './feed-files.ts'

const FEED = 'https://updates.example/jarn/win'

// An encoded slash stays within the last path segment, so ..%2F..%2FJarn.exe passes the folder
// check and fails as a name once decoded. A lone % can't be decoded and counts as a bad address.
test.each([
  ['Jarn Setup 1.4.0.exe', null],
  ['https://updates.example/jarn/win/1.4.0/Jarn%20(x64)+1.exe?from=feed', null],
  ['https://elsewhere.example/jarn/win/Jarn.exe', 'file_url'],
  ['http://updates.example/jarn/win/Jarn.exe', 'file_url'],
  ['../mac/Jarn.exe', 'file_url'],
  ['%2e%2e/Jarn.exe', 'file_url'],
  ['/jarn/windows/Jarn.exe', 'file_url'],
  ['', 'file_url'],
  [undefined, 'file_url'],
  ['%.exe', 'file_url'],
  ['Setup.EXE', 'file_name'],
  ['.Jarn.exe', 'file_name'],
  ['Jarn.exe.ps1', 'file_name'],
  ['..%2F..%2FJarn.exe', 'file_name'],
])('an installer at %j: %j', (url, refusal) => {
  // A good file comes first, so a refusal proves that the later one is checked too.
  expect(updateFileRefusal({ files: [{ url: 'Jarn.exe' }, { url }] }, FEED)).toBe(refusal)
  // The single path must give the same answer, also when the feed address ends in a slash.
  expect(updateFileRefusal({ files: [], path: url }, `${FEED}/`)).toBe(refusal)
})

test('refuses a feed without an address, and a web installer', () => {
  const release = { path: 'Jarn.exe' }
  expect(updateFileRefusal(release, undefined)).toBe('no_feed_url')
  expect(updateFileRefusal(release, 'no address')).toBe('file_url')
  expect(updateFileRefusal({ ...release, packages: {} }, FEED)).toBe('web_installer')
})

test('the checksum is that of the installer for this processor', () => {
  const files = [
    { url: 'Jarn-arm64.zip', sha512: 'zip' },
    { url: 'Jarn-x64.EXE?v=1', sha512: 'x64' },
    { url: 'Jarn-arm64.exe', sha512: 'arm64' },
  ]
  expect(feedInstallerSha512({ files }, 'arm64')).toBe('arm64')
  // No file names ia32, so the first installer is taken. The zip is not one, and the query and the
  // capitals of .EXE don't matter.
  expect(feedInstallerSha512({ files }, 'ia32')).toBe('x64')
  expect(feedInstallerSha512({ path: 'Jarn.exe', sha512: 'only' })).toBe('only')
  expect(feedInstallerSha512({ files: [null, { url: 'Jarn.exe', sha512: '' }] })).toBeUndefined()
})
