import { expect, test } from 'vitest'
import {
  ALLOWED_COMBOS,
  isKeyName,
  isTabSwitchChord,
  isWin32ElevationChord,
  normalizeCombo,
  plainCombo,
  win32CharToChord,
} from './key-chords.ts'

test.each([
  ['Cmd+Shift+T', 'cmd+shift+t'],
  [' cmd + shift + t ', 'cmd+shift+t'],
  ['shift+command+shift+t', 'cmd+shift+t'],
  ['shift+option+control+meta+F12', 'cmd+ctrl+alt+shift+f12'],
  ['Return', 'enter'],
  ['cmd+,', 'cmd+comma'],
  ['cmd+?', 'cmd+shift+slash'],
  ['?', '?'],
  ['pagedown', 'pagedown'],
  ['fn + delete', 'delete'],
  ['cmd+t+w', undefined],
  ['cmd++t', undefined],
  ['cmd+t+', undefined],
  ['+', undefined],
  [' ', undefined],
  ['shift+cmd', undefined],
])('parses the chord "%s" as %s', (combo, signature) => {
  expect(normalizeCombo(combo)?.signature).toBe(signature)
})

test.each([
  ['⌘⇧S', 'cmd+shift+s'],
  ['command s', 'cmd+s'],
  ['Ctrl-C', 'ctrl+c'],
  ['option-command-esc', 'cmd+alt+escape'],
  ['cmd++', 'cmd+equal'],
  ['+', 'shift+equal'],
  ['cmd+-', 'cmd+minus'],
  ['Page Down', 'pagedown'],
  ['⌘⌫', 'cmd+backspace'],
  ['cmd →', 'cmd+right'],
  ['⎋', 'escape'],
  ['hello there', 'hello there'],
])('reads "%s" as the chord %s', (written, signature) => {
  expect(normalizeCombo(plainCombo(written))?.signature).toBe(signature)
})

test('allows fifty chords, each by its signature', () => {
  expect(ALLOWED_COMBOS.size).toBe(50)
  for (const combo of ALLOWED_COMBOS) {
    const chord = normalizeCombo(combo)
    expect([chord?.signature, isKeyName(chord!.key)]).toEqual([combo, true])
  }
  expect(isKeyName('hyper')).toBe(false)
})

test.each([
  ['Ctrl+Shift+Enter', true],
  ['cmd+shift+return', true],
  ['ctrl+shift+KP_Enter', true],
  ['ctrl+shift+alt+enter', false],
  ['ctrl+enter', false],
])('recognises the chord that runs as administrator: %s', (combo, expected) => {
  expect(isWin32ElevationChord(combo)).toBe(expected)
})

test.each([
  ['Command+2', true],
  ['cmd+}', true],
  ['cmd+shift+[', true],
  ['control+shift+tab', true],
  ['cmd+option+left', true],
  ['cmd+shift+2', false],
  ['ctrl+alt+tab', false],
  ['cmd+0', false],
  ['tab', false],
])('recognises the chords that switch tabs: %s', (combo, expected) => {
  expect(isTabSwitchChord(combo)).toBe(expected)
})

test('maps a character to its chord where one exists', () => {
  const chords = [...`aZ9 \t\n,'[=!é`].map((char) => win32CharToChord(char)?.signature)
  expect(chords).toEqual([
    ...['a', 'shift+z', '9', 'space', 'tab', 'enter', 'comma', 'quote', 'bracketleft', 'equal'],
    ...[undefined, undefined],
  ])
})
