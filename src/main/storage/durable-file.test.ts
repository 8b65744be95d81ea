/*
 * Checks how DurableFile holds, retries and reports content, with the atomic writer replaced by a
 * mock. Each test makes the mock refuse or accept writes, moves fake time forward and reads the
 * attempts back through `written`. Warnings and events are emptied before each test, but the
 * module's set of unsaved files is not, so a test must leave none of its files in it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { writeFileAtomicSync } from './atomic-files.ts'
import { DurableFile, flushDurableFiles } from './durable-file.ts'
import { onPersistence, type PersistenceEvent } from './persistence-events.ts'

// Vitest moves this above the imports, so DurableFile gets the mocks when it loads.
vi.mock('./atomic-files.ts', () => ({ removeQuietly: vi.fn(), writeFileAtomicSync: vi.fn() }))

const disk = vi.mocked(writeFileAtomicSync)
const warnings: string[] = []
const warn = (line: string) => warnings.push(line)
let events: PersistenceEvent[]
let stopListening: () => void

const refuse = (code: string) =>
  disk.mockImplementation(() => {
    throw Object.assign(new Error('refused'), { code })
  })
const accept = () => disk.mockImplementation(() => {})
/**
 * The contents handed to the atomic writer in call order, refused attempts included.
 */
const written = () => disk.mock.calls.flatMap(([path, data]) => (path.endsWith('.copy') ? [] : [data]))

beforeEach(() => {
  vi.useFakeTimers()
  disk.mockReset()
  warnings.length = 0
  events = []
  stopListening = onPersistence((event) => events.push(event))
})
afterEach(() => {
  stopListening()
  vi.useRealTimers()
})

it('keeps the newest content through a full disk, and reports the failure and the recovery once each', async () => {
  const file = new DurableFile('/data/jobs.json', { store: 'jobs', warn, retryMs: [100, 500] })
  refuse('ENOSPC')
  expect(file.write('one')).toEqual({ ok: false, diskFull: true, code: 'ENOSPC' })
  file.write('two')
  file.write('three')
  expect(file.pending).toBe(true)

  // The last wait of the table repeats.
  for (const wait of [100, 500, 500]) {
    const before = written().length
    // One millisecond before the wait ends nothing may have been tried; the last one brings
    // exactly one attempt.
    vi.advanceTimersByTime(wait - 1)
    expect(written()).toHaveLength(before)
    vi.advanceTimersByTime(1)
    expect(written()).toHaveLength(before + 1)
  }
  accept()
  vi.advanceTimersByTime(500)
  expect(written().at(-1)).toBe('three')
  expect(file.pending).toBe(false)
  vi.advanceTimersByTime(10_000)
  // Three direct writes, three refused retries and the one that succeeded. The ten seconds after
  // it add none.
  expect(written()).toHaveLength(7)

  expect(warnings).toEqual([
    '[jarn-durable] jobs could not be saved (ENOSPC); kept in memory and retrying. Running work continues.',
    '[jarn-durable] jobs saved again after a write failure.',
  ])
  // Events are emitted in microtasks, so they arrive only once the test yields.
  await Promise.resolve()
  const failed = { store: 'jobs', ok: false, diskFull: true, code: 'ENOSPC', path: '/data/jobs.json' }
  expect(events).toEqual([
    ...Array(6).fill(failed),
    { store: 'jobs', ok: true, diskFull: false, path: '/data/jobs.json' },
  ])
})

it('holds what another writer failed to save, until that writer succeeds', () => {
  const file = new DurableFile('/data/jobs.json', { store: 'jobs', warn })
  file.hold('theirs')
  expect(file.pending).toBe(true)
  file.settledElsewhere('/data/newer.json')
  vi.advanceTimersByTime(100_000)
  expect(written()).toEqual([])
  expect(warnings).toEqual([])

  file.hold('theirs again')
  vi.advanceTimersByTime(100_000)
  expect(written()).toEqual(['theirs again'])
})

it('retries after a minute when it has no schedule', () => {
  const file = new DurableFile('/data/jobs.json', { store: 'jobs', warn, retryMs: [] })
  refuse('EACCES')
  expect(file.write('one')).toEqual({ ok: false, diskFull: false, code: 'EACCES' })
  vi.advanceTimersByTime(59_999)
  expect(disk).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1)
  expect(disk).toHaveBeenCalledTimes(2)
  // Takes the file out of the module's unsaved set; otherwise the exit test below would also write
  // 'one'.
  file.dispose()
})

it('accepts no new content after dispose, but still flushes what it held', () => {
  const file = new DurableFile('/data/jobs.json', { store: 'jobs', warn })
  refuse('EIO')
  file.write('held')
  file.dispose()
  // There is no code because the disk is not tried, and 'held' stays the content for the later
  // flush.
  expect(file.write('late')).toEqual({ ok: false, diskFull: false })
  file.hold('late')
  vi.advanceTimersByTime(100_000)
  expect(disk).toHaveBeenCalledTimes(1)
  accept()
  expect(file.flush()).toEqual({ ok: true })
  expect(written().at(-1)).toBe('held')
})

it('retries every unsaved file at exit', () => {
  const files = ['a', 'b', 'c'].map((store) => new DurableFile(`/data/${store}`, { store, warn }))
  refuse('EIO')
  files[0]!.write('a')
  files[1]!.write('b')
  accept()
  files[2]!.write('c')
  // Forgets the calls so far but keeps the accepting implementation.
  disk.mockClear()
  flushDurableFiles()
  // The first pass empties the set, so this one writes nothing. 'c' was saved at once and never
  // entered it.
  flushDurableFiles()
  expect(written()).toEqual(['a', 'b'])
})
