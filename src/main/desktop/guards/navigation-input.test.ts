/*
 * Checks when a Return belongs to a quick switcher or a search instead of a message. The times are
 * passed in, so the limit on a chord's age is tested without waiting.
 */
import { expect, test } from 'vitest'
import { isNavigationReturn, isSearchFocus, noteNavInput, switcherMissed } from './navigation-input.ts'

const field = { none: false, role: 'AXTextField', subrole: '', autocomplete: false }
const composer = { ...field, role: 'AXTextArea', label: 'Message to #general' }

// The chord's record must come back as the same object, so typing doesn't renew its time. A line
// break at the end of the text, another app or a click clears it. At 60,000 the chord is 59,000 ms
// old, past the limit of 20,000.
test('remembers a switcher’s chord while a name is typed after it', () => {
  const chord = noteNavInput(null, 'Key', ' Cmd + K ', 'Slack', 1000)
  expect(chord).toEqual({ app: 'Slack', at: 1000 })
  expect(noteNavInput(chord, 'type', 'general', 'slack', 1100)).toBe(chord)
  expect(noteNavInput(chord, 'type', 'general\n ', 'Slack', 1100)).toBeNull()
  expect(noteNavInput(chord, 'type', 'general', 'Notes', 1100)).toBeNull()
  expect(noteNavInput(chord, 'left_click', '', 'Slack', 1100)).toBeNull()

  expect(isNavigationReturn(chord, 'Slack', field, 2000)).toBe(true)
  expect(isNavigationReturn(chord, 'Slack', composer, 2000)).toBe(false)
  expect(isNavigationReturn(chord, 'Slack', null, 2000)).toBe(false)
  expect(isNavigationReturn(chord, 'Slack', field, 60_000)).toBe(false)
  expect(switcherMissed(chord, 'Slack', composer, 2000)).toBe(true)
  expect(switcherMissed(chord, 'Slack', field, 2000)).toBe(false)
})

// Autocomplete makes a text field a search only if its label doesn't suggest a message, and "none"
// overrules even a search role.
test.each([
  [{ ...field, subrole: 'axsearchfield' }, true],
  [{ ...field, autocomplete: true }, true],
  [{ ...composer, autocomplete: true }, false],
  [{ ...field, label: 'Reply', autocomplete: true }, false],
  [field, false],
  [{ ...field, none: true, role: 'AXSearchField' }, false],
])('distinguishes a search from a message: %o', (focus, expected) => {
  expect(isSearchFocus(focus)).toBe(expected)
})
