import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { SystemName } from '../../platform/operating-system.ts'
import { fakeApplication, fakeWindow } from '../lifecycle/application.testing.ts'
import { createExitMarkers } from '../lifecycle/exit-markers.ts'
import { createShutdown } from '../lifecycle/shutdown.ts'
import { flushTraces } from '../telemetry/trace/store.ts'
import { onBeforeQuit, registerQuitHandlers } from './quit-handlers.ts'
import { createRelaunch } from './relaunch.ts'

vi.mock('../telemetry/trace/store.ts', () => ({ flushTraces: vi.fn() }))

let userData: string
beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  userData = mkdtempSync(join(tmpdir(), 'jarn-quit-'))
})
afterEach(() => vi.restoreAllMocks())

const notes = () =>
  readdirSync(join(userData, 'exit-markers')).map((name) =>
    JSON.parse(readFileSync(join(userData, 'exit-markers', name), 'utf8')),
  )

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
  const markers = createExitMarkers({ userData, version: '1.4.0' })
  markers.openExitMarker()
  const windows: ReturnType<typeof fakeWindow>[] = []
  const onExit = vi.spyOn(process, 'on').mockReturnValue(process)
  const state = { onboardingOpen: false, onboardingDone: async () => false }
  shutdown.watchShutdownAndSleep()
  registerQuitHandlers({
    platform: {
      application,
      os: { name: system, spawn: note('spawn') } as never,
      shortcuts: { unregisterAll: note('shortcuts') } as never,
      windows: { all: () => windows.map(({ window }) => window) } as never,
    },
    shutdown,
    markers,
    track: (event, { quit_path }) => note('track')(event, quit_path),
    killAllHelperChildren(reason, options) {
      note('helpers')(reason, ...(options ? [options] : []))
      throw new Error('a helper that can’t be killed')
    },
    killTaskProcesses: note('tasks'),
    removeDebugServerToken: note('debug token'),
    stopDailyClipboardHistory: note('stop history'),
    clearDailyClipboardHistory: note('clear history'),
    stopPttMonitor: note('ptt'),
    stopPttScouts: note('scouts'),
    destroyAllOverlayWindows: note('overlays'),
    getIslandWindow: () => null,
    isOnboardingOpen: () => state.onboardingOpen,
    onboardingDone: () => state.onboardingDone(),
  })
  function openWindow(visible: boolean) {
    const opened = fakeWindow({ visible })
    windows.push(opened)
    emit('window-created', opened.window)
    return {
      ...opened,
      close() {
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
    steps,
    state,
    openWindow,
    exit() {
      for (const [event, listener] of onExit.mock.calls) if (event === 'exit') listener()
    },
  }
}

it('leaves nothing behind, whatever fails on the way out', () => {
  const { application, emit, shutdown, steps, exit } = startApplication('darwin')
  onBeforeQuit(application, 'phone-companion', async () => {
    throw new Error('no phone')
  })
  onBeforeQuit(application, 'onboarding-stage', () => steps.push('stage'))
  shutdown.noteQuitPath('menu_quit')
  shutdown.noteQuitPath('windows_closed')
  emit('before-quit')
  emit('will-quit')
  emit('quit')
  exit()
  expect(steps).toEqual([
    'helpers before-quit',
    'tasks before-quit',
    'traces',
    'stage',
    'track app_closed menu_quit',
    'debug token',
    'shortcuts',
    'stop history',
    'clear history',
    'ptt',
    'scouts',
    'helpers will-quit',
    'tasks will-quit',
    'overlays',
    expect.stringMatching(/^spawn \/bin\/sh /),
    'helpers process-exit {"hard":true}',
    'tasks process-exit',
    'traces',
  ])
  expect(notes()).toEqual([expect.objectContaining({ quitPath: 'menu_quit' })])
})

it.each([
  { system: 'darwin', quits: 0, path: 'other' },
  { system: 'win32', quits: 1, path: 'windows_closed' },
] as const)('answers the last window’s closing on $system', ({ system, quits, path }) => {
  const { application, emit, shutdown } = startApplication(system)
  emit('all-windows-closed')
  expect(application.quit).toHaveBeenCalledTimes(quits)
  expect(shutdown.notedQuitPath()).toBe(path)
})

it.each([
  { name: 'nothing else is on the screen', quits: 1 },
  { name: 'the character shows', character: true, quits: 0 },
  { name: 'setup opened another window', onboardingOpen: true, quits: 0 },
  { name: 'the user has been through it', completed: async () => true, quits: 0 },
  { name: 'nobody can tell', completed: () => Promise.reject(new Error('unreadable')), quits: 0 },
  { name: 'a Mac keeps its menu bar', system: 'darwin' as const, quits: 0 },
  { name: 'Jarn quits already', quitting: true, quits: 0 },
])('closing the setup quits on Windows only when the user is left with nothing: $name', async (given) => {
  const { application, emit, shutdown, state, openWindow } = startApplication(given.system ?? 'win32')
  if (given.completed) state.onboardingDone = given.completed
  openWindow(given.character ?? false)
  const setup = openWindow(true)
  state.onboardingOpen = given.onboardingOpen ?? false
  if (given.quitting) emit('before-quit')
  setup.close()
  await new Promise(setImmediate)
  expect(application.quit).toHaveBeenCalledTimes(given.quits)
  if (given.quits) expect(shutdown.notedQuitPath()).toBe('setup_closed')
})

it('reopens without the quit events, and the next launch still knows of a clean end', () => {
  const { application, shutdown, markers } = startApplication('darwin')
  const killTaskProcesses = vi.fn()
  const disarmInstallOnQuit = vi.fn()
  const closeAnalytics = vi.fn()
  const relaunchJarn = createRelaunch({
    application,
    shutdown,
    markers,
    markStageQuitting() {
      throw new Error('no stage')
    },
    killTaskProcesses,
    disarmInstallOnQuit,
    closeAnalytics,
  })
  relaunchJarn('permission')
  expect(notes()).toEqual([expect.objectContaining({ quitPath: 'relaunch' })])
  expect(shutdown.isAppShuttingDown()).toBe(true)
  expect(killTaskProcesses).toHaveBeenCalledWith('relaunch')
  expect(disarmInstallOnQuit).toHaveBeenCalledBefore(vi.mocked(application.relaunch))
  expect(closeAnalytics).toHaveBeenCalledOnce()
  expect(application.relaunch).toHaveBeenCalledBefore(vi.mocked(application.exit))
  expect(application.exit).toHaveBeenCalledWith(0)
})
