/*
 * Drives the checkpoint writer with a mocked file write and fake time, so that each test chooses
 * when the disk accepts or refuses data. The mock's call list is the evidence: it shows the order
 * of attempts, and whether a retry came or stayed away. Switching the disk between refusing and
 * accepting keeps that list, which therefore grows through a whole test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { writeFileAtomic } from './atomic-files.ts'
import { CheckpointNotDurableError, OrderedCheckpointWriter } from './checkpoint-writer.ts'

vi.mock('./atomic-files.ts', () => ({ writeFileAtomic: vi.fn() }))

const disk = vi.mocked(writeFileAtomic)
const warnings: string[] = []
const refuse = (code: string) =>
  disk.mockImplementation(async () => {
    throw Object.assign(new Error('refused'), { code })
  })
const accept = () => disk.mockImplementation(async () => {})
const written = () => disk.mock.calls.map(([, data]) => data)

let writer: OrderedCheckpointWriter
beforeEach(() => {
  vi.useFakeTimers()
  disk.mockReset()
  warnings.length = 0
  writer = new OrderedCheckpointWriter('/task/state.json', undefined, (line) => warnings.push(line), {
    retryMs: [1000],
  })
})
afterEach(() => vi.useRealTimers())

it('writes checkpoints in order, also after a failed one', async () => {
  const finish: (() => void)[] = []
  disk.mockImplementation(() => new Promise((done) => finish.push(done)))
  const first = writer.write('one')
  void writer.write('two')
  // Each save starts from a promise callback, so pending callbacks must run before the calls are
  // inspected.
  await vi.advanceTimersByTimeAsync(0)
  expect(written()).toEqual(['one'])
  finish[0]!()
  await first
  await vi.advanceTimersByTimeAsync(0)
  expect(written()).toEqual(['one', 'two'])
  finish[1]!()

  refuse('EACCES')
  const refused = writer.write('three')
  await expect(refused).rejects.toMatchObject({ code: 'EACCES' })
  expect(writer.inMemoryOnly).toBe(false)
  // EACCES does not mean a full disk, so no retry is scheduled and a whole minute adds no fourth
  // attempt.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(written()).toEqual(['one', 'two', 'three'])
  accept()
  await writer.write('four')
  expect(written().at(-1)).toBe('four')
})

it('continues from memory on a full disk, unless the checkpoint must be durable', async () => {
  refuse('ENOSPC')
  await writer.write('one')
  expect(writer.inMemoryOnly).toBe(true)
  const durable = writer.write('two', { requireDurable: true })
  await expect(durable).rejects.toBeInstanceOf(CheckpointNotDurableError)
  await expect(durable).rejects.toMatchObject({ name: 'CheckpointNotDurableError', code: 'ENOSPC' })
  await writer.settled()

  // A different error must not end the retries of the checkpoint in memory.
  refuse('EIO')
  // The pending retry resends 'two', the newest checkpoint, since its write cancelled the retry of
  // 'one'. This attempt is the third call, and the one after it the fourth.
  await vi.advanceTimersByTimeAsync(1000)
  expect(writer.inMemoryOnly).toBe(true)
  accept()
  await vi.advanceTimersByTimeAsync(1000)
  expect(writer.inMemoryOnly).toBe(false)
  expect(written()).toEqual(['one', 'two', 'two', 'two'])
  expect(warnings).toEqual([
    '[jarn-durable] checkpoint could not be saved (ENOSPC); the task keeps running from memory.',
    '[jarn-durable] checkpoint saved again after a write failure.',
  ])
})

it('stops retrying once disposed, even during a write', async () => {
  refuse('ENOSPC')
  const last = writer.write('one')
  // The save is only queued here, so it fails after disposal; that failure then schedules no
  // retry.
  writer.dispose()
  await last
  await vi.advanceTimersByTimeAsync(60_000)
  expect(written()).toEqual(['one'])
})
