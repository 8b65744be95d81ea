/*
 * Measures how long a file search takes to find one name among 10,000 letters. It builds the
 * folders in a temporary place, runs the real `createFindFiles` on top of the practice helper
 * several times, and reports the median of the times that the search itself returns.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileFind } from '../../../../practice/mac/helper/spotlight/filefind.ts'
import type { Figure } from '../../../../scripts/figure.ts'
import { asObject } from '../../../shared/util/json.ts'
import { createFindFiles } from './find-files.ts'

const FOLDERS = 100
const FILES_IN_EACH = 100
const RUNS = 5

/** The practice Mac has no index and reads the whole folder, which a real one need not. */
export default async function measureFileFind(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'files-bench-'))
  for (let folder = 0; folder < FOLDERS; folder++) {
    mkdirSync(join(home, `Folder ${folder}`))
    for (let file = 0; file < FILES_IN_EACH; file++)
      writeFileSync(join(home, `Folder ${folder}`, `Letter ${folder}-${file}.txt`), 'Dear Ada')
  }
  writeFileSync(join(home, 'Folder 70', 'Home insurance.pdf'), '')
  const find = createFindFiles({
    home,
    blocked: { list: () => [], isBlockedPath: () => false },
    // With this fallback failing, a time can only come from the helper.
    mdfind: () => Promise.reject(new Error('The helper gave no reply.')),
    async helper(input, _timeout, signal) {
      const asked = { args: [], input: JSON.stringify(input), system: 'darwin' as const, signal }
      return asObject(await fileFind(asked)) ?? undefined
    },
  })
  const times: number[] = []
  for (let run = 0; run < RUNS; run++) {
    // A single matching name is too few to skip the search of the texts, so each time covers both
    // queries.
    const { hits, ms } = await find({ textTerms: ['insurance'], kinds: ['pdf'] })
    // A quick search that misses the file must not pass as a good time.
    if (hits[0]?.name !== 'Home insurance.pdf') throw new Error('The file was not found.')
    times.push(ms)
  }
  rmSync(home, { recursive: true })
  // Of five sorted times this takes index 2, the middle one, so a single slow run doesn't move the
  // figure.
  const median = times.toSorted((one, other) => one - other)[Math.floor(RUNS / 2)]!
  return [{ name: 'A name found among 10,000 files', value: median, limit: 1000, unit: 'ms' }]
}
