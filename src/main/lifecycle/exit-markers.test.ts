/*
 * Plays several launches of the program against one temporary folder, to check what a launch
 * learns about how earlier ones ended. Separate marker objects with different process ids act as
 * the processes and share nothing but the files in that folder. The clock and the set of living
 * processes are variables that a test changes between steps. A simulated crash is therefore just a
 * process that never closes its marker.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createExitMarkers, describeUncleanExit, type ExitMarker } from './exit-markers.ts'

let userData: string
let now: number
let alive: Set<number>
const files = () => readdirSync(join(userData, 'exit-markers')).sort()

/**
 * Starts a simulated process and counts it as alive. Nothing is written until the test calls
 * `openExitMarker`.
 */
function processOf(pid: number) {
  alive.add(pid)
  return createExitMarkers({
    folder: join(userData, 'exit-markers'),
    version: '1.2.3',
    pid,
    // Both callbacks read the variables at the time of the call, so a later `now +=` or
    // `alive.clear()` also affects objects made earlier.
    now: () => now,
    isAlive: (id) => alive.has(id),
  })
}
/**
 * A string is written as it stands, which lets a test leave broken JSON; other values are
 * serialized.
 */
function leave(name: string, content: unknown) {
  mkdirSync(join(userData, 'exit-markers'), { recursive: true })
  const text = typeof content === 'string' ? content : JSON.stringify(content)
  writeFileSync(join(userData, 'exit-markers', name), text)
}

beforeEach(() => {
  // The marker is refreshed by an interval, so the fake timers must be in place before a test
  // opens one. They don't move `now`, which tests advance themselves.
  vi.useFakeTimers()
  userData = mkdtempSync(join(tmpdir(), 'jarn-exit-'))
  now = 1_000_000
  alive = new Set()
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(userData, { recursive: true })
})

it('reports an unclean exit, with its task, at the next launch', () => {
  const first = processOf(10)
  expect(first.openExitMarker()).toBeUndefined()
  now += 95_000
  first.noteIslandState(' fix the build ', true)
  now += 30_000
  // Lets the 15-second refresh run, which sets `seenAt` to 1,125,000. The start at 1,000,000 then
  // gives 125 s, shown as 2m05s, and the task noted at 1,095,000 gives 30 s.
  vi.advanceTimersByTime(60_000)
  first.noteExitState('quit_requested')
  // Process 10 is alive and was seen just now, so its marker is neither reported nor deleted.
  expect(processOf(11).openExitMarker()).toBeUndefined()

  // Processes 10 and 11 are both dead from here on, with equal `seenAt`. A later marker has to be
  // strictly newer to win, so the first one read, that of 10, is reported, and both files are
  // deleted.
  alive.clear()
  const next = processOf(12)
  const marker = next.openExitMarker()
  expect(marker).toMatchObject({ pid: 10, hadTask: true, state: 'quit_requested', version: '1.2.3' })
  expect(next.didCutOffTask()).toBe(true)
  expect(describeUncleanExit(marker)).toBe(
    'previous session (pid 10, up 2m05s) ended WITHOUT a clean quit — 30s into a running task',
  )
  expect(files()).toEqual(['running-12.json'])
})

it('consumes leftover markers, also malformed ones', () => {
  leave('running-1.json', { pid: 1, seenAt: 50, startedAt: 'x', state: 'odd', active: true })
  leave('running-2.json', { pid: 2, seenAt: 40, state: 'running' })
  leave('running-3.json', '{"pid": 3')
  // Seen 15 s ago, which is under the 60 s limit, and its process is alive: this marker stays.
  leave('running-4.json', { pid: 4, seenAt: now - 15_000 })
  // Has the process id of the launch itself, so it is skipped despite the highest `seenAt` of the
  // dead ones, and then overwritten by the new marker.
  leave('running-5.json', { pid: 5, seenAt: 99 })
  leave('notes.txt', 'not ours')
  alive.add(4)
  // Marker 1 wins with `seenAt` 50 over 40. Its unusable start time becomes 0 and its unknown
  // state 'running', while the torn file 3 is deleted without a report.
  expect(processOf(5).openExitMarker()).toEqual({
    pid: 1,
    startedAt: 0,
    seenAt: 50,
    hadTask: false,
    active: true,
    taskStartedAt: 0,
    state: 'running',
    version: '',
  })
  expect(files()).toEqual(['notes.txt', 'running-4.json', 'running-5.json'])
})

it('reports a crash also when another program has the process id by now', () => {
  processOf(10).openExitMarker()
  // Process 10 still counts as alive, but its marker is 600 s old. Past 60 s the process id proves
  // nothing, so the marker is taken as a crash.
  now += 600_000
  expect(processOf(11).openExitMarker()).toMatchObject({ pid: 10 })
})

it('writes one clean-exit note with the first reason', () => {
  const markers = processOf(10)
  markers.openExitMarker()
  now += 5000
  markers.closeExitMarker('relaunch')
  // The first close has already dropped the marker in memory and stopped the timer. This call, the
  // late island state and the passing minute therefore write nothing.
  markers.closeExitMarker('menu_quit')
  markers.noteIslandState('late', true)
  vi.advanceTimersByTime(60_000)
  expect(files()).toEqual(['clean-exit-10.json'])
  const next = processOf(11)
  expect(next.takeCleanExits()).toEqual([{ startedAt: 1_000_000, closedAt: 1_005_000, quitPath: 'relaunch' }])
  expect(next.takeCleanExits()).toEqual([])
})

it('records a clean exit even when the marker can’t be removed', () => {
  const markers = processOf(10)
  markers.openExitMarker()
  // A folder in the marker's place makes the removal fail. Closing removes the marker before it
  // writes the note, so that failure must not stop the note.
  rmSync(join(userData, 'exit-markers', 'running-10.json'))
  mkdirSync(join(userData, 'exit-markers', 'running-10.json'))
  markers.closeExitMarker('menu_quit')
  expect(processOf(11).takeCleanExits()).toMatchObject([{ quitPath: 'menu_quit' }])
})

it('reports a later crash after an exit was cancelled', () => {
  const markers = processOf(10)
  markers.openExitMarker()
  markers.noteExitState('quit_requested')
  markers.closeExitMarker('update_install')
  // A second close finds no open marker and must leave the remembered one intact, because
  // reopening restores the original start time from it.
  markers.closeExitMarker()
  markers.reopenExitMarker()
  alive.clear()
  const next = processOf(11)
  // Reopening has deleted the clean-exit note; otherwise the same run would count as both a clean
  // exit and a crash.
  expect(next.takeCleanExits()).toEqual([])
  expect(next.openExitMarker()).toMatchObject({ pid: 10, startedAt: 1_000_000, state: 'running' })
})

it('returns the four latest clean exits, oldest first, and drops invalid ones', () => {
  // The six valid notes close at 1 to 6, and the limit of four keeps 3 to 6. The file order is
  // mixed to show that the sorting goes by `closedAt`.
  for (const at of [3, 1, 6, 2, 5, 4])
    leave(`clean-exit-${at}.json`, { startedAt: 1, closedAt: at, quitPath: 'odd' })
  // Dropped because it closes before it starts; the next one has no start time, and the last is
  // not JSON. Their files are deleted all the same.
  leave('clean-exit-7.json', { startedAt: 9, closedAt: 8, quitPath: 'other' })
  leave('clean-exit-8.json', { startedAt: 0, closedAt: 8, quitPath: 'other' })
  leave('clean-exit-9.json', 'torn')
  const notes = processOf(10).takeCleanExits()
  expect(notes.map((note) => note.closedAt)).toEqual([3, 4, 5, 6])
  expect(notes[0]!.quitPath).toBe('other')
  expect(files()).toEqual([])
})

it.each([
  { system: 'win32', left: ['clean-exit-10.json'] },
  { system: 'darwin', left: ['running-10.json'] },
] as const)('closes the marker when the session ends on $system', ({ system, left }) => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const markers = processOf(10)
  markers.openExitMarker()
  const listeners: Record<string, () => void> = {}
  const window = { on: (event: string, listener: () => void) => (listeners[event] = listener) }
  markers.closeMarkerOnSessionEnd(window, system)
  // On macOS no listener was registered, so `?.` skips the events. On Windows the second
  // 'session-end' finds the marker closed and logs nothing more.
  for (const event of ['query-session-end', 'session-end', 'session-end']) listeners[event]?.()
  expect(files()).toEqual(left)
  expect(log).toHaveBeenCalledTimes(system === 'win32' ? 1 : 0)
  log.mockRestore()
})

const ended: ExitMarker = {
  pid: 7,
  startedAt: 0,
  seenAt: 9000,
  hadTask: false,
  active: true,
  taskStartedAt: 0,
  state: 'running',
  version: '',
}
// A start time of 0 gives "up unknown". In the last case 9000 − 8000 ms gives 0m01s, and a task
// without a start time reads "during".
it.each([
  [undefined, undefined],
  [ended, 'previous session (pid 7, up unknown) ended WITHOUT a clean quit — idle, no task running'],
  [
    { ...ended, startedAt: 8000, hadTask: true },
    'previous session (pid 7, up 0m01s) ended WITHOUT a clean quit — during a running task',
  ],
])('describes %o', (marker, line) => expect(describeUncleanExit(marker)).toBe(line))

it('writes the marker and the clean-exit note readable by the user only', () => {
  // The mask drops the file-type bits and leaves the permissions.
  const modes = () => files().map((name) => statSync(join(userData, 'exit-markers', name)).mode & 0o777)
  const markers = processOf(10)
  markers.openExitMarker()
  expect(modes()).toEqual([0o600])
  markers.closeExitMarker('menu_quit')
  expect(modes()).toEqual([0o600])
})
