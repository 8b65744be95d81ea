/*
 * Runs the quit handlers, the setup's closing and the relaunch on a fake application, together
 * with the real lifecycle, shutdown and exit markers. startApplication wires these up and gathers
 * in one list of steps what would otherwise be clean-up, tracking or a spawned process, so a test
 * can compare the whole order at once. The tests emit the application's events themselves, in the
 * order in which a quit goes through them. The exit markers are real files in a temporary folder,
 * read back by notes.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import type { SystemName } from '../../platform/operating-system.ts'
import { fakeApplication, fakeWindow } from '../lifecycle/application.testing.ts'
import { createExitMarkers } from '../lifecycle/exit-markers.ts'
import { createLifecycle, type QuitPhase } from '../lifecycle/lifecycle.ts'
import { createShutdown } from '../lifecycle/shutdown.ts'
import { flushTraces } from '../telemetry/trace/store.ts'
import { onBeforeQuit, quitWhenSetupCloses, registerQuitHandlers } from './quit-handlers.ts'
import { createRelaunch } from './relaunch.ts'

// Vitest moves this call above the imports, so the quit handlers already receive the fake
// flushTraces.
vi.mock('../telemetry/trace/store.ts', () => ({ flushTraces: vi.fn() }))

let userData: string
beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  // A new folder for each test, so that notes finds only the markers of that test.
  userData = mkdtempSync(join(tmpdir(), 'jarn-quit-'))
})
afterEach(() => vi.restoreAllMocks())

const notes = () =>
  readdirSync(join(userData, 'exit-markers')).map((name) =>
    JSON.parse(readFileSync(join(userData, 'exit-markers', name), 'utf8')),
  )

/**
 * Builds the application as it would run on the given system. The returned state is read anew at
 * each question, so a test may change it after the start.
 */
function startApplication(system: SystemName) {
  const steps: string[] = []
  const note =
    (step: string) =>
    (...args: unknown[]) => {
      steps.push(
        [step, ...args.map((arg) => (typeof arg === 'string' ? arg : JSON.stringify(arg)))].join(' '),
      )
    }
  vi.mocked(flushTraces).mockImplementation(note('traces') as never)
  const { application, emit } = fakeApplication()
  const events = { on: () => () => {} }
  const shutdown = createShutdown({ platform: { application, power: events, updates: events } as never })
  const markers = createExitMarkers({ folder: join(userData, 'exit-markers'), version: '1.4.0' })
  markers.openExitMarker()
  const windows: ReturnType<typeof fakeWindow>[] = []
  // Catches the listeners for the process's exit instead of adding them to the test runner's own
  // process. The exit function below calls them.
  const onExit = vi.spyOn(process, 'on').mockReturnValue(process)
  const state = { onboardingOpen: false, onboardingDone: async () => false, wasOpenedAtLogin: false }
  shutdown.watchShutdownAndSleep()
  const lifecycle = createLifecycle(userData)
  const os = { name: system, spawn: note('spawn') } as never
  registerQuitHandlers({
    platform: { application, os },
    shutdown,
    markers,
    // Leaves out the session length, which differs from run to run.
    track: (event, { quit_path }) => note('track')(event, quit_path),
    finish: lifecycle.finish,
    runCleanUp: lifecycle.runCleanUp,
  })
  quitWhenSetupCloses({
    platform: {
      application,
      os,
      windows: { all: () => windows.map(({ window }) => window) } as never,
      loginItem: { read: () => state } as never,
    },
    shutdown,
    setup: { isOnboardingOpen: () => state.onboardingOpen, onboardingDone: () => state.onboardingDone() },
  })
  function openWindow(visible: boolean) {
    const opened = fakeWindow({ visible })
    windows.push(opened)
    emit('window-created', opened.window)
    return {
      ...opened,
      close() {
        // The window leaves the list before it is destroyed, so that a listener for its closing
        // finds only the windows that remain.
        windows.splice(windows.indexOf(opened), 1)
        opened.window.destroy()
      },
    }
  }
  return {
    application,
    emit,
    shutdown,
    markers,
    lifecycle,
    steps,
    state,
    openWindow,
    exit() {
      for (const [event, listener] of onExit.mock.calls) if (event === 'exit') listener()
    },
  }
}

it('cleans up the areas in the fixed order, whatever order they registered in and whichever fails', () => {
  const { application, emit, shutdown, lifecycle, steps, exit } = startApplication('darwin')
  const register = (phase: QuitPhase, ...areas: string[]) => {
    for (const area of areas)
      lifecycle.onCleanUp(phase, area, () => {
        // Noted before the throw, so that the failing area still shows its place in the order.
        steps.push(`${area} ${phase}`)
        if (area === 'helper') throw new Error('cannot be killed')
      })
  }
  // The areas are registered out of order on purpose: tasks before helper here, yet the helper is
  // expected first.
  register('process-exit', 'tasks', 'helper')
  register('quit', 'analytics')
  register('will-quit', 'windows', 'island', 'overlay', 'tasks', 'helper', 'apps')
  register('will-quit', 'ptt', 'daily', 'shortcuts', 'debug-server')
  register('before-quit', 'tasks', 'helper')
  // This phase belongs to the relaunch alone, so the expected steps of an ordinary quit don't
  // contain it.
  register('relaunch', 'updates')
  // A hook that rejects must not keep the next one from running.
  onBeforeQuit(application, 'phone-companion', async () => {
    throw new Error('no phone')
  })
  onBeforeQuit(application, 'onboarding-stage', () => steps.push('stage'))
  shutdown.noteQuitPath('menu_quit')
  // The first path noted is the one that counts, so the event and the marker are both expected to
  // say menu_quit.
  shutdown.noteQuitPath('windows_closed')
  emit('before-quit')
  emit('will-quit')
  emit('quit')
  exit()
  // The stage hook comes after the traces because it was registered after the quit handlers. The
  // spawned shell comes before the analytics because the watchdog is armed ahead of the clean-up
  // in that phase. The traces are written a second time when the process exits.
  expect(steps).toEqual([
    'helper before-quit',
    'tasks before-quit',
    'traces',
    'stage',
    'track app_closed menu_quit',
    'debug-server will-quit',
    'shortcuts will-quit',
    'daily will-quit',
    'ptt will-quit',
    'helper will-quit',
    'tasks will-quit',
    'overlay will-quit',
    'island will-quit',
    'windows will-quit',
    'apps will-quit',
    expect.stringMatching(/^spawn \/bin\/sh /),
    'analytics quit',
    'helper process-exit',
    'tasks process-exit',
    'traces',
  ])
  expect(notes()).toEqual([expect.objectContaining({ quitPath: 'menu_quit' })])
})

it.each([
  { system: 'darwin', quits: 0, path: 'other' },
  { system: 'win32', quits: 1, path: 'windows_closed' },
] as const)('handles the last window closing on $system', ({ system, quits, path }) => {
  const { application, emit, shutdown } = startApplication(system)
  emit('all-windows-closed')
  expect(application.quit).toHaveBeenCalledTimes(quits)
  expect(shutdown.notedQuitPath()).toBe(path)
})

// The first case meets the conditions for quitting; each of the others changes one of them, and
// that alone has to keep Jarn running.
it.each([
  { name: 'nothing else is on the screen', quits: 1 },
  { name: 'the character shows', character: true, quits: 0 },
  { name: 'setup opened another window', onboardingOpen: true, quits: 0 },
  { name: 'the user has been through it', completed: async () => true, quits: 0 },
  { name: 'nobody can tell', completed: () => Promise.reject(new Error('unreadable')), quits: 0 },
  { name: 'a Mac keeps its menu bar', system: 'darwin' as const, quits: 0 },
  { name: 'Jarn quits already', quitting: true, quits: 0 },
  { name: 'a login has started Jarn without the setup', atLogin: true, quits: 0 },
])('quits on Windows when the setup closes and no other window is left: $name', async (given) => {
  const { application, emit, shutdown, state, openWindow } = startApplication(given.system ?? 'win32')
  if (given.completed) state.onboardingDone = given.completed
  // Opens a character window in either case, hidden by default, so the first case also shows that
  // a hidden window doesn't count.
  openWindow(given.character ?? false)
  const setup = openWindow(true)
  state.onboardingOpen = given.onboardingOpen ?? false
  state.wasOpenedAtLogin = given.atLogin ?? false
  if (given.quitting) emit('before-quit')
  setup.close()
  // Lets the pending promises settle first, since the decision to quit comes after an awaited
  // check. Without it, the cases that expect no quit would pass too early.
  await new Promise(setImmediate)
  expect(application.quit).toHaveBeenCalledTimes(given.quits)
  if (given.quits) expect(shutdown.notedQuitPath()).toBe('setup_closed')
})

it('relaunches without the quit events once the work is finished, and records a clean exit', async () => {
  const { application, shutdown, markers, lifecycle, steps } = startApplication('darwin')
  for (const area of ['analytics', 'updates', 'tasks'])
    lifecycle.onCleanUp('relaunch', area, () => steps.push(area))
  vi.mocked(application.relaunch).mockImplementation(() => void steps.push('relaunch'))
  const relaunchJarn = createRelaunch({
    application,
    shutdown,
    markers,
    finish: lifecycle.finish,
    runCleanUp: lifecycle.runCleanUp,
  })
  // Held open by the test, to show that the application doesn't exit while work is unfinished.
  const saved = Promise.withResolvers<void>()
  lifecycle.onCleanUp('finish', 'memory', () => saved.promise)
  // Work that fails must not prevent the relaunch.
  lifecycle.onCleanUp('finish', 'crews', () => Promise.reject(new Error('no window')))
  relaunchJarn('permission')
  await new Promise(setImmediate)
  expect(application.exit).not.toHaveBeenCalled()
  saved.resolve()
  await soon(() => vi.mocked(application.exit).mock.calls.length).toBe(1)
  expect(notes()).toEqual([expect.objectContaining({ quitPath: 'relaunch' })])
  expect(shutdown.isAppShuttingDown()).toBe(true)
  // The order is again the fixed one and not that of registration, which began with the analytics.
  expect(steps).toEqual(['tasks', 'updates', 'analytics', 'relaunch'])
  expect(application.relaunch).toHaveBeenCalledBefore(vi.mocked(application.exit))
  expect(application.exit).toHaveBeenCalledWith(0)
})
