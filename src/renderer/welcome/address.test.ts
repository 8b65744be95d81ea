/*
 * Checks how the welcome page reads its video, cues and hold time from the fragment of its
 * address.
 */
import { expect, it } from 'vitest'
import { cuesFromHash, holdFromHash, srcFromHash } from './address.ts'

it.each([
  ['#src=%2Fa%20b.mov&hold=9', 'jarn-app://pages/a%20b.mov'],
  ['#src=file%3A%2F%2F%2Fa.mov', null],
  ['#src=https%3A%2F%2Fexample.com%2Fa.mov', null],
  ['#src=%2F%2Fother%2Fa.mov', null],
  ['#hold=9', null],
])('plays only a video that is served beside the page: %s', (hash, expected) => {
  // `//other/a.mov` looks like a path but names another host, so it is refused like a foreign
  // protocol.
  expect(srcFromHash(hash, 'jarn-app://pages/welcome.html')).toBe(expected)
})

it('drops malformed cues, and sorts the others by their time', () => {
  // `ten:x` lacks a numeric time, and `3:Bad` has a capital letter.
  expect(cuesFromHash('#cues=5%3Arls%2C0%3Aterminal%2Cten%3Ax%2C3%3ABad')).toEqual([
    { name: 'terminal', at: 0 },
    { name: 'rls', at: 5 },
  ])
  expect(cuesFromHash('')).toEqual([])
})

it.each([
  ['#hold=800', 800],
  ['#src=a&hold=25000', 10_000],
  ['#hold=soon', 0],
  ['', 0],
])('pauses at each cue for what "%s" says', (hash, ms) => expect(holdFromHash(hash)).toBe(ms))
