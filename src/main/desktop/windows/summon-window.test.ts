import { tmpdir } from 'node:os'
import { expect, test } from 'vitest'
import { summonWindowHere } from './summon-window.ts'

const folder = tmpdir()

test.each([
  [' terminal ', folder, 'darwin', folder],
  ['Terminal', `${folder}/missing`, 'darwin', ''],
  ['Terminal', '.', 'darwin', ''],
  ['Terminal', '/tmp\0', 'darwin', ''],
  ['Safari', folder, 'darwin', ''],
  ['Films', folder, 'darwin', undefined],
  ['Terminal', folder, 'win32', undefined],
] as const)('a window of %j for %j on %s', async (app, place, name, given) => {
  const runs: (readonly string[])[] = []
  const os = {
    name,
    async run(_tool: string, args: readonly string[]) {
      runs.push(args)
      return { code: 0, stdout: '', stderr: '' }
    },
  }
  expect(await summonWindowHere(os, app, place)).toBe(given !== undefined)
  // The folder is the script's argument and never a part of it.
  const folders = runs.map((args) => args.filter((arg, at) => arg !== '-e' && args[at - 1] !== '-e'))
  expect(folders).toEqual(given === undefined ? [] : [given ? [given] : []])
})
