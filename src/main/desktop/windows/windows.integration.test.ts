/*
 * Checks the window functions and the desktop observer on one test Mac, where simulated user
 * actions open, edit and break things and the results are read back through the code under test.
 * One set-up builds both on the same input dependencies and opens Files and Notes. The tests share
 * that desktop and run in order: windows opened by one are still there for the next. The last test
 * builds a second set of window functions that takes itself to be on Windows.
 */
import { beforeAll, expect, test } from 'vitest'
import { macForTests } from '../../../../practice/mac/mac.testing.ts'
import type { Display } from '../../../platform/screen.ts'
import type { RunHelper } from '../helper/run-result.ts'
import { inputOnMac } from '../input/input-on-mac.testing.ts'
import { createDesktopObserver } from './desktop-observer.ts'
import { createDesktopWindows, type DesktopWindows, type DesktopWindowsDeps } from './desktop-windows.ts'

const mac = macForTests()
let deps: DesktopWindowsDeps
let windows: DesktopWindows
let observer: ReturnType<typeof createDesktopObserver>
let area: Display['workArea']

beforeAll(async () => {
  const input = await inputOnMac(mac)
  const { state } = await mac.person.call('join', { pid: process.pid })
  area = state.displays[0]!.workArea
  const shared = { ...input, screenCaptureAllowed: () => true }
  deps = {
    ...shared,
    screen: { displays: () => state.displays, primaryDisplay: () => state.displays[0]! },
    isLiveSetupActive: () => false,
    isDeskDisplayId: () => false,
    runningAppsDetailed: () => mac.ask(['runningapps']),
  }
  windows = createDesktopWindows(deps)
  windows.installWorkspaceGeometry()
  observer = createDesktopObserver({ ...shared, trackHelperChild: (child) => child })
  mac.atEnd(observer.stopDesktopObserver)
  // One after the other, because the stacking order matters: the first test expects Notes between
  // the two windows of Files.
  for (const name of ['Files', 'Notes']) await mac.person.call('openApp', { name })
})

/**
 * encodeURI turns the space in "To do.txt" into %20 and leaves the slashes of the path alone.
 */
const openFile = (path: string) =>
  mac.person.call('openAddress', { address: `file://${mac.home}/${encodeURI(path)}` })
/**
 * The id comes first in each row, so that a test can drop it and compare the four numbers of the
 * frame.
 */
const frames = async (app: string) =>
  (await windows.listWindowFrames())
    .filter((frame) => frame.app === app)
    .map(({ id, x, y, w, h }) => [id, x, y, w, h])

test('two windows of an application fill a half of the screen each', async () => {
  await openFile('Desktop/To do.txt')
  const { windows: before } = await windows.listWindows({ fresh: true })
  expect(before.map(({ app }) => app)).toEqual(['Files', 'Notes', 'Files'])
  // The name is given in lower case, yet the result carries the application's own spelling.
  expect(await windows.tileTwoWindows('files')).toEqual({ ok: true, app: 'Files', moved: 2, left: 0 })
  const { x, y, width, height } = area
  expect((await frames('Files')).map(([, ...frame]) => frame)).toEqual([
    [x, y, width / 2, height],
    [x + width / 2, y, width / 2, height],
  ])
  // Tiling must not change which window lies in front of which, so the ids are compared in order.
  const { windows: now } = await windows.listWindows()
  expect(now.map(({ id }) => id)).toEqual(before.map(({ id }) => id))
})

test('restores a layout of many windows at once, and raises each in place', async () => {
  // Seven windows join the three that the first test left behind, which gives the ten expected
  // below. Run alone, this test would count fewer.
  for (let count = 0; count < 7; count++) await openFile('Documents/Budget.csv')
  await windows.listWindows({ fresh: true })
  const saved = await windows.listWindowFrames()
  expect(saved.length).toBe(10)
  const place = (to: typeof saved) => Promise.all(to.map((frame) => windows.applyWindowFrame(frame, frame)))
  // A staggered layout in which no two windows share a position: the fourth, at index 3, goes to x
  // 120 and y 120.
  const elsewhere = saved.map((frame, at) => ({ ...frame, x: 40 * at, y: 60 + 20 * at, w: 420, h: 300 }))
  // Moving everything away first proves that the second pass really restores the layout and
  // doesn't just find it untouched.
  for (const layout of [elsewhere, saved]) {
    // Filtering for the inexact results makes a failure show the windows concerned instead of a
    // bare count.
    expect((await place(layout)).filter(({ exact }) => !exact)).toEqual([])
    const now = new Map((await windows.listWindowFrames()).map((frame) => [frame.id, frame]))
    for (const { id, x, y, w, h } of layout) expect(now.get(id)).toMatchObject({ x, y, w, h })
  }

  const last = saved.at(-1)!
  const { id, pid } = last
  const environment = { JARN_SYSTEM: 'win32' }
  await mac.run(['windowstate', `${id}`, `${pid}`, 'minimize'], { environment })
  // A minimized window is expected at the end, the order that readWindowRows gives to rows that
  // are not on the screen.
  expect((await windows.listWindows({ fresh: true })).windows.at(-1)).toMatchObject({ id, onScreen: false })
  expect(await windows.unminimizeWindowFrame(last)).toEqual({ ok: true })
  expect((await windows.listWindows()).windows[0]).toMatchObject({ id, onScreen: true })
  // Another window goes to the front first. Otherwise the restored one would already be there, and
  // raising it would prove nothing.
  await windows.raiseWindowFrame(saved[0]!, saved[0]!)
  // The frame passed here is 9 off the window's real x, and the window must still be found.
  expect(await windows.raiseWindowFrame(last, { ...last, x: last.x + 9 })).toEqual({ ok: true })
  expect((await windows.listWindows({ fresh: true })).windows[0]?.id).toBe(last.id)
})

test('reports a change when it happens, also after the observer’s helper has died', async () => {
  const before = await observer.desktopObserve({ kind: 'snapshot', app: 'Notes' })
  expect(before).toMatchObject({ status: 'ok', partial: false, version: expect.any(String) })
  // Not awaited yet: the request has to be pending while the next step changes the text. Awaited
  // here, it would wait for a change that can't come before it returns.
  const change = observer.desktopObserve({
    kind: 'wait_for_change',
    app: 'Notes',
    sinceVersion: before.version,
    timeoutMs: 10_000,
  })
  await mac.person.call('run', {
    script: `document.querySelector('[data-app=Notes] textarea').value = 'Changed'`,
  })
  expect((await change).version).not.toBe(before.version)

  await mac.person.call('breakHelper', { command: 'listwindows', how: 'die' })
  // The failure is reported as a status, not thrown. Once the helper works again, the same
  // observer must recover without being created anew.
  expect(await observer.desktopObserve({ kind: 'windows' })).toMatchObject({ status: 'failed' })
  await mac.person.call('breakHelper', { command: 'listwindows', how: null })
  expect(await observer.desktopObserve({ kind: 'windows' })).toMatchObject({ status: 'ok' })
})

test('minimizes and raises a window on Windows, and keeps unsaved work until the user chooses', async () => {
  const environment = { JARN_SYSTEM: 'win32' }
  // Each request runs on the test Mac with the system set to win32, matching the name given to the
  // window functions below.
  const runHelper: RunHelper = async (args) => ({
    stdout: (await mac.run([...args], { environment })).stdout,
    stderr: '',
  })
  const os = { ...deps.os, name: 'win32' as const }
  // The overrides follow the spread deps, because the later properties win.
  const { listWindows, ...change } = createDesktopWindows({
    ...deps,
    os,
    runHelper,
    runHelperOnce: runHelper,
  })
  // Reads the list again on each call, so each check sees the state after the last change. It
  // gives undefined once the window is closed.
  const note = async () => (await listWindows()).windows.find(({ exe }) => exe === 'Notes.exe')
  const { id, pid } = (await note())!

  expect(await change.winWindowState(id, pid, 'minimize')).toEqual({ ok: true })
  expect(await note()).toMatchObject({ minimized: true, onScreen: false })
  // Raising by name doesn't bring back a minimized window; it has to be restored first.
  expect(await change.winRaiseAppWindow({ names: ['Notes'] }, 0)).toMatchObject({ error: 'no-window' })
  expect(await change.winWindowState(id, pid, 'restore')).toEqual({ ok: true })
  expect(await change.winRaiseAppWindow({ names: ['notes.exe'] }, 0)).toMatchObject({ ok: true })
  // The frontmost window has z 0.
  expect((await note())?.z).toBe(0)

  // The typed text is what makes the application ask before it quits. Without it there would be no
  // prompt to answer.
  await mac.person.call('run', { script: `document.querySelector('[data-app=Notes] textarea').focus()` })
  await mac.person.call('typeText', { text: 'Not saved' })
  // Quitting stops at the question and leaves the decision open; only the explicit answer on the
  // next line discards the text and closes the window.
  expect(await change.winCloseAppWindows('Notes', 'quit')).toBe('needs-you')
  expect(await change.winAnswerSavePrompt('Notes', 'discard')).toMatchObject({ closed: true })
  expect(await note()).toBeUndefined()
})
