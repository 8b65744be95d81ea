/*
 * Checks that a German private-window label counts only on a toolbar button: the same word on a
 * form's button, a page tab or plain text must not match.
 */
import { expect, it } from 'vitest'
import { isPrivateWindow } from './sensitive-screen.ts'

const document = 'https://survey.example/'

it.each([
  ['the button for profiles', { tag: 'popupbutton', label: 'Inkognito (2)' }, true],
  ['a choice in a form', { tag: 'button', label: 'Inkognito', target: { document } }, false],
  ['the tab of a page', { tag: 'tab', label: 'Inkognito' }, false],
  ['a text', { tag: 'text', label: 'Inkognito' }, false],
])('tells a private window of a German Chrome by %s: %j', (_name, row, isPrivate) => {
  expect(isPrivateWindow('Gezeiten', [row], 'Google Chrome')).toBe(isPrivate)
})
