/*
 * Checks how written key combinations become chords: first single texts, then table cells that
 * hold several, then the sections skipped for other systems. Null stands for texts that must not
 * be taken for keys. One test hands the chords on to the shared keyboard code, so that both
 * notations stay compatible.
 */
import { expect, it } from 'vitest'
import { normalizeCombo, plainCombo } from '../../../../shared/desktop/keys.ts'
import { sectionize } from '../../../../shared/page-text/sections.ts'
import { parseKeyCombo } from './key-combo.ts'
import { pickMacCombo } from './mac-combo.ts'
import { nonMacSections } from './other-platforms.ts'

// The limit of 60 characters counts after spaces are collapsed: 70 spaces before P pass, while
// "Cmd+" and 60 letters make 64 and fail.
it.each([
  ['⌘⇧P', 'cmd+shift+p'],
  ['Cmd+Shift+P', 'cmd+shift+p'],
  ['cmd shift p', 'cmd+shift+p'],
  ['**Command–Shift–P** on a Mac', 'cmd+shift+p'],
  ['⌥ Option ⌘ Command `K`', 'cmd+option+k'],
  ['Ctrl/Cmd + K', 'cmd+k'],
  ['⌘K ⌘S', 'cmd+k cmd+s'],
  ['⌘K or ⌘S', null],
  ['Cmd+K, then Cmd+S', 'cmd+k cmd+s'],
  ['Cmd+K then s', 'cmd+k s'],
  ['a, b, c, d', null],
  ['Cmd+1–9', 'cmd+1-9'],
  ['1-9', null],
  ['Command-Period (.)', 'cmd+.'],
  ['Cmd+.', 'cmd+.'],
  ['Cmd+Shift+?', 'cmd+shift+?'],
  ['⌃⌥⌘.', 'cmd+ctrl+option+.'],
  ['⌘+', 'cmd++'],
  ['Hold Command.', null],
  ['Command Ctrl +Shift+N', 'cmd+shift+n'],
  ['Enter key', 'enter'],
  ['Press Enter to confirm.', null],
  ['Enter', 'enter'],
  ['F10', 'f10'],
  ['F19', 'f19'],
  ['F20', null],
  ['P', null],
  ['Delete', null],
  [`Cmd+${' '.repeat(70)}P`, 'cmd+p'],
  [`Cmd+${'P'.repeat(60)}`, null],
])('reads the combination %s', (text, combo) => {
  expect(parseKeyCombo(text)).toBe(combo)
})

it.each([
  ['p', 'p'],
  ['?', '?'],
  [',', null],
  ['Up arrow', 'up'],
])('reads the lone key %s of a shortcut table', (text, combo) => {
  expect(parseKeyCombo(text, { loose: true })).toBe(combo)
})

// A combination with cmd or option wins wherever it stands in the cell. Without one the first
// readable combination is taken, which is why ctrl+y comes out.
it.each([
  ['Ctrl+C / ⌘C', 'cmd+c'],
  ['Ctrl+C/Cmd+C', 'cmd+c'],
  ['`Ctrl+Shift+T`, or', null],
  ['Ctrl+Y or Ctrl+Shift+Z', 'ctrl+y'],
  ['⌘/', 'cmd+/'],
  ['`⌘``Shift``A`', 'cmd+shift+a'],
  ['<kbd>⌘</kbd><kbd>A</kbd>', 'cmd+a'],
  ['⌘K (Ctrl+K on Windows)', 'cmd+k'],
  ['Command+Option+Shift+V Ctrl+Alt+Shift+V', 'cmd+option+shift+v'],
])('picks the Mac combination of the cell %s', (cell, combo) => {
  expect(pickMacCombo(cell)).toBe(combo)
})

// "⌘?" gains shift and lands on the slash key, while "⌘+" becomes the equal key without shift.
it('writes chords that the keyboard input accepts', () => {
  const chords = ['⌥⌘↑', '⌘+', '⌘?', 'Cmd+Page Down', 'Cmd+Return', 'Shift+Cmd+,'].map(
    (text) => parseKeyCombo(text)!,
  )
  expect(chords.map((chord) => normalizeCombo(plainCombo(chord))?.signature)).toEqual([
    'cmd+alt+up',
    'cmd+equal',
    'cmd+shift+slash',
    'cmd+pagedown',
    'cmd+enter',
    'cmd+shift+comma',
  ])
})

// "Files" goes because it is nested under "Windows". "Arrange windows" means the windows of an
// app, and "Windows and Mac" stays because it names the Mac.
it('skips the sections about other systems', () => {
  const sections = sectionize(
    'a\n# Keys\nb\n## Windows\nc\n### Files\nd\n## Arrange windows\ne\n## Windows and Mac\nf\n## Shortcuts for Windows\ng',
  )
  expect([...nonMacSections(sections)].map(({ body }) => body)).toEqual(['c', 'd', 'g'])
})
