/*
 * Runs groups of key chords through isPlainKey, each group with one expected answer, including
 * other spellings of the same modifier.
 */
import { expect, it } from 'vitest'
import { isPlainKey } from './plain-keys.ts'

it.each([
  [
    'moves, selects, undoes or saves',
    true,
    'left shift+down alt+right shift+cmd+left tab shift+tab pagedown end',
  ],
  ['moves, selects, undoes or saves', true, 'cmd+a command+z Cmd+S arrowup'],
  ['may send', false, 'return enter cmd+enter ctrl+return numpadenter shift+cmd+d cmd+shift+s alt+s'],
  ['may delete', false, 'backspace delete cmd+backspace cmd+x # e'],
  ['may press or open something', false, 'space cmd+down cmd+o ctrl+up escape a cmd+v cmd+a+b cmd'],
])('a key that %s is a plain one: %s', (_, plain, keys) => {
  // Collecting the exceptions makes a failure name the chords that got the wrong answer.
  const others = keys.split(' ').filter((key) => isPlainKey(key) !== plain)
  expect(others).toEqual([])
})
