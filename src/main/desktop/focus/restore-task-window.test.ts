/*
 * Brings a task's window back on a made-up desktop and checks both the outcome and the steps
 * taken. By default Chat is in front, the window is listed and the user is idle; a case overrides
 * the facts it is about. Raising and activating are recorded in order, so a refusal can be shown
 * to have touched nothing.
 */
import { expect, test } from 'vitest'
import type { UserIdleReading } from '../../../shared/ipc/registry.ts'
import { createFocusOwner, type WindowRow } from './focus-owner.ts'
import { type RestoreTaskWindowDeps, restoreTaskWindow } from './restore-task-window.ts'

const NOTES = { name: 'Notes', bundle: 'com.apple.Notes' }
const CHAT = { name: 'Chat', bundle: 'chat' }
/**
 * Matches `row(1)` by process and id. `row(2)` is another window of the same process.
 */
const window = { ...NOTES, pid: 7, windowId: 1 }
const row = (id: number, more: Partial<WindowRow> = {}): WindowRow => ({
  app: 'Notes',
  bundle: 'com.apple.Notes',
  pid: 7,
  id,
  title: 'Shopping',
  x: 0,
  y: 0,
  w: 800,
  h: 600,
  ...more,
})
const QUIET: UserIdleReading = { source: 'tap', idleMs: 60_000 }

async function restore(facts: Partial<RestoreTaskWindowDeps> & { rows?: WindowRow[]; comes?: boolean }) {
  const { rows = [row(1)], comes = true, ...more } = facts
  const did: string[] = []
  const lines: string[] = []
  let front = CHAT
  // Moves only when the code waits, so a case in which the app never comes ends at once in real
  // time.
  let now = 0
  const result = await restoreTaskWindow({
    app: '',
    window,
    terminalAllowed: false,
    // Reads the variable that `activate` changes, so the code sees the effect of its own
    // activation.
    frontmost: async () => front,
    windows: async () => ({ rows, titlesReadable: true }),
    idle: () => QUIET,
    isJarn: () => false,
    selfPid: 99,
    focusOwnerWindow: createFocusOwner().focusOwnerWindow,
    async raise({ id }) {
      did.push(`raise ${id}`)
      return true
    },
    async activate(target) {
      did.push(`activate ${target.name}`)
      if (comes) front = target
    },
    async wait(ms) {
      now += ms
    },
    now: () => now,
    log: (line) => lines.push(line),
    ...more,
  })
  return { ...result, did: did.join(', '), line: lines.at(-1) }
}

const nothingDone = { did: '' }

// The order of rows matters: with window 2 listed before window 1, the user counts as having gone
// to the other window. A closed or hidden window stops everything, but a list that can't be read
// doesn't, and the app is activated without raising a window.
test.each<[string, Parameters<typeof restore>[0], object]>([
  [
    'the task’s window comes back',
    {},
    {
      kind: 'restored',
      activated: true,
      did: 'raise 1, activate Notes',
      line: '[jarn-focus] restore: "Notes" back in front over "Chat" (window 1, raised)',
    },
  ],
  [
    'it is in front already',
    { frontmost: async () => NOTES },
    { kind: 'restored', activated: false, ...nothingDone },
  ],
  [
    'another app is asked for',
    { app: 'Files', rows: [row(5, { app: 'Files', bundle: 'files' })] },
    { did: 'activate Files' },
  ],
  ['an app without a window', { app: 'Files' }, { kind: 'window-gone', ...nothingDone }],
  ['the window was closed', { rows: [row(2)] }, { kind: 'window-gone', ...nothingDone }],
  [
    'the window was put away',
    { rows: [row(1, { onScreen: false })] },
    { kind: 'window-gone', ...nothingDone },
  ],
  [
    'the user went to another window of the app',
    { rows: [row(2), row(1)] },
    { kind: 'other-window', ...nothingDone },
  ],
  [
    'the user is busy elsewhere',
    { idle: () => ({ source: 'tap', idleMs: 300 }) },
    {
      kind: 'user-active',
      ...nothingDone,
      line: '[jarn-focus] restore: input 300ms ago with "Chat" in front; not taking the front',
    },
  ],
  ['the windows can’t be listed', { windows: async () => null }, { kind: 'restored', did: 'activate Notes' }],
  ['a terminal that nobody asked for', { app: 'Terminal' }, { kind: 'terminal', ...nothingDone }],
  ['the app doesn’t come', { comes: false }, { kind: 'not-front' }],
  ['there is nothing to bring back', { window: null }, { kind: 'not-front', ...nothingDone }],
])('%s', async (_, facts, result) => {
  expect(await restore(facts)).toMatchObject(result)
})

// Each read of the front takes 1500 ms on this clock, and the waits don't move it. Three reads
// make 4500 ms; a fourth would reach 6000 and fail the check. The limit must therefore be on
// elapsed time and not on a number of tries.
test('does not extend the wait for the app when reads are slow', async () => {
  let now = 0
  async function frontmost() {
    now += 1500
    return CHAT
  }
  expect(await restore({ comes: false, now: () => now, frontmost })).toMatchObject({ kind: 'not-front' })
  expect(now).toBeLessThan(6000)
})
