/*
 * Runs `LogFile` against real files in a temporary folder, with a clock that moves only when a
 * test moves it. Where a test needs an exact outcome, it replaces the asynchronous `write` with a
 * fake that completes at once, runs out of room or never answers. Results are read back from disk,
 * and failures are checked through the collected complaints and persistence events.
 */
import {
  appendFileSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  type write,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { onPersistence, type PersistenceEvent } from '../storage/persistence-events.ts'
import { formatLine, LogFile, type LogFileOptions } from './log-file.ts'

let folder: string
let path: string
let now: number
const complaints: string[] = []
const events: PersistenceEvent[] = []
onPersistence((event) => events.push(event))

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-log-'))
  // The `logs` folder does not exist yet, so `LogFile` has to create it.
  path = join(folder, 'logs', 'a.log')
  now = Date.parse('2025-01-31T09:15:02.123Z')
  // Both arrays are emptied in place, because the listener above and `logFile` keep pushing to the
  // same ones.
  complaints.length = 0
  events.length = 0
})

afterEach(() => rmSync(folder, { recursive: true }))

const logFile = (options?: Partial<LogFileOptions>) =>
  new LogFile({ path, now: () => now, complain: (line) => complaints.push(line), ...options })
const read = (file = path) => readFileSync(file, 'utf8')

/** A fake disk with room for `room` bytes, which completes writes at once. */
function disk(room = Number.POSITIVE_INFINITY) {
  const put = (file: number, data: Buffer, start: number, length: number, _: null, done: Done) => {
    // A write may fit only in part, as on a real disk. The error comes with the next call, when no
    // room is left.
    const fits = Math.min(length, state.room)
    state.room -= fits
    if (fits > 0) done(null, writeSync(file, data, start, fits))
    else done(Object.assign(new Error('no space left'), { code: 'ENOSPC' }), 0)
  }
  // `put` reads the room from this object, so a test can free space later by setting `room`.
  const state = { room, write: put as typeof write }
  return state
}
type Done = (error: Error | null, count: number) => void

test('formats a multi-line text as one line', () => {
  expect(formatLine(now, 'renderer:overlay', 'warning', 'one\r\n    at two\n\nthree')).toBe(
    '2025-01-31T09:15:02.123Z [renderer:overlay] warning: one | at two | three\n',
  )
})

test('creates the log readable only by its owner', () => {
  logFile()
  expect([join(folder, 'logs'), path].map((made) => statSync(made).mode & 0o777)).toEqual([0o700, 0o600])
})

test('writes lines in order, and flushes the rest at exit', async () => {
  const log = logFile()
  const lines = Array.from({ length: 20_000 }, (_, i) => `line ${i}\n`)
  for (const line of lines.slice(0, 10_000)) log.append(line)
  // Lets write callbacks run between the two halves. Without a turn of the event loop, everything
  // after the first line would be left to `flush`.
  await wait(1)
  for (const line of lines.slice(10_000)) log.append(line)
  log.flush()
  expect(read()).toBe(lines.join(''))
  // Leaves time for the callback of a write that `flush` took over. It must be ignored, or its
  // bytes would be settled twice.
  await wait(20)
  log.append('later\n')
  log.flush()
  expect(read()).toBe(`${lines.join('')}later\n`)
})

test('does not count another thread’s lines as its own when flushing', () => {
  // This write never happens. The batch should end at 14 + 5 = 19 bytes, but the file stays at 14,
  // so `flush` stops waiting after 250 ms and writes the line itself. Checking for the line's own
  // 5 bytes would mistake the worker's text for it.
  const log = logFile({ write: (() => {}) as unknown as typeof write })
  appendFileSync(path, 'from a worker\n')
  log.append('last\n')
  log.flush()
  expect(read()).toBe('from a worker\nlast\n')
})

test('rotates a full file and deletes the oldest', () => {
  const log = logFile({ maxBytes: 1000, write: disk().write })
  // Lines have 99 or 100 bytes, so the first file passes the cap with 11 lines, and later ones
  // with the rotation note and 9 lines.
  for (let i = 0; i < 60; i++) log.append(`${i} ${'x'.repeat(96)}\n`)
  expect(readdirSync(join(folder, 'logs')).sort()).toEqual(['a.1.log', 'a.2.log', 'a.3.log', 'a.log'])
  expect(read().split('\n')[0]).toBe(
    '2025-01-31T09:15:02.123Z [main] info: [jarn-desktop] log rotated (size) — cap 0MB, keeping 3 rotated file(s)',
  )
  const kept = ['a.3.log', 'a.2.log', 'a.1.log', 'a.log']
    .map((name) => read(join(folder, 'logs', name)))
    .join('')
  const numbers = [...kept.matchAll(/^(\d+) x/gm)].map((match) => Number(match[1]))
  // The kept numbers must run up to 59 without a gap: 31 kept lines would be 29 to 59.
  expect(numbers).toEqual(Array.from({ length: numbers.length }, (_, i) => 60 - numbers.length + i))
})

test('erases the rotated files too, and goes on with the next line', () => {
  const log = logFile({ maxBytes: 1000 })
  for (let i = 0; i < 30; i++) log.append(`${i} ${'x'.repeat(96)}\n`)
  log.flush()
  // The callback of this write has not run when `erase` is called. `erase` flushes before it
  // truncates, so that the line does not turn up afterwards.
  log.append('waiting\n')
  log.erase()
  log.append('next\n')
  log.flush()
  expect([readdirSync(join(folder, 'logs')), read()]).toEqual([['a.log'], 'next\n'])
})

test('rotates an oversized file at start-up', () => {
  // Creates the folder and the file, which the next line then overfills.
  logFile().flush()
  writeFileSync(path, 'x'.repeat(3 * 1024 * 1024))
  const log = logFile({ maxBytes: 2 * 1024 * 1024 })
  expect(log.rotatedAtStart).toBe(
    '[jarn-desktop] log rotated at startup (3MB) — cap 2MB, keeping 3 rotated file(s)',
  )
  expect([read().length, read(join(folder, 'logs', 'a.1.log')).length]).toEqual([0, 3 * 1024 * 1024])
})

test('loses no line on a full disk, even when the retry fails too', async () => {
  // Room for "first" with its line feed (6 bytes) and 5 of the 7 bytes of "second".
  const small = disk(11)
  const log = logFile({ write: small.write })
  log.append('first\n')
  log.append('second\n')
  log.append('third\n')
  // Past the 5-second pause, so the next line reopens the file. That write fails too, and the
  // unwritten "resumed" line must be removed again.
  now += 7000
  log.append('fourth\n')
  expect(read()).toBe('first\nsecon')

  small.room = 1000
  // Exactly the pause after the second failure, and 12 s after the first. The file ends within
  // "secon", so the announcement starts with a line feed and "second" is written again whole.
  now += 5000
  log.append('fifth\n')
  expect(read().split('\n')).toEqual([
    'first',
    'secon',
    '2025-01-31T09:15:14.123Z [main] info: [jarn-logger] log writes resumed after 12s (ENOSPC); 3 held line(s) follow',
    'second',
    'third',
    'fourth',
    'fifth',
    '',
  ])
  const complaint = '[jarn-logger] write failed (ENOSPC); retrying on a later log line'
  expect(complaints).toEqual([complaint, complaint])
  const failure = { store: 'log', ok: false, diskFull: true, code: 'ENOSPC', path }
  await soon.passes(() =>
    expect(events).toEqual([failure, failure, { store: 'log', ok: true, diskFull: false, path }]),
  )
})

test('caps the backlog and logs how many lines were dropped', async () => {
  rmSync(folder, { recursive: true })
  writeFileSync(folder, 'a file where the folder should be')
  const log = logFile()
  // The clock stands still, so no append retries the opening. The backlog keeps 5000 lines, and 0
  // to 6 are dropped.
  for (let i = 0; i < 5007; i++) log.append(`line ${i}\n`)
  rmSync(folder)
  log.flush()
  const [note, oldest] = read().split('\n')
  expect(note).toContain('after 0s (ENOTDIR); 5000 held line(s) follow, 7 older line(s) were dropped')
  expect(oldest).toBe('line 7')
})
