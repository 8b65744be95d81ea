/*
 * Checks the lexer and parser against a real bash, with random lines built from quotes, escapes
 * and blanks. Only lines that the parser reads as one command with no doubtful word are compared,
 * since a line marked as uncertain makes no claim. A second test sends random text through
 * quoteArg and parse and expects the same text back.
 */
import { spawnSync } from 'node:child_process'
import fc from 'fast-check'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { parse } from './parse.ts'
import { quoteArg } from './word.ts'

const PRINT = String.raw`printf '%s\0' `
const PIECES = [
  ...`ab=-/,.#!{}é \t\r'"\\$`,
  "''",
  '""',
  "'a ; b'",
  '"a | b"',
  '\\\n',
  '\\;',
  '\\>',
  "$'",
  "'\n'",
]

/**
 * The words that bash gives to printf; null for a line that bash refuses. The PATH is empty, and no piece can make an
 * unquoted operator harmful.
 */
function wordsByBash(lines: string[]): (string[] | null)[] {
  // A \1 ends the output of each line and a \2 stands for a failed eval, so one bash process can
  // answer for the whole batch. "set -f" keeps bash from expanding globs.
  const script = String.raw`set -f; for line; do eval "$line" || printf '\2'; printf '\1'; done`
  const { stdout } = spawnSync('/bin/bash', ['--norc', '-c', script, 'bash', ...lines], {
    cwd: tempFolder(),
    env: { PATH: '' },
    encoding: 'utf8',
  })
  const outputs = stdout.split('\x01').slice(0, -1)
  return outputs.map((output) => (output === '\x02' ? null : output.split('\0').slice(0, -1)))
}

it('reads the same words as bash, or marks the line as uncertain', () => {
  const tails = fc.sample(fc.array(fc.constantFrom(...PIECES), { maxLength: 9 }), 1500)
  // The fixed word "first" gives printf an argument even if the tail is empty; without one it
  // would still print a single NUL, as for an empty word. slice(2) drops printf and its format.
  const certain = tails
    .map((pieces) => `${PRINT}first ${pieces.join('')}`)
    .map((line) => ({ line, commands: parse(line) }))
    .filter(({ commands }) => commands.length === 1 && commands[0]!.redirects.length === 0)
    .map(({ line, commands }) => ({ line, words: commands[0]!.words.slice(2) }))
    .filter(({ words }) => words.every(({ dynamic, unsure, lossy }) => !dynamic && !unsure && !lossy))
  // Without this floor, a parser that marked nearly everything as uncertain would pass.
  expect(certain.length).toBeGreaterThan(500)
  const byBash = wordsByBash(certain.map(({ line }) => line))
  expect(byBash).toHaveLength(certain.length)
  for (const [index, { line, words }] of certain.entries())
    if (byBash[index])
      expect(
        words.map(({ value }) => value),
        JSON.stringify(line),
      ).toEqual(byBash[index])
})

it('reads a quoted argument back as the same literal word', () => {
  fc.assert(
    fc.property(fc.string(), (text) => {
      const words = parse(`echo ${quoteArg(text)}`)[0]!.words.slice(1)
      expect(words.map(({ quotedName: _, ...word }) => word)).toEqual([
        { value: text, subs: [], dynamic: false },
      ])
    }),
  )
})
