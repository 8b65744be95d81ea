/*
 * Checks when traces reach the disk, using a real temporary folder and faked timeouts. A span goes
 * from `record` into the store, which schedules a write, and the tests wait on the trace's `queue`
 * because the file work itself is real and asynchronous. They cover the batching delay, the end of
 * an ask, failed writes, exit and eviction.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FLUSH_MS } from './files.ts'
import { record } from './spans.ts'
import { startTracing } from './state.ts'
import { flushTraces, getTrace, heldTraces, TRACE_RING } from './store.ts'

let logs: string
let folder: string

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  logs = mkdtempSync(join(tmpdir(), 'jarn-traces-'))
  folder = join(logs, 'traces', 'run1')
  startTracing({ logs, sessionId: 'run1' })
})

afterEach(async () => {
  // Writes still under way must settle first, or they could put files into the folder while it is
  // being deleted.
  await Promise.all(heldTraces().map(({ queue }) => queue))
  startTracing({})
  vi.useRealTimers()
  rmSync(logs, { recursive: true })
})

const keepIn = (askId: string, name = 'perception.ax') => record(name, { ms: 1, askId })
const written = (askId: string): string[] =>
  JSON.parse(readFileSync(join(folder, `${askId}.json`), 'utf8'))
    .filter(({ cat }: { cat: string }) => cat !== '__metadata')
    .map(({ name }: { name: string }) => name)
const queueOf = (askId: string) => getTrace(askId)?.queue

test('batches spans into one delayed write, and writes at once when the ask ends', async () => {
  keepIn('ask1')
  vi.advanceTimersByTime(FLUSH_MS - 1)
  // A second span does not restart the timer, so both are written 1 ms later, when the first
  // span's delay ends.
  keepIn('ask1')
  expect(readdirSync(logs)).toEqual([])
  vi.advanceTimersByTime(1)
  await queueOf('ask1')
  expect(written('ask1')).toEqual(['perception.ax', 'perception.ax'])
  expect(readdirSync(folder)).toEqual(['ask1.json'])
  expect(statSync(folder).mode & 0o777).toBe(0o700)
  expect(statSync(join(folder, 'ask1.json')).mode & 0o777).toBe(0o600)

  keepIn('ask1')
  keepIn('ask1', 'ask')
  // The end of the ask cancels the timer that the span before it had started. The file is
  // rewritten whole, so it then holds all four spans.
  expect(vi.getTimerCount()).toBe(0)
  await queueOf('ask1')
  expect(written('ask1')).toHaveLength(4)
})

test('writes failed and pending traces at exit', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A plain file where the folder belongs makes both writes fail, yet only the first failure is
  // reported.
  writeFileSync(join(logs, 'traces'), 'in the way')
  keepIn('ask1', 'ask')
  keepIn('ask2', 'ask')
  await Promise.all([queueOf('ask1'), queueOf('ask2')])
  expect(warn.mock.calls).toEqual([
    ['[jarn-trace] trace write failed; traces stay in memory:', expect.stringContaining('traces')],
  ])
  rmSync(join(logs, 'traces'))
  keepIn('ask3')
  // The two ended asks have no timer left, so the flush has to pick them up because their last
  // write failed.
  flushTraces()
  expect([written('ask1'), written('ask2'), written('ask3')]).toEqual([['ask'], ['ask'], ['perception.ax']])
  rmSync(folder, { recursive: true })
  // Everything is already written, so this flush must not create the deleted folder again.
  flushTraces()
  expect(readdirSync(join(logs, 'traces'))).toEqual([])
})

test('writes an ask before evicting it from memory', async () => {
  keepIn('first')
  // The reference is taken now because the trace can no longer be looked up once newer asks have
  // pushed it out.
  const first = getTrace('first')
  for (let n = 0; n < TRACE_RING; n++) keepIn(`ask${n}`)
  await first?.queue
  expect(written('first')).toEqual(['perception.ax'])
})
