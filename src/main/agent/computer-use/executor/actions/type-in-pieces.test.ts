/*
 * Runs the piecewise typing against a fake field, a string that the type call changes and the
 * focused call reads back. The first table lets the helper time out in the last piece and checks
 * how many characters are reported as typed. The second breaks off the second piece with a front
 * change and checks whether the rest follows or the typing stops.
 */
import { expect, test } from 'vitest'
import { FRONT_CHANGED } from '../../../../desktop/focus/front-change.ts'
import { typeInPieces } from './type-in-pieces.ts'

const LINE = 'The train leaves at eight, from the second platform.'

/** `arrive` gives what the field shows when the helper's time runs out during the text's last piece. */
async function typeSlowly(text: string, before: string, arrive: (typed: string, piece: string) => string) {
  let value = before
  const result = await typeInPieces(text, {
    refusal: async () => null,
    async type(piece) {
      // The last piece is known by the text's ending, so a case must not have an earlier piece
      // that the text also ends with.
      const isLast = text.endsWith(piece)
      if (piece === '\t') value = ''
      else value = isLast ? arrive(value, piece) : value + piece
      return isLast ? { ok: false, error: 'typeraw timed out after 4460ms' } : { ok: true }
    },
    focused: async () => ({ value }),
    sleep: async () => {},
  })
  return result.ok ? 'all' : result.typed
}

// The line has 52 characters in pieces of 24, 24 and 4, so two keys of the last piece give 48 + 2
// = 50. Ada and the tab make 4, and Os adds 2, which gives 6.
test.each<[string, string, string, (typed: string, piece: string) => string, 'all' | number | null]>([
  ['all keys arrived', LINE, '', (typed, piece) => typed + piece, 'all'],
  ['all keys arrived before other text', 'Hello ', 'world', (typed, piece) => piece + typed, 'all'],
  ['the old text was selected', 'Hello', 'world', (_typed, piece) => piece, 'all'],
  ['a page keeps the last blank', 'Hello ', '\n', () => 'Hello\u00a0\n', 'all'],
  ['some keys arrived', LINE, 'Hi. ', (typed, piece) => typed + piece.slice(0, 2), 50],
  ['no key arrived, and the field held the text before', 'hello', 'hello', (typed) => typed, 0],
  ['some keys arrived after a tab', 'Ada\tOslo', '', (typed) => `${typed}Os`, 6],
  ['some emoji arrived', '👍🏽👍🏽 yes', '', () => '👍🏽👍🏽', 2],
  ['the field reformats what is typed', '5551234567', '', () => '(555) 123-4567', null],
])('tells how much was typed when %s', async (_name, text, before, arrive, typed) => {
  expect(await typeSlowly(text, before, arrive)).toBe(typed)
})

test.each([
  ['types the rest', true, { ok: true }, LINE],
  [
    'types nothing twice into an editor that does not tell its text,',
    false,
    { typed: null },
    LINE.slice(0, 29),
  ],
])(
  '%s when an app that came forward during the typing has gone again',
  async (_name, tells, outcome, text) => {
    let value = 'Hi. '
    let pieces = 0
    const result = await typeInPieces(LINE, {
      refusal: async () => null,
      async type(piece) {
        // Only the second call is cut, after 5 of its 24 characters, so 24 + 5 = 29 have arrived.
        // The other 19 come as a new piece if the field tells its text.
        const isCut = ++pieces === 2
        value += isCut ? piece.slice(0, 5) : piece
        return isCut ? { ok: false, error: FRONT_CHANGED } : { ok: true }
      },
      focused: async () => ({ value: tells ? value : '' }),
      sleep: async () => {},
    })
    expect(result).toMatchObject(outcome)
    expect(value).toBe(`Hi. ${text}`)
  },
)
