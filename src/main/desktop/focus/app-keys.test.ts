/*
 * Checks how applications are recognised from a name and a bundle, either of which may be empty.
 * On Windows the bundle is an executable's file name or path. The cases pair close matches with
 * near misses, since a rule that is too loose would take one app for another.
 */
import { posix, win32 } from 'node:path'
import { expect, test } from 'vitest'
import { isTerminalTarget, mapToAppKey } from './app-keys.ts'
import { createJarnAppTest } from './own-app.ts'
import { sameApp } from './same-app.ts'
import { isSystemAgentApp } from './system-agents.ts'

// "Decoder" contains "code" and "Xcode" ends in it, yet neither may get the key of "Code". An app
// without a key gives an empty string.
test.each([
  ['Terminal', '', 'terminal'],
  ['iTerm2', 'com.googlecode.iterm2', 'terminal'],
  ['PowerShell', 'pwsh.exe', 'terminal'],
  ['Claude', 'com.anthropic.claudefordesktop', 'claude-desktop'],
  ['Code', '', 'vscode'],
  ['Xcode', '', 'xcode'],
  ['Figma Beta', '', 'figma'],
  ['Decoder', 'org.decoder', ''],
])('%s (%s) has the key "%s"', (name, bundle, key) => {
  expect(mapToAppKey(name, bundle)).toBe(key)
})

test('treats terminals without their own key as terminals', () => {
  expect(isTerminalTarget('Ghostty', 'com.mitchellh.ghostty')).toBe(true)
  expect(isTerminalTarget('Warp', '')).toBe(true)
  expect(isTerminalTarget('Notes', 'com.apple.Notes')).toBe(false)
})

// The word "Agent" counts in an Apple bundle, but not in a name or in another maker's bundle.
test.each([
  ['', 'com.apple.SomethingAgent', true],
  ['Spotlight', '', true],
  ['Search', 'SearchHost.exe', true],
  ['Secret Agent', '', false],
  ['Agent', 'org.example.agent', false],
])('%s (%s) is an agent of the system: %s', (name, bundle, is) => {
  expect(isSystemAgentApp(name, bundle)).toBe(is)
})

// The expected bundle is the app's identifier on a Mac and the executable's file name in lower
// case on Windows. Passing in the path module lets both run on any system.
test.each([
  ['a Mac', posix, '/Applications/Jarn.app/Contents/MacOS/Jarn', 'com.jarn.desktop'],
  ['Windows', win32, 'C:\\Program Files\\Jarn\\Jarn.exe', 'jarn.exe'],
])('recognises Jarn on %s by name or bundle', (_, path, executable, bundle) => {
  const isJarnApp = createJarnAppTest({ os: { path }, application: { paths: { executable } } })
  expect([isJarnApp('Jarn', ''), isJarnApp('', bundle), isJarnApp('Jarn Dev', '')]).toEqual([
    true,
    true,
    true,
  ])
  // An empty name and bundle must not match, and "Jarndyce" shows that beginning with "Jarn" isn't
  // enough.
  expect([isJarnApp('', ''), isJarnApp('Jarndyce', 'org.jarndyce'), isJarnApp('Notes', '')]).toEqual([
    false,
    false,
    false,
  ])
})

// Here the executable is called Shell, so the name to recognise has to come from its path.
test('recognises a development build by its runtime', () => {
  const executable = '/code/Shell.app/Contents/MacOS/Shell'
  const isJarnApp = createJarnAppTest({ os: { path: posix }, application: { paths: { executable } } })
  expect(isJarnApp('Shell', 'org.example.shell')).toBe(true)
})

// Two known bundles decide over the names: "Notizen" and "Notes" match through theirs, while two
// apps called "Notes" with different ones don't. With a bundle missing, the names or the
// executable's name can still match. The version in `PremierePro.25` is ignored, but `AutoCAD2026`
// and `AutoCAD2027` stay apart. Two empty references are never the same app.
test.each([
  [{ name: 'Notes', bundle: 'com.apple.Notes' }, { name: 'notes', bundle: '' }, true],
  [{ name: 'Notizen', bundle: 'com.apple.Notes' }, { name: 'Notes', bundle: 'com.apple.notes' }, true],
  [{ name: 'Notes', bundle: 'com.apple.Notes' }, { name: 'Notes', bundle: 'org.example.notes' }, false],
  [{ name: 'Chrome', bundle: '' }, { name: 'Google Chrome', bundle: 'com.google.Chrome' }, true],
  [{ name: '', bundle: '' }, { name: '', bundle: '' }, false],
  [{ name: '', bundle: 'com.adobe.PremierePro' }, { name: '', bundle: 'com.adobe.PremierePro.25' }, true],
  [{ name: '', bundle: 'com.autodesk.AutoCAD2026' }, { name: '', bundle: 'com.autodesk.AutoCAD2027' }, false],
  [{ name: '', bundle: 'C:\\Adobe\\Photoshop.exe' }, { name: '', bundle: 'photoshop.exe' }, true],
  [{ name: 'AfterFX', bundle: '' }, { name: 'After Effects', bundle: 'afterfx.exe' }, true],
])('%o and %o are one application: %s', (one, other, same) => {
  expect(sameApp(one, other)).toBe(same)
})
