/*
 * Checks stems, ranking and the entry style on commands that pass through `referenceOf`, so
 * deduplication and lookup forms take part in the results. Search cases go through
 * `searchCommands`; the ask case calls `rankReferences` itself to set the mode.
 */
import { expect, test } from 'vitest'
import { command, packOf } from '../known.testing.ts'
import { referenceOf } from '../reference/app-reference.ts'
import { searchCommands } from '../reference/search-commands.ts'
import { rankReferences } from './rank-references.ts'
import { stem } from './terms.ts'

// The endings are cut by length and not by grammar: "files" has more than four letters and loses
// "es", while "file" is too short to lose its "e".
test.each([
  ['created', 'creat'],
  ['creates', 'creat'],
  ['create', 'creat'],
  ['running', 'runn'],
  ['files', 'fil'],
  ['file', 'file'],
  ['class', 'class'],
  ['its', 'its'],
])('the stem of "%s" is "%s"', (word, expected) => {
  expect(stem(word)).toBe(expected)
})

const namesFor = (query: string, commands: ReturnType<typeof command>[]) =>
  searchCommands(referenceOf([packOf('stata', { commands })]), query).commands.map(({ name }) => name)

test('ranks an alias first, then a command with its arguments, the shortest completion and a misspelling', () => {
  const commands = [
    command('printf'),
    command('print'),
    command('LINE', 'Draws', { aliases: ['L'] }),
    command('len()'),
    command('MIRROR'),
  ]
  expect(namesFor(' l ', commands)[0]).toBe('LINE')
  expect(namesFor('line 0,0 10,10', commands)[0]).toBe('LINE')
  expect(namesFor('pri', commands)).toEqual(['print', 'printf'])
  expect(namesFor('len', commands)[0]).toBe('len()')
  // Two swapped letters cost two edits, the most that `NEAR_MAX` allows.
  expect(namesFor('mirorr', commands)).toEqual(['MIRROR'])
  expect(namesFor('?!', commands)).toEqual([])
})

test('drops what an ask only touches', () => {
  const { commands } = referenceOf([
    packOf('photoshop', {
      commands: [
        command('Layer mask'),
        command('Mask mode'),
        command('Open', 'Opens a layer mask'),
        command('Fill layer opacity value'),
      ],
    }),
  ])
  // "Layer mask" matches two name terms and is worth 6, which puts the cut at 2.4. The rows with
  // one name term are worth 3 and stay, the shorter name first. "Open" has only a weak name match
  // and body words, so it doesn't fit.
  const found = rankReferences(commands, 'open the layer mask of the shop logo', { mode: 'ask' })
  expect(found.map(({ name }) => name)).toEqual(['Layer mask', 'Mask mode', 'Fill layer opacity value'])
})

test.each([
  [['x = foo(1)', 'foo(2)', 'bar --all'], 'expression'],
  [['bar --all', 'bar -v', 'foo'], 'name-args'],
  [['foo', 'bar'], 'name'],
])('commands written as %j are typed as "%s"', (examples, entry) => {
  // The numbered summary keeps commands of one name apart; with equal summaries `referenceOf`
  // would drop the second "foo" or "bar" and change the majority.
  const commands = examples.map((syntax, at) =>
    command(/foo|bar/.exec(syntax)![0], `Command ${at}`, { syntax }),
  )
  const commandSurface = { kind: 'command-line', focus: { how: 'Type' }, grammar: [] } as const
  expect(
    searchCommands(
      referenceOf([packOf('stata', { commands, commandSurface: { ...commandSurface, grammar: [] } })]),
      'x',
    ).entry,
  ).toBe(entry)
})
