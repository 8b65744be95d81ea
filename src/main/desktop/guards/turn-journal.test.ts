/*
 * Checks where the turn journal may be kept, which frames it accepts and what reaches its file.
 * The first two tests call the pure checks directly; the last writes real files in a temporary
 * folder.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, posix, win32 } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createTurnJournal, journalDirIsLocal, journalFrameOf } from './turn-journal.ts'

const mac = { name: 'darwin' as const, path: posix }
const windows = { name: 'win32' as const, path: win32 }

// Paths are resolved before matching, so `..` cannot hide a synced folder. A sync folder's name
// must end there or continue with a space or hyphen: "OneDrive - Work" is refused, "Dropboxes" is
// not.
test.each([
  ['/Users/mara/Library/Logs/Jarn', mac, true],
  ['Logs/Jarn', mac, false],
  ['/Users/mara/Logs/../Library/Mobile Documents/x', mac, false],
  ['/Volumes/Backup/Jarn', mac, false],
  ['/Users/mara/Dropboxes', mac, true],
  ['C:\\Users\\mara\\AppData\\Jarn', windows, true],
  ['C:\\Users\\mara\\OneDrive - Work\\Jarn', windows, false],
  ['\\\\server\\share\\Jarn', windows, false],
  ['Jarn', windows, false],
])('keeps a journal only on this computer: %s', (dir, os, expected) => {
  expect(journalDirIsLocal(dir, os)).toBe(expected)
})

const frame = { width: 1280, height: 800, x: -5, y: 0, w: 640, h: 400 }
test.each([
  [{ ...frame, x: '-5', more: 1 }, frame],
  [{ ...frame, w: 0 }, null],
  [{ ...frame, width: 0.5 }, null],
  [{ ...frame, y: undefined }, null],
  [null, null],
])('reads a frame: %o', (raw, expected) => {
  expect(journalFrameOf(raw)).toEqual(expected)
})

test('writes turns in order, and only when it is switched on and the folder is local', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'journal-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const on = { JARN_TURN_JOURNAL: '1' }
  expect([createTurnJournal(mac, folder, {}), createTurnJournal(mac, '/Volumes/Share', on)]).toEqual([
    null,
    null,
  ])
  const journal = createTurnJournal(mac, folder, on)!
  const acts = [{ type: 'type', text: 'ghp_0123456789abcdef' }]
  // Both turns are queued without waiting in between, so their order rests on the journal's chain
  // of writes. A failed write would not reject here but show up as a missing line below.
  await Promise.all([1, 2].map((turn) => journal.append({ turn, acts }, {})))
  const lines = (await readFile(join(folder, 'turns.jsonl'), 'utf8')).trim().split('\n')
  expect(lines.map((line) => JSON.parse(line).turn)).toEqual([1, 2])
  expect(lines.join()).not.toContain('ghp_')
})
