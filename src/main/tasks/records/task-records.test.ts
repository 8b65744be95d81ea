/*
 * Tests `TaskRecords` together with the real `HistoryFile` on a temporary folder: when progress
 * and results are published and saved, what is dropped when a limit is reached, and what a restart
 * finds. `setUp` gives each test its own folder and file. Its `open` loads a second set of records
 * from the same file, as a restart would, and `stored` reads the ids straight from the disk, so
 * memory and file can be compared.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { onPersistence } from '../../storage/persistence-events.ts'
import { HistoryFile } from './history-file.ts'
import { taskRecord } from './task.testing.ts'
import { TaskRecords } from './task-records.ts'

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())
afterEach(() => vi.restoreAllMocks())

/**
 * The two caps are optional and fall back to the defaults of the classes. `removed` collects the
 * ids that `onRemoved` reports, in their order.
 */
function setUp(more: { byteCap?: number; recordCap?: number } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-history-'))
  const path = join(folder, 'tasks.json')
  const removed: string[] = []
  function open() {
    const records = new TaskRecords({
      file: new HistoryFile(path, more.byteCap),
      recordCap: more.recordCap,
      onRemoved: (id) => void removed.push(id),
    })
    records.load()
    return records
  }
  const records = open()
  // `changed` without a second argument reports a result, not progress, so the record is in the
  // file when `add` returns.
  const add = (id: string, fields?: Partial<BackgroundTask>) => {
    const task = taskRecord(id, fields)
    records.add(task)
    records.changed(task)
    return task
  }
  const stored = () => (JSON.parse(readFileSync(path, 'utf8')) as BackgroundTask[]).map(({ id }) => id)
  return { folder, path, records, add, stored, removed, open }
}

const step = (output: string) => ({
  label: 'Run',
  command: 'run_command',
  status: 'completed' as const,
  output,
  exitCode: null,
})

it('publishes and stores a burst of progress once, and a result at once', async () => {
  const { records, add, path } = setUp()
  const task = add('a', { status: 'running' })
  const published: string[] = []
  records.subscribe(([first]) => published.push(first!.summary))
  for (let count = 0; count < 1000; count++) {
    task.summary = `step ${count}`
    records.changed(task, false)
  }
  // The loop ran without a pause, so nothing has gone out yet. Of the thousand summaries, the last
  // is the one that subscribers get.
  expect(published).toEqual([])
  await soon.passes(() => expect(published).toEqual(['step 999']))
  await soon.passes(() => expect(readFileSync(path, 'utf8')).toContain('step 999'))

  // Leaves a progress update waiting when the result arrives. The result has to go out and be
  // saved at once all the same.
  records.changed(task, false)
  task.summary = 'Done'
  records.changed(task)
  expect(published.at(-1)).toBe('Done')
  expect(readFileSync(path, 'utf8')).toContain('"summary":"Done"')
})

it('keeps the time at which a task ended while a server of it prints', () => {
  const { records, add } = setUp()
  const task = add('a', { status: 'completed' })
  const { updatedAt } = task
  // `updatedAt` of a finished task also decides how long its project copy is kept, so output that
  // still arrives must not move it.
  records.changed(task, false)
  expect(task.updatedAt).toBe(updatedAt)
  records.changed(task)
  expect(task.updatedAt).not.toBe(updatedAt)
})

it('does not replace a newer save by a slower one of progress', async () => {
  const { records, add, path, folder } = setUp()
  const task = add('a', { status: 'running', summary: 'old' })
  const file = new HistoryFile(path)
  // Runs up to its first `await` before it returns, so its text already holds 'old' when the
  // summary changes below.
  const progress = file.persistProgress(() => records.all())
  task.summary = 'new'
  records.touched(task)
  // The snapshot above left the encoded record in the cache. Without this call `persist` would
  // write 'old' again.
  file.forget('a')
  // Raises the revision, by which the slower save sees that it is no longer the newest and skips
  // its rename.
  file.persist(records.all())
  await progress
  expect(readFileSync(path, 'utf8')).toContain('"new"')
  // The save that gave way has removed both of its `.tmp-` files.
  expect(readdirSync(folder)).toEqual(['tasks.json', 'tasks.json.copy'])
})

it('saves progress also when the second copy of the file can’t be written', async () => {
  const { records, add, path, folder } = setUp()
  const task = add('a', { status: 'running', summary: 'old' })
  const file = new HistoryFile(path)
  // A folder in its place refuses the copy, as a full disk does.
  mkdirSync(`${path}.tmp-1`)
  task.summary = 'new'
  await file.persistProgress(() => records.all())
  expect(readFileSync(path, 'utf8')).toContain('"new"')
  expect(readdirSync(folder)).toEqual(['tasks.json'])
})

it('keeps live tasks and unchecked results when it removes the oldest', () => {
  const recovery = { required: true, calls: [] }
  const { records, add, removed } = setUp({ recordCap: 3 })
  add('live', { status: 'running' })
  add('unchecked', { recovery })
  // 'a' brings the count to the cap of 3. 'b' then pushes out 'a', and 'c' pushes out 'b', because
  // the two older records may not be removed.
  for (const id of ['a', 'b', 'c']) add(id)
  expect(removed).toEqual(['a', 'b'])
  expect(records.all().map(({ id }) => id)).toEqual(['live', 'unchecked', 'c'])
})

it('leaves the oldest finished tasks out of a file that would be too long', () => {
  const { records, add, stored, open } = setUp({ byteCap: 1500 })
  const summary = 'x'.repeat(300)
  add('live', { status: 'running', summary })
  for (const id of ['a', 'b', 'c', 'd']) add(id, { summary })
  // The snapshot drops removable records from the front until the rest fits into 1500 bytes, and
  // passes over 'live'. Memory keeps all five, so the loss shows after the next start.
  expect(stored()).toEqual(['live', 'd'])
  expect(records.all()).toHaveLength(5)
  expect(open().all()).toHaveLength(2)
})

it('reports each failure for a full disk once, and none of an earlier run', async () => {
  const { add, records, open } = setUp()
  const stores: string[] = []
  // Collects the failures alone: a report with `ok` set ends the expression before the push.
  const unsubscribe = onPersistence(({ ok, store }) => void (ok || stores.push(store)))
  const task = add('a', { status: 'failed', error: 'ENOSPC: no space left on device, write' })
  records.changed(task)
  const later = open()
  const again = later.get('a')!
  later.changed(again)
  // Gives reports that are queued as microtasks their turn before the check.
  await Promise.resolve()
  expect(stores).toEqual(['background-task'])
  // Running again and then failing makes a new failure, which is reported although its error text
  // is the same.
  for (const status of ['running', 'failed'] as const) later.changed(Object.assign(again, { status }))
  await Promise.resolve()
  expect(stores).toHaveLength(2)
  unsubscribe()
})

it('frees disk space from finished tasks: first their outputs, then the tasks', () => {
  const { records, add, path } = setUp()
  add('live', { status: 'running', steps: [step('x'.repeat(5000))] })
  for (const id of ['a', 'b']) add(id, { steps: [step('y'.repeat(900))] })
  expect(records.compactHistory(100_000)).toBe(0)
  // The history is above 6900 bytes, mostly by the 5000 characters of 'live'. Cutting the output
  // of 'a' from 900 to 200 characters frees more than the 300 asked for here.
  expect(records.compactHistory(6900)).toBeGreaterThan(300)
  expect(records.get('a')!.steps[0]!.output).toHaveLength(200)
  // No history fits into one byte, so all finished tasks go, while the running one stays with its
  // full output.
  records.compactHistory(1)
  expect(records.all().map(({ id }) => id)).toEqual(['live'])
  expect(readFileSync(path, 'utf8')).toContain('x'.repeat(5000))
})

it('starts empty with a damaged file, and keeps that file', () => {
  const { path, folder, open } = setUp()
  writeFileSync(path, '[{"id":')
  expect(open().all()).toEqual([])
  expect(readdirSync(folder)).toEqual([expect.stringMatching(/^tasks\.json\.invalid-/)])
})

it('shortens the outputs of a finished task and keeps JSON readable', () => {
  const { add } = setUp()
  const output = JSON.stringify({
    kind: 'process',
    title: 'npm test',
    exitCode: 1,
    output: 'line\n'.repeat(900),
  })
  // The 4500 characters of inner output are cut inside the JSON object. A cut through the whole
  // text would leave the card nothing to parse.
  const [short] = add('a', { steps: [step(output)] }).steps
  expect(short!.output.length).toBeLessThan(700)
  expect(JSON.parse(short!.output)).toMatchObject({ title: 'npm test', exitCode: 1 })
})
