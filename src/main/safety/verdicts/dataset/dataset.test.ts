/*
 * Exercises rotation, file permissions and failure handling against real temporary folders.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { VerdictDataset } from './dataset.ts'

const rowsIn = (path: string) => readFileSync(path, 'utf8').match(/(?<="n":)\d/g)

it('keeps one older generation of a private file', () => {
  // Each line has 40 bytes, so the third is the one that exceeds the limit.
  const dataset = new VerdictDataset(join(tempFolder(), 'rows'), 80)
  // Rows 1 to 3 fill 120 bytes, so row 4 rotates them away; row 7 rotates 4 to 6 and drops the
  // first generation.
  for (let n = 1; n <= 7; n++) dataset.append({ n })
  expect([rowsIn(`${dataset.path}.1`), rowsIn(dataset.path)]).toEqual([['4', '5', '6'], ['7']])
  expect(statSync(dataset.path).mode & 0o777).toBe(0o600)
})

it('does not throw when the folder cannot be made', () => {
  // A plain file stands where the parent folder should be, so creating the folder fails.
  const file = join(tempFolder(), 'file')
  writeFileSync(file, '')
  expect(() => new VerdictDataset(join(file, 'rows')).append({})).not.toThrow()
})
