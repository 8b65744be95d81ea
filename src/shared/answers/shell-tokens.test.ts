/*
 * Checks that tokenizing a shell line loses no character and gives its words the expected kinds.
 */
import { expect, test } from 'vitest'
import { tokenizeShellLine } from './shell-tokens.ts'

test.each([
  ['sudo make install -j4', 'bin bin plain flag'],
  ['FOO=1 ./run.sh > out.log 2>&1', 'env bin op path op'],
  ["echo 'hi there' a#b # greet", 'bin string plain comment'],
  ['ls|wc -l && sleep 30 &', 'bin op bin flag op bin plain op'],
  ['echo "a \\" | b\\', 'bin string'],
])('splits %s', (line, kinds) => {
  const tokens = tokenizeShellLine(line)
  expect(tokens.map(({ text }) => text).join('')).toBe(line)
  // Spaces are plain tokens too and are left out before the kinds are compared.
  expect(tokens.filter(({ text }) => text.trim()).map(({ kind }) => kind)).toEqual(kinds.split(' '))
})
