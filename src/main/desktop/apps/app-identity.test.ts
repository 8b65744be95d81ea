import { expect, test } from 'vitest'
import { type AppIdentity, identityFromPair, parseAppIdentity, winAppIdentity } from './app-identity.ts'

const notes = { platform: 'darwin', id: 'com.apple.Notes', name: 'Notes' }

test.each<[object, boolean]>([
  [{ ...notes, bundleId: 'com.apple.notes' }, true],
  [{ ...notes, id: '' }, true],
  [{ ...notes, id: '', name: '' }, false],
  [{ ...notes, bundleId: 'com.apple.mail' }, false],
  [{ ...notes, platform: 'beos' }, false],
  [{ ...notes, path: '/Applications' }, false],
  [{ ...notes, platform: 'win32', exe: '' }, false],
  [{ ...notes, name: 'No\ntes' }, false],
  [{ ...notes, name: 'n'.repeat(121) }, false],
  [[notes], false],
])('accepts a stored identity only when it is entirely valid: %o', (raw, valid) => {
  expect(parseAppIdentity(raw)).toEqual(valid ? raw : undefined)
})

const word = { exe: 'winword.exe', processName: 'winword' }

test.each<[Parameters<typeof winAppIdentity>[0], Omit<AppIdentity, 'platform'>]>([
  [
    { processName: 'notepad' },
    { id: 'notepad.exe', exe: 'notepad.exe', processName: 'notepad', name: 'notepad' },
  ],
  [
    { exe: 'C:\\Office\\WINWORD.EXE', name: 'Word.EXE' },
    { ...word, id: 'winword.exe', name: 'Word' },
  ],
  [
    { aumid: 'Maker.Chat_8x!App', name: 'Chat' },
    { id: 'Maker.Chat_8x', aumid: 'Maker.Chat_8x!App', name: 'Chat' },
  ],
  [
    { exe: `C:\\${'x'.repeat(300)}.exe`, name: 'Long' },
    { id: '', name: 'Long' },
  ],
])('identifies a Windows application from the available facts: %o', (app, expected) => {
  const identity = winAppIdentity(app)
  expect(identity).toEqual({ platform: 'win32', ...expected })
  expect(parseAppIdentity(identity)).toEqual(identity)
})

test('identifies an application from a window list', () => {
  expect(identityFromPair('darwin', ' Notes ', 'com.apple.Notes')).toEqual({ ...notes, bundleId: notes.id })
  expect(identityFromPair('win32', '', 'WINWORD.EXE')).toMatchObject({ id: 'winword.exe', name: 'winword' })
  expect(identityFromPair('linux', ' ', '')).toBeUndefined()
})
