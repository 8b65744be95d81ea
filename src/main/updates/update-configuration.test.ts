/*
 * Checks how the build's update configuration is read and what it permits. Malformed or incomplete
 * text must yield no publishers instead of an error, and the Windows and macOS rules for automatic
 * installation are tried with a real folder and a fake access check.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { autoInstallAllowed, publisherNamesFromConfig, windowsFeedUrl } from './update-configuration.ts'

// Entries that are blank or not text are dropped, but a kept name is not trimmed, so " Example
// Corp" keeps its space.
test.each([
  ['publisherName: Example Corp', ['Example Corp']],
  ['publisherName: ["  ", 7, " Example Corp"]', [' Example Corp']],
  ['url: https://updates.example', []],
  ['- publisherName: Example Corp', []],
  ['publisherName: [', []],
  ['', []],
])('the publishers of %j are %j', (text, names) => {
  expect(publisherNamesFromConfig(text)).toEqual(names)
})

test('installs automatically on Windows only when it can verify the installer', () => {
  const resources = mkdtempSync(join(tmpdir(), 'jarn-resources-'))
  onTestFinished(() => rmSync(resources, { recursive: true }))
  const paths = { executable: process.execPath, resources }
  const configure = (text: string) => writeFileSync(join(resources, 'app-update.yml'), text)
  expect(windowsFeedUrl(resources)).toBeUndefined()
  expect(autoInstallAllowed('win32', paths)).toBe(false)
  configure('url: " https://updates.example "')
  expect(windowsFeedUrl(resources)).toBe('https://updates.example')
  // A feed address alone is not enough: without a publisher nothing can be verified.
  expect(autoInstallAllowed('win32', paths)).toBe(false)
  configure('publisherName: Example Corp')
  expect(autoInstallAllowed('win32', paths)).toBe(true)
})

test.each([
  ['a read-only volume', 'EROFS', false],
  ["the administrator's folder", 'EACCES', true],
  ['a folder of the user', undefined, true],
])('installs automatically on macOS unless that cannot work: from %s', (_place, code, allowed) => {
  // Only EROFS counts as a read-only volume; after EACCES the update is still allowed.
  const access = () => {
    if (code) throw Object.assign(new Error(code), { code })
  }
  expect(autoInstallAllowed('darwin', { executable: '/Jarn', resources: '' }, access)).toBe(allowed)
})
