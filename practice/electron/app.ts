/*
 * Plays Electron's `app` object inside an ordinary Node process, with its state held in the
 * closure of one `createApp` call. The object is itself the event emitter, so what `quit`, `exit`
 * and the instance lock emit reaches the listeners that the application adds to it. Windows and
 * readiness belong to the caller, which hands them in as functions and a promise.
 */
import { EventEmitter } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { takeInstanceLock } from '../../src/platform/chromium/single-instance.ts'
import type { Strict } from './strict.ts'
import { cancellable } from './web-contents.ts'

interface AppDeps {
  strict: Strict
  /** The folder for the files of this run. */
  folder: string
  /** The folder that holds the application's package.json. */
  application: string
  isPackaged: boolean
  isReady(): boolean
  ready: Promise<void>
  activate(): void
  /** Returns false when a window refused to close. */
  closeWindows(): boolean
}

/** The least time between two calls that hide the Dock icon. An earlier one has no effect. */
const DOCK_MS = 1000

function createDock(strict: Strict): object {
  let isVisible = true
  let hiddenAt = Number.NEGATIVE_INFINITY
  return strict.object('Dock', {
    isVisible: () => isVisible,
    async show() {
      isVisible = true
    },
    hide() {
      // The first call works because the start value is minus infinity. An ignored call moves the
      // time as well: after hiding at 0 ms and showing at 500 ms, a call at 900 ms does nothing,
      // and neither does one at 1500 ms.
      if (Date.now() - hiddenAt >= DOCK_MS) isVisible = false
      hiddenAt = Date.now()
    },
  })
}

/** Returns the figures of the main process, whose CPU use is the average since the previous call. */
function createMetrics(): () => object[] {
  // Both start at zero, so the first call averages since the process began. `cpuUsage` counts
  // microseconds: 50 ms of use within 200 ms gives 25 percent.
  let [usedMs, at] = [0, 0]
  return () => {
    const { user, system } = process.cpuUsage()
    const [before, since] = [usedMs, at]
    usedMs = (user + system) / 1000
    at = performance.now()
    return [
      {
        pid: process.pid,
        type: 'Browser',
        cpu: { percentCPUUsage: (100 * (usedMs - before)) / (at - since) },
        memory: { workingSetSize: process.memoryUsage.rss() / 1024 },
      },
    ]
  }
}

export function createApp(deps: AppDeps) {
  const { strict, folder, application, isPackaged, isReady, ready, activate, closeWindows } = deps
  const events = new EventEmitter()
  const paths: Record<string, string> = { exe: process.execPath, home: folder, temp: join(folder, 'temp') }
  // A name that nobody has set falls back to a folder of that name within this run's folder, so
  // `userData` becomes `<folder>/userData`.
  const pathOf = (name: string) => paths[name] ?? join(folder, name)
  const schemes = new Set<string>()
  const switches = new Map<string, string>()
  let features: string[] = []
  let loginItem = {}
  let isFirstInstance = false

  function exit(code = 0): void {
    events.emit('quit', {}, code)
    process.exit(code)
  }

  // Three steps can stop it, in this order: a listener of `before-quit`, a window that refuses to
  // close, and a listener of `will-quit`. A prevented `before-quit` leaves the windows untouched.
  // `exit` skips all three and emits only `quit`.
  function quit(): void {
    const event = cancellable()
    events.emit('before-quit', event)
    if (event.defaultPrevented || !closeWindows()) return
    const last = cancellable()
    events.emit('will-quit', last)
    if (!last.defaultPrevented) exit()
  }

  function requestSingleInstanceLock(identity: object): boolean {
    // Chromium adds arguments of its own.
    const argv = [...process.argv, '--original-process-start-time=13411440000000000']
    mkdirSync(pathOf('userData'), { recursive: true })
    // Once the lock is held, a further call returns true without taking it again; after a failure
    // the next call tries anew. A second launch is announced only after the application is ready.
    isFirstInstance ||= takeInstanceLock(pathOf('userData'), { argv, identity }, (launch) =>
      ready.then(() => events.emit('second-instance', {}, launch.argv, folder, launch.identity)),
    )
    return isFirstInstance
  }

  const app = strict.object(
    'App',
    Object.assign(events, {
      name: 'Jarn',
      isPackaged,
      getVersion: () => '0.1.0',
      getAppPath: () => application,
      getPath: pathOf,
      setPath(name: string, path: string) {
        paths[name] = path
      },
      setAppLogsPath(path: string) {
        paths.logs = path
      },
      isReady,
      whenReady: () => ready,
      getAppMetrics: createMetrics(),
      requestSingleInstanceLock,
      // `add` returns the set, so `has` then gives the true that stands for success.
      setAsDefaultProtocolClient: (scheme: string) => schemes.add(scheme).has(scheme),
      isDefaultProtocolClient: (scheme: string) => schemes.has(scheme),
      getApplicationNameForProtocol: () => '',
      getPreferredSystemLanguages: () => ['en-US'],
      getFileIcon: async () => {
        throw new Error('there is no icon')
      },
      // What was set last wins over the defaults, and fields it lacks keep them.
      getLoginItemSettings: () => ({ openAtLogin: false, wasOpenedAtLogin: false, ...loginItem }),
      setLoginItemSettings(settings: object) {
        loginItem = settings
      },
      getAccessibilitySupportFeatures: () => features,
      setAppUserModelId() {},
      setAccessibilitySupportFeatures(next: string[]) {
        features = next
      },
      focus: activate,
      dock: createDock(strict),
      commandLine: strict.object('CommandLine', {
        getSwitchValue: (name: string) => switches.get(name) ?? '',
        appendSwitch: (name: string, value = '') => void switches.set(name, value),
      }),
      exit,
      quit,
    }),
  )
  return { app, events, quit }
}
