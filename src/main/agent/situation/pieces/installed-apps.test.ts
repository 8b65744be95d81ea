/*
 * Checks that running apps and Jarn's own builds are left out, and that an installed app sharing a
 * word with the ask moves to the front.
 */
import { expect, it } from 'vitest'
import { installedAppNames } from './installed-apps.ts'

const INSTALLED = ['Chat.app', 'Jarn.app', 'Jarn Dev.app', 'Notes.app', 'Safari.app']

it.each([
  ['an ask that names an app', 'open notes please', ['Notes', 'Chat']],
  ['an ask that only shares a word with one', 'leave notes for Tomas', ['Notes', 'Chat']],
  ['an ask that names none', 'what does Tomas want from me?', ['Chat', 'Notes']],
])('lists the apps that are not running for %s', (_, said, expected) => {
  expect(installedAppNames(said, INSTALLED, ['Safari'])).toEqual(expected)
})
