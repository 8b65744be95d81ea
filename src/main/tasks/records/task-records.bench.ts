/*
 * Measures how far task records and checkpoints hold up the event loop, and how many updates a
 * second reach a subscriber. It fills a `TaskRecords` in a temporary folder, sends a stream of
 * progress through one running task, then writes a large checkpoint. `longestBlockMs` runs beside
 * both pieces of work, and the figures go back with the limits that they are held against.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises'
import { serialize } from 'node:v8'
import type { Figure } from '../../../../scripts/figure.ts'
import { OrderedCheckpointWriter } from '../../storage/checkpoint-writer.ts'
import { HistoryFile } from './history-file.ts'
import { taskRecord } from './task.testing.ts'
import { TaskRecords } from './task-records.ts'

const TASKS = 200
const STEPS = 40
const CHANGES = 1000
const SECOND_MS = 1000

/** Returns the longest time for which the event loop was blocked during the work. */
async function longestBlockMs(work: () => Promise<unknown>): Promise<number> {
  let longest = 0
  let isRunning = true
  // Each lap waits for one `setImmediate`, so the time between two laps shows how long other work
  // held the loop. A synchronous step of 30 ms makes a lap of at least 30 ms.
  const watch = (async () => {
    for (let last = performance.now(); isRunning; ) {
      await nextTurn()
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
    }
  })()
  await work()
  isRunning = false
  // Lets the last lap finish, so that a block right before the end of the work is counted too.
  await watch
  return longest
}

export default async function measureTaskRecords(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-tasks-'))
  // 22 characters times 25 make 550 for each step, so 200 tasks of 40 steps bring 4.4 million
  // characters of output.
  const output = 'A line of a test run.\n'.repeat(25)
  const step = {
    label: 'run command npm test',
    command: 'run_command',
    status: 'completed',
    exitCode: null,
  } as const
  try {
    const records = new TaskRecords({ file: new HistoryFile(join(folder, 'tasks.json')), onRemoved() {} })
    for (let n = 0; n < TASKS; n++)
      records.add(
        taskRecord(`task-${n}`, { steps: Array.from({ length: STEPS }, () => ({ ...step, output })) }),
      )
    const running = records.get(`task-${TASKS - 1}`)!
    running.status = 'running'
    records.changed(running)
    let updates = 0
    // The main process encodes the list for a page, which decodes it.
    records.subscribe((tasks) => {
      serialize(tasks)
      updates++
    })
    const began = performance.now()
    const changesMs = await longestBlockMs(async () => {
      for (let n = 0; n < CHANGES; n++) {
        running.summary = `Step ${n}`
        records.changed(running, false)
        // Pauses 1000 / (1000 / 10) = 10 ms after every tenth change, which spreads the 1000
        // changes over at least about a second.
        if (n % 10 === 9) await wait(SECOND_MS / (CHANGES / 10))
      }
    })
    const updatesPerSecond = (updates * SECOND_MS) / (performance.now() - began)
    records.dispose()

    const checkpoint = { messages: [{ role: 'user', content: 'x'.repeat(1e6) }] }
    const writer = new OrderedCheckpointWriter(join(folder, 'state.json'))
    const checkpointMs = await longestBlockMs(() => writer.write(JSON.stringify(checkpoint)))
    return [
      {
        name: `updates a second from ${CHANGES} changes, with ${TASKS} tasks`,
        value: updatesPerSecond,
        unit: '',
        limit: 10,
      },
      { name: 'longest block of the main thread meanwhile', value: changesMs, unit: 'ms', limit: 50 },
      { name: 'block by a checkpoint of 1 MB', value: checkpointMs, unit: 'ms', limit: 20 },
    ]
  } finally {
    rmSync(folder, { recursive: true })
  }
}
