/*
 * Checks which Windows paths count as programs or run when opened, and which names lead to a
 * settings page.
 */
import { expect, test } from 'vitest'
import { isProgramFile, runsOnOpen } from './windows-files.ts'
import { winSettingsUri } from './windows-settings.ts'

// `notes.txt:setup.exe` is split at the colon, and one program ending among the parts is enough. A
// folder called `Tools.exe` doesn't matter, as just the last path component is looked at.
test.each([
  ['C:\\Tools\\Setup.EXE', true, true],
  ['C:\\Tools\\setup.exe. . ', true, true],
  ['C:\\notes.txt:setup.exe', true, true],
  ['C:\\setup.exe::$DATA', true, true],
  ['C:/Tools/run.ps1', false, true],
  ['C:\\Tools.exe\\notes.txt', false, false],
  ['C:\\exe', false, false],
])('%s is a program: %s, and runs: %s', (path, program, runs) => {
  expect([isProgramFile(path), runsOnOpen(path)]).toEqual([program, runs])
})

// "constructor settings" gives null because the pages are in a Map, which doesn't find names
// inherited from Object.prototype.
test.each([
  ['Bluetooth settings', 'ms-settings:bluetooth'],
  ['the Wi-Fi Settings', 'ms-settings:network-wifi'],
  ['Settings > Date and time', 'ms-settings:dateandtime'],
  ['Settings', null],
  ['constructor settings', null],
  ['Bluetooth', null],
])('%s is the page %s', (name, uri) => {
  expect(winSettingsUri(name)).toBe(uri)
})
