/*
 * Checks which chord and label an ask gives, and which asks must press nothing.
 */
import { expect, test } from 'vitest'
import { localKeyboardIntent } from './keyboard.ts'

test.each([
  ['New tab', 'cmd+t', 'ctrl+t', 'New tab'],
  ['can you undo?', 'cmd+z', 'ctrl+z', 'Undo'],
  ['Redo, please.', 'cmd+shift+z', 'ctrl+y', 'Redo'],
  ['go to the next tab', 'ctrl+tab', 'ctrl+tab', 'Next tab'],
  ['zoom to 100%', 'cmd+0', 'ctrl+0', 'Reset zoom'],
  ['go back a page', 'cmd+bracketleft', 'alt+left', 'Back'],
  ['press shift plus control-T', 'ctrl+shift+t', 'ctrl+shift+t', 'Press Ctrl+Shift+T'],
  ['press f twelve', 'f12', 'f12', 'Press F12'],
  ['hit the delete key', 'backspace', 'delete', 'Press Backspace'],
  ['hit media play/pause', 'AudioPlay', 'AudioPlay', 'Press Play/Pause'],
])('%j is %j on macOS and %j on Windows', (ask, mac, windows, label) => {
  // The label is compared on macOS only, since "delete" is labelled Backspace there but not on
  // Windows.
  expect(localKeyboardIntent(ask, 'darwin')).toMatchObject({ combo: mac, label })
  expect(localKeyboardIntent(ask, 'win32')?.combo).toBe(windows)
})

// "undo?" is refused because a question mark is trimmed only after a polite opening such as "can
// you". "cmd command" names one modifier twice, and the function keys stop at f12.
test.each([
  "don't close the tab",
  'copy and paste',
  'undo?',
  'press enter when it loads',
  'press cmd command t',
  'press f13',
  'press the submit button',
  'go back',
])('%j presses nothing', (ask) => {
  expect(localKeyboardIntent(ask, 'darwin')).toBeNull()
})
