/*
 * Checks which asks count as opening another app; 'chrome' is part of 'google chrome', so asking
 * for it does not.
 */
import { expect, test } from 'vitest'
import { opensUnfocusedApp } from './unfocused-app.ts'

test.each([
  ['Please open the Notes app', true],
  ['open Chrome and search for cats', false],
  ['open a new tab', false],
  ['what is open today?', false],
])('with Google Chrome in front, %j opens another app: %s', (said, opens) => {
  expect(opensUnfocusedApp(said, 'Google Chrome')).toBe(opens)
})
