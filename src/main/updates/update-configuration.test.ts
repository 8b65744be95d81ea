import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { autoInstallAllowed, publisherNamesFromConfig, windowsFeedUrl } from './update-configuration.ts'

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
  const configure = (text: string) => writeFileSync(join(resources, 'app-update.yml'), text)
  expect(windowsFeedUrl(resources)).toBeUndefined()
  expect(autoInstallAllowed('win32', resources)).toBe(false)
  configure('url: " https://updates.example "')
  expect(windowsFeedUrl(resources)).toBe('https://updates.example')
  expect(autoInstallAllowed('win32', resources)).toBe(false)
  expect(autoInstallAllowed('darwin', resources)).toBe(true)
  configure('publisherName: Example Corp')
  expect(autoInstallAllowed('win32', resources)).toBe(true)
})
