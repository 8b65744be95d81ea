/*
 * Tables of input and expected output pin how chords are spelled and which sentence of an
 * instruction is kept.
 */
import { expect, it } from 'vitest'
import { speakKeys, stepExplanation } from './instructions.ts'

// "salt" only ends in a modifier's name and "save" only begins with a key, so the last row stays
// unchanged.
it.each([
  ['Press cmd+Shift+s.', 'Press Command Shift S.'],
  ['Press ⌘⇧n, then alt+f12 or Ctrl+Enter', 'Press Command Shift N, then Option F12 or Control Return'],
  ['Press cmd+, now', 'Press Command , now'],
  ['The salt+a and cmd+save stay', 'The salt+a and cmd+save stay'],
])('speaks the keys in "%s"', (text, spoken) => expect(speakKeys(text)).toBe(spoken))

// The 60-word row is cut at 236 characters, inside its 48th word, which leaves 47 whole words and
// the ellipsis.
it.each([
  ['[Warm] Open **notes.txt**  now. Then save.', 'Open notes.txt now.'],
  ['Click `Save`', 'Click Save.'],
  ['Great job! Now click Share. Then pick Mail.', 'Now click Share.'],
  ['2. Open Dr. No in the list.', 'Open Dr. No in the list.'],
  ['「保存」をクリックします。', '「保存」をクリックします。'],
  ['word '.repeat(60), `${'word '.repeat(47).trim()}…`],
  [' ', ''],
])('keeps the first plain sentence of an instruction (%#)', (say, line) =>
  expect(stepExplanation(say)).toBe(line),
)
