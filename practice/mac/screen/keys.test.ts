/*
 * Checks how chords are read from text and how they are shown.
 */
import { expect, it } from 'vitest'
import { chordSigns, parseChord } from './keys.ts'

const none = { meta: false, ctrl: false, alt: false, shift: false }

// A plus at the end is the key itself, so “ctrl++” gives the Equal key.
it.each([
  ['cmd+shift+k', { ...none, code: 'KeyK', meta: true, shift: true }, '⇧⌘K'],
  ['CommandOrControl+Plus', { ...none, code: 'Equal', meta: true }, '⌘='],
  ['Alt+Space', { ...none, code: 'Space', alt: true }, '⌥Space'],
  ['ctrl++', { ...none, code: 'Equal', ctrl: true }, '⌃='],
  ['Return', { ...none, code: 'Enter' }, '↩'],
  ['cmd+grave', { ...none, code: 'Backquote', meta: true }, '⌘`'],
  ['F5', { ...none, code: 'F5' }, 'F5'],
])('reads “%s” and shows it', (text, chord, signs) => {
  expect(parseChord(text)).toEqual(chord)
  expect(chordSigns(text)).toBe(signs)
})

// “a+b” fails at its second key; “cmd+” stays one word, which names neither a modifier nor a key.
it.each(['', 'cmd', 'cmd+', 'a+b', 'cmd+nothing'])('finds no chord in “%s”', (text) => {
  expect(parseChord(text)).toBeUndefined()
})
