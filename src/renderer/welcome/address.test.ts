import { expect, it } from 'vitest'
import { cuesFromHash, holdFromHash, srcFromHash } from './address.ts'

const PAGE = 'file:///app/renderer/welcome.html'

it.each([
  ['a file', '#src=file%3A%2F%2F%2Fapp%2Fa%20b.mov&hold=9', PAGE, 'file:///app/a%20b.mov'],
  ['another site', '#src=https%3A%2F%2Fexample.com%2Fa.mov', PAGE, null],
  ['no video', '#hold=9', PAGE, null],
  [
    'a file that the host serves',
    '#src=%2Fa.mov',
    'http://welcome.localhost:1/w',
    'http://welcome.localhost:1/a.mov',
  ],
  ['another server', '#src=http%3A%2F%2Fother.localhost%3A1%2Fa.mov', 'http://welcome.localhost:1/w', null],
])('plays only files of this computer: %s', (_name, hash, page, expected) => {
  expect(srcFromHash(hash, page)).toBe(expected)
})

it('drops malformed cues, and sorts the others by their time', () => {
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
