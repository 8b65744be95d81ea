/*
 * Pins down which input is accepted as a menu path and which commands are refused. Null means
 * opposite things in the two tables: a rejected path in the first, an allowed command in the
 * second.
 */
import { expect, test } from 'vitest'
import { cleanMenuPath, menuPathRefusal } from './menu-path.ts'

// Outer and repeated spaces are tidied, but a tab rejects the path. A single title, nine titles or
// a title of 201 characters is refused too.
test.each([
  [
    [' File ', 'New   Window'],
    ['File', 'New Window'],
  ],
  [['File'], null],
  [['File', ' '], null],
  [['File', 'New\tWindow'], null],
  [['File', 7], null],
  [['File', 'x'.repeat(201)], null],
  [Array(9).fill('File'), null],
  ['File', null],
])('accepts only a valid command path: %j', (path, expected) => {
  expect(cleanMenuPath(path)).toEqual(expected)
})

// Many rows come in pairs, because one word does not decide: `Exit` is refused but `Exit Full
// Screen` is not. Parent titles count as well, as `Move To > Trash` shows.
test.each([
  ['File > New', null],
  ['File > Save', null],
  ['Notes > Quit Notes', 'quit-item'],
  ['Apple > Log Out Robin…', 'quit-item'],
  ['File > Exit', 'quit-item'],
  ['View > Exit Full Screen', null],
  ['Edit > Delete', 'dangerous-item'],
  ['Edit > Undo Delete', null],
  ['Report > Don’t Send', null],
  ['File > Move To > Trash', 'dangerous-item'],
  ['Message > Send Again', 'dangerous-item'],
  ['Arrange > Send to Back', null],
  ['Git > Revert Changes…', 'dangerous-item'],
  ['Account > Cancel Subscription', 'dangerous-item'],
  ['Account > Subscription Plans', null],
  ['History > Clear History…', 'dangerous-item'],
  ['Format > Clear Formatting', null],
  // Only a view is cleared, unless the menu itself is about something else.
  ['Edit > Find > Clear Search', null],
  ['Move Mail > To Trash > Clear Filters', 'dangerous-item'],
  // In other languages
  ['Ablage > In den Papierkorb legen', 'dangerous-item'],
  ['Édition > Supprimer', 'dangerous-item'],
  ['Édition > Annuler Supprimer', null],
  ['Disponer > Enviar al fondo', null],
  ['Bearbeiten > Filter löschen', null],
])('refuses commands that quit or destroy something: %s', (path, expected) => {
  expect(menuPathRefusal(path.split(' > '))).toBe(expected)
})
