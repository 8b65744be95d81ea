import { expect, test } from 'vitest'
import { isCredentialApp, isTransientSurface } from './app-classes.ts'

test.each([
  ['Anything', 'com.1Password.1password', true],
  ['Bitwarden', '', true],
  ['Password Poker', '', false],
  ['Bitwarden', 'com.game.bitwarden', false],
  ['1Password', 'C:\\Apps\\1Password.exe', true],
  ['Bitwarden', 'notepad.exe', false],
])('recognises a password manager: %s (%s)', (name, bundle, expected) => {
  expect(isCredentialApp({ name, bundle })).toBe(expected)
})

test.each([
  ['Dock', 'com.apple.dock', true],
  ['Notification Center', '', true],
  ['Dock', 'com.game.dock', false],
  ['', 'SearchHost.exe', true],
  ['Notes', 'com.apple.Notes', false],
])('recognises a transient surface: %s (%s)', (owner, bundle, expected) => {
  expect(isTransientSurface({ owner, bundle })).toBe(expected)
})
