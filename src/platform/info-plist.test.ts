/*
 * Checks how values are read from property list text, then how a bundle's list is loaded from
 * disk. The text tests pass XML straight to the parsers, while the last writes a real temporary
 * bundle and fakes only the converting tool.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { plistFlag, plistString, readInfoPlistXml } from './info-plist.ts'

test('reads only the text that belongs to the key', () => {
  const xml = '<key>CFBundleNameX</key><string>no</string><key>CFBundleName</key><true/><string>no</string>'
  // The key is matched with its tags, so CFBundleNameX is passed over; the string after `<true/>`
  // isn't directly behind the key, so it doesn't count.
  expect(plistString(xml, 'CFBundleName')).toBe('')
  expect(plistString(xml, 'CFBundle.*')).toBe('')
})

test.each([
  ['\n  <true />', true],
  ['<string> Yes </string>', true],
  ['<integer>2</integer>', true],
  ['<false/>', false],
  ['<integer>0</integer>', false],
  ['<integer>01</integer>', false],
  ['<string>no</string><true/>', false],
])('reads %s as the flag value %s', (value, set) => {
  expect(plistFlag(`<key>LSUIElement</key>${value}`, 'LSUIElement')).toBe(set)
  expect(plistFlag(`<key>LSUIElement</key>${value}`, 'UIElement')).toBe(false)
})

test('converts a binary property list, or reports that it can’t', async () => {
  const bundle = mkdtempSync(join(tmpdir(), 'bundle-'))
  mkdirSync(join(bundle, 'Contents'))
  const plist = join(bundle, 'Contents/Info.plist')
  writeFileSync(plist, 'bplist00…')
  const run = vi.fn(async (_: string, args: readonly string[]) => {
    // Echoes the last argument, which shows that the tool was given the list's path.
    return { code: 0, stdout: `<plist>${args.at(-1)}`, stderr: '' }
  })
  expect(await readInfoPlistXml(bundle, { run })).toBe(`<plist>${plist}`)
  run.mockResolvedValueOnce({ code: 1, stdout: 'half', stderr: 'not a property list' })
  expect(await readInfoPlistXml(bundle, { run })).toBeNull()
  // Without the "bplist" prefix the file is decoded directly; the fake would have returned the
  // path instead of "é".
  writeFileSync(plist, '<plist>é')
  expect(await readInfoPlistXml(bundle, { run })).toBe('<plist>é')
  rmSync(bundle, { recursive: true })
  expect(await readInfoPlistXml(bundle, { run })).toBeNull()
})
