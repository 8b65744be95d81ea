/*
 * Runs `mdfind` on a temporary home folder with real files, and compares the printed paths after
 * shortening the home folder to `~`. The files all hold the same text, so what a search finds
 * depends on folder, name and options.
 */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { installBundles } from '../home/app-bundles.ts'
import { mdfind } from './mdfind.ts'

it('finds by name, by content and by bundle id, only within the folder', async () => {
  const home = mkdtempSync(join(tmpdir(), 'mdfind-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  installBundles(home, [{ name: 'Notes', bundleId: 'practice.notes', icon: '' }])
  const cloud = join(home, 'Library/CloudStorage')
  for (const folder of [join(home, 'Work'), cloud]) mkdirSync(folder, { recursive: true })
  for (const name of ['Work/plan.txt', 'Work/.hidden', 'Workout.txt', 'Library/CloudStorage/plan b.txt'])
    writeFileSync(join(home, name), 'Low tide')
  const found = async (...args: string[]) => (await mdfind(home, args)).stdout.replaceAll(home, '~')
  // `Workout.txt` has the same text and starts with the same letters as the folder, yet lies
  // outside it.
  expect(await found('-onlyin', join(home, 'Work'), 'tide')).toBe('~/Work/plan.txt\n')
  // "tide" is only in the contents, which `-name` ignores.
  expect(await found('-onlyin', home, '-name', 'tide')).toBe('')
  expect(await found('-onlyin', home, '-name', 'PLAN')).toBe('~/Work/plan.txt\n')
  // The Library is left out only when the home folder itself is searched.
  expect(await found('-onlyin', cloud, '-name', 'plan')).toBe('~/Library/CloudStorage/plan b.txt\n')
  expect(await found('kMDItemCFBundleIdentifier == "practice.notes"')).toBe('~/Applications/Notes.app\n')

  writeFileSync(join(home, 'Work/Bildschirmfoto 2026-10-09 um 22.51.04.png'), '')
  // 1,000,000,000 seconds after 1970 is 2001-09-09 01:46:40 UTC, the date expected below.
  utimesSync(join(home, 'Work/Bildschirmfoto 2026-10-09 um 22.51.04.png'), 0, 1_000_000_000)
  expect(await found('-attr', 'kMDItemFSContentChangeDate', 'kMDItemIsScreenCapture == 1')).toBe(
    '~/Work/Bildschirmfoto 2026-10-09 um 22.51.04.png   kMDItemFSContentChangeDate = 2001-09-09 01:46:40 +0000\n',
  )
})
