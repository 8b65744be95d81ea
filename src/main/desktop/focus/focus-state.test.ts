/*
 * Runs readFocusState against scripted front applications and a virtual clock, with a real guard
 * and focus owner that are rebuilt before each test. `read` supplies the defaults, and a test
 * overrides just the reads or hooks it is about. The guard, the pauses and the window lists share
 * `now`, so a wait for a desktop switch takes no real time. The log lines are collected in
 * `logged`, because some outcomes differ only in what they report.
 */
import { beforeEach, expect, test } from 'vitest'
import { ComputerFocusGuard } from './computer-focus-guard.ts'
import { createFocusOwner, type FocusOwner, type WindowOwner } from './focus-owner.ts'
import { type FocusStateDeps, NO_KNOWN_USER_APP, readFocusState } from './focus-state.ts'
import type { AppRef } from './same-app.ts'

const NOTES = { name: 'Notes', bundle: 'com.apple.Notes' }
const CHAT = { name: 'Chat', bundle: 'chat' }
const JARN = { name: 'Jarn', bundle: 'com.jarn.desktop' }
const WINDOW = { pid: 7, windowId: 1 }

let logged: string[]
let now: number
let guard: ComputerFocusGuard
let focusOwner: FocusOwner
beforeEach(() => {
  logged = []
  focusOwner = createFocusOwner()
  now = Date.now()
  guard = new ComputerFocusGuard({ idle: () => ({ source: 'none', idleMs: -1 }), now: () => now })
})

/** Reads the focus while each query returns the next of these apps. The last one repeats. */
function read(fronts: AppRef[], more: Partial<FocusStateDeps> = {}) {
  // Copied because the reads consume the list with shift, which would otherwise empty the caller's
  // array.
  const left = [...fronts]
  return readFocusState({
    guard,
    isSpaceSwitchPending: focusOwner.isSpaceSwitchPending,
    frontmost: async () => (left.length > 1 ? left.shift()! : left[0]!),
    windowOwner: async ({ name }) => (name === 'Notes' ? WINDOW : null),
    isJarn: ({ name }) => name === 'Jarn',
    handOff: async () => null,
    // Moves the shared clock instead of sleeping. Twelve reads have eleven pauses between them,
    // which makes 825 ms of virtual time.
    pause: async () => {
      now += 75
    },
    log: (line) => logged.push(line),
    now: () => now,
    ...more,
  })
}

test('returns the front app’s window as the focus', async () => {
  expect(await read([NOTES])).toEqual({ owner: WINDOW, ...NOTES, ownerFront: false })
  guard.recordObservation('look', WINDOW)
  expect(await read([NOTES])).toMatchObject({ ownerFront: true })
})

test('hands the front back first when Jarn’s own window has it', async () => {
  expect(await read([JARN, NOTES], { handOff: async () => NOTES })).toMatchObject({ owner: WINDOW, ...NOTES })
  expect(await read([JARN])).toEqual({ owner: null, reason: 'jarn-frontmost', ownerFront: false })
  expect(await read([JARN], { handOff: async () => NO_KNOWN_USER_APP })).toMatchObject({
    ...JARN,
    owner: null,
    userAppUnknown: true,
  })
})

test('reports the arrival of an app that comes forward during the read, but binds no owner', async () => {
  const changed = { owner: null, reason: 'changed', ownerFront: false }
  // The window of Notes is found, but the front read that follows it names Chat, so the window is
  // dropped.
  expect(await read([NOTES, CHAT])).toEqual(changed)
  guard.setExpectedFront('Notes')
  expect(await read([CHAT, NOTES])).toEqual({ ...changed, expectedFront: 'Notes' })
  expect(logged).toEqual(['[jarn-focus] expected front arrived: "Notes"'])
  guard.setExpectedFront('Files')
  // The third read finds Jarn in front, which can't count as an arrival, so the run goes on
  // waiting for Files.
  expect(await read([NOTES, CHAT, JARN])).toEqual({ ...changed, expectedFront: 'Files' })
})

test('takes a missing front name from the second source', async () => {
  const unnamed = { name: '', bundle: '' }
  const workspaceFront = () => NOTES
  expect(await read([unnamed], { workspaceFront })).toMatchObject({ owner: WINDOW, ...NOTES })
  // The front is read twice here, before and after the window lookup, yet the fallback is logged
  // once per focus read.
  expect(logged).toEqual(['[jarn-focus] front app unnamed by the frontapp read; the workspace names "Notes"'])
  expect(await read([unnamed])).toEqual({ owner: null, reason: 'unavailable', ownerFront: false })
})

test('uses the desktop or a restored window for an app without a window', async () => {
  const desktop = { pid: 5, windowId: 9 }
  const surfaceOwner = async (): Promise<WindowOwner> => desktop
  expect(await read([CHAT], { surfaceOwner })).toMatchObject({ owner: desktop, surface: 'desktop' })
  // A hook that rejects counts as one that found nothing, so the read goes on to restoring a
  // minimized window.
  const broken = () => Promise.reject(new Error('gone'))
  const restoreMinimized = async () => WINDOW
  expect(await read([CHAT], { surfaceOwner: broken, restoreMinimized })).toMatchObject({
    owner: WINDOW,
    ...CHAT,
  })
  expect(logged).toEqual(["[jarn-focus] Chat's window was minimized; brought it back"])
  expect(await read([CHAT])).toMatchObject({ owner: null, reason: 'unavailable' })
  expect(logged.at(-1)).toBe('[jarn-focus] foreground window unavailable after 3 reads: Chat (chat)')
})

test('waits for windows on another desktop before restoring one', async () => {
  const row = { app: 'Chat', pid: 8, id: 4, title: 'Chat', x: 0, y: 0, w: 800, h: 600 }
  const windowOwner = (comesAt: number) => async (front: AppRef) =>
    focusOwner.focusOwnerWindow([{ ...row, onScreen: now >= comesAt }], front, 99, true, now)
  const restoreMinimized = async () => WINDOW
  // 400 ms take six pauses of 75 ms, so the window appears at the seventh read. The usual three
  // reads would end after 150 ms and restore WINDOW instead, so pid 8 proves the longer wait.
  const arriving = { windowOwner: windowOwner(now + 400), restoreMinimized }
  expect(await read([CHAT], arriving)).toMatchObject({ owner: { pid: 8, windowId: 4 } })
  // This window never comes on screen. Restoring is skipped while a desktop switch is pending, so
  // getting WINDOW shows that the pending state runs out.
  const minimized = { windowOwner: windowOwner(Number.POSITIVE_INFINITY), restoreMinimized }
  expect(await read([CHAT], minimized)).toMatchObject({ owner: WINDOW })
})
