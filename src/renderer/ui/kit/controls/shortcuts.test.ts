/*
 * Checks how key events are matched to shortcut strings and how these strings are written out. The
 * platform is passed in each time, so the results don't depend on the machine that runs the tests.
 */
import { expect, it } from 'vitest'
import { ariaKeyshortcuts, formatShortcut, matchesShortcut } from './shortcuts.ts'

const press = (key: string, code: string, ...modifiers: string[]) => ({
  key,
  code,
  metaKey: modifiers.includes('meta'),
  ctrlKey: modifiers.includes('control'),
  altKey: modifiers.includes('alt'),
  shiftKey: modifiers.includes('shift'),
})

// The key's position counts only when the typed character is no plain letter or digit. So "." on
// KeyE matches E, but "f" on the same key doesn't. An extra modifier, such as Shift with "mod+k",
// rules out a match.
it.each([
  { shortcut: 'mod+k', apple: true, event: press('k', 'KeyK', 'meta'), matches: true },
  { shortcut: 'mod+k', apple: true, event: press('k', 'KeyK', 'control'), matches: false },
  { shortcut: 'mod+k', apple: false, event: press('k', 'KeyK', 'control'), matches: true },
  { shortcut: 'mod+k', apple: false, event: press('K', 'KeyK', 'control', 'shift'), matches: false },
  // The digit row of a French keyboard.
  { shortcut: 'mod+1', apple: true, event: press('&', 'Digit1', 'meta'), matches: true },
  { shortcut: 'Alt+E', apple: true, event: press('´', 'KeyE', 'alt'), matches: true },
  // On a Dvorak keyboard the key of E types another letter.
  { shortcut: 'E', apple: true, event: press('.', 'KeyE'), matches: true },
  { shortcut: 'E', apple: true, event: press('f', 'KeyE'), matches: false },
  { shortcut: 'escape', apple: true, event: press('Escape', 'Escape'), matches: true },
])('matches $shortcut with $event.key ($event.code): $matches', ({ shortcut, apple, event, matches }) => {
  expect(matchesShortcut(event, shortcut, apple)).toBe(matches)
})

it('writes shortcuts for people and for screen readers', () => {
  expect([ariaKeyshortcuts('mod+k', true), ariaKeyshortcuts('mod+k', false)]).toEqual(['Meta+K', 'Control+K'])
  // Modifiers keep the order in which they were written, and Apple's symbols are joined without a
  // plus.
  expect([formatShortcut('shift+mod+k', true), formatShortcut('mod+k', false)]).toEqual(['⇧⌘K', 'Ctrl+K'])
})
