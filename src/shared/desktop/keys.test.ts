import { expect, test } from 'vitest'
import { isKeyName, isSubmitChord, normalizeCombo, plainCombo } from './keys.ts'

test.each([
  ['Cmd+Shift+T', 'cmd+shift+t'],
  [' cmd + shift + t ', 'cmd+shift+t'],
  ['shift+command+shift+t', 'cmd+shift+t'],
  ['shift+option+control+meta+F12', 'cmd+ctrl+alt+shift+f12'],
  ['Return', 'enter'],
  ['NumpadEnter', 'enter'],
  ['Meta+Enter', 'cmd+enter'],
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

test.each([
  ['Return', true],
  ['NumpadEnter', true],
  ['meta+enter', true],
  ['ctrl+shift+return', true],
  ['shift+enter', false],
  ['Option+Return', false],
  ['Enter key', false],
])('knows whether %s submits a text: %s', (combo, submits) => {
  expect(isSubmitChord(combo)).toBe(submits)
  expect(isKeyName(combo)).toBe(false)
})
