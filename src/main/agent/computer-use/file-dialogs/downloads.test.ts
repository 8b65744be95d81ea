/*
 * Tests the download wait on a real temporary folder, with one file that is too old, one with
 * another extension and one that still has its ".part" companion.
 */
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { waitForDownload } from './downloads.ts'

test('finds only a new, finished file with the wanted extension', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'jarn-downloads-'))
  onTestFinished(() => rmSync(dir, { recursive: true }))
  for (const name of ['old.pdf', 'other.csv', 'new.pdf', 'new.pdf.part']) writeFileSync(join(dir, name), 'x')
  // Sets the change time to 1 second, which is 1000 ms and so before the sinceMs of 5000.
  utimesSync(join(dir, 'old.pdf'), 1, 1)
  const wait = () =>
    waitForDownload(
      { dir, ext: '.pdf', ms: 0, sinceMs: 5000, signal: new AbortController().signal },
      { platform: 'linux', home: dir, isForbidden: async () => false, saveDialogTitle: async () => null },
    )
  expect((await wait()).ok).toBe(false)
  rmSync(join(dir, 'new.pdf.part'))
  expect(await wait()).toEqual({ ok: true, path: join(dir, 'new.pdf') })
})
