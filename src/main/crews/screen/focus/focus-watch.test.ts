/*
 * Runs the focus watch against a made-up desktop and focus guard, with timers and the date faked,
 * and checks its verdicts, its counts and its record file. Each test gets its watch from
 * watched(), then changes the desktop or emits helper events and moves the time forward. The order
 * and the gaps of these steps decide the verdicts.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, it, vi } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { FocusGuardEvent } from '../../../../shared/desktop/helper/streams.ts'
import { createListeners } from '../../../../shared/util/listeners.ts'
import { createStartFocusStealWatch } from './focus-watch.ts'

beforeEach(() => {
  // Date is faked along with the timers, so that the times the watch compares move with the
  // advanced clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
})

async function watched() {
  const listeners = createListeners<[event: FocusGuardEvent]>('test')
  const desktop = { pointer: { x: 10, y: 10 }, front: 'Notes' }
  const held = new Set<string>()
  const folder = tempFolder()
  const start = createStartFocusStealWatch({
    focusGuard: {
      onEvent: listeners.add,
      arm: (key) => void held.add(key),
      disarm: (key) => void held.delete(key),
      watchActivity: () => {},
    },
    pointer: () => desktop.pointer,
    frontApp: async () => ({ name: desktop.front }),
  })
  const watch = start('one', folder)
  // Lets the first poll answer, so that Notes is the known front application before a test changes
  // anything.
  await vi.advanceTimersByTimeAsync(50)
  return {
    watch,
    desktop,
    held,
    /** The helper's report that an application came to the front. */
    front: (app: string) => listeners.emit({ event: 'front', app, bundle: '', pid: 1, at: Date.now() }),
    input: (kind: string) => listeners.emit({ event: 'input', kind, at: Date.now() }),
    refront: (app: string, toApp: string) =>
      listeners.emit({ event: 'refront', app, pid: 1, restored: true, toApp }),
    browse: () => watch.noteAction({ workerId: 'qa', tool: 'browser', action: 'open' }),
    changes: () => watch.report().events.map(({ from, to, verdict }) => `${from} > ${to}: ${verdict}`),
    lines: () =>
      readFileSync(join(folder, 'focus-watch.jsonl'), 'utf8')
        .trim()
        .split('\n')
        .map((line) => JSON.parse(line)),
  }
}

it('tells who changed the front application', async () => {
  const { watch, front, input, refront, browse, changes } = await watched()
  const later = (ms = 5000) => vi.advanceTimersByTimeAsync(ms)
  browse()
  front('Safari')
  // Five seconds let the change settle and put the action outside the 3000 ms in which it could
  // explain the next change.
  await later()
  front('Mail')
  await later()
  browse()
  // The input wins over the action noted just before it, so this change is the user's and not
  // suspect.
  input('pointer')
  front('Notes')
  await later()
  browse()
  front('Safari')
  // The guard's answer after 1200 ms is within its 1500 ms, and the change is still unsettled.
  await later(1200)
  refront('Safari', 'Notes')
  front('Notes')
  await later()
  front('Simulator')
  // The change would settle after 1600 ms, so at 1550 ms it is left for stop to record.
  await later(1550)
  await watch.stop()
  expect(changes()).toEqual([
    'Notes > Safari: suspect',
    'Safari > Mail: unexplained',
    'Mail > Notes: user',
    'Notes > Safari: restored',
    'Safari > Notes: restored',
    'Notes > Simulator: unexplained',
  ])
})

it('joins the samples of a moving pointer, which keys cannot move', async () => {
  const { watch, desktop, input, browse, changes } = await watched()
  browse()
  input('key')
  for (const x of [60, 110, 160]) {
    desktop.pointer = { x, y: 20.4 }
    await vi.advanceTimersByTimeAsync(100)
  }
  // The pointer rests for more than 300 ms, which ends the move.
  await vi.advanceTimersByTimeAsync(500)
  expect(changes()).toEqual(['10,10 > 160,20: suspect'])
  await watch.stop()
})

it('finds a change without the helper, and ends its record with the counts', async () => {
  const { watch, desktop, held, lines } = await watched()
  expect([...held]).toEqual(['crew:one'])
  desktop.front = 'Safari'
  // No helper event has come, so the poll at 2000 ms runs and finds Safari.
  await vi.advanceTimersByTimeAsync(2100)
  const report = await watch.stop()
  expect(report).toMatchObject({ unexplainedFrontmost: 1, suspectFrontmost: 0, endedAt: Date.now() })
  expect(await watch.stop()).toBe(report)
  expect(held.size).toBe(0)
  expect(lines().map(({ type }) => type)).toEqual(['start', 'event', 'end'])
})
