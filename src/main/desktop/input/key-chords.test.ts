/*
 * Pins the allowed chords and their recognisers to the shared key parser. Combos go in as callers
 * may spell them, with aliases, mixed case and bare characters, and come out as a normalised
 * signature or a yes or no.
 */
import { expect, test } from 'vitest'
import { isKeyName, normalizeCombo } from '../../../shared/desktop/keys.ts'
import { ALLOWED_COMBOS, isTabSwitchChord, isWin32ElevationChord, win32CharToChord } from './key-chords.ts'

test('allows fifty chords, each by its signature', () => {
  expect(ALLOWED_COMBOS.size).toBe(50)
  for (const combo of ALLOWED_COMBOS) {
    const chord = normalizeCombo(combo)
    // Each entry must already be its own signature, because the lookup uses the normalised form:
    // an entry with an alias or another order of modifiers would never match.
    expect([chord?.signature, isKeyName(chord!.key)]).toEqual([combo, true])
  }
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
  // Twelve characters go in. The last two, a shifted sign and a letter outside a to z, have no
  // chord and give undefined.
  const chords = [...`aZ9 \t\n,'[=!é`].map((char) => win32CharToChord(char)?.signature)
  expect(chords).toEqual([
    ...['a', 'shift+z', '9', 'space', 'tab', 'enter', 'comma', 'quote', 'bracketleft', 'equal'],
    ...[undefined, undefined],
  ])
})
