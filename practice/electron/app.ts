import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import type { Strict } from './strict.ts'
import { cancellable } from './web-contents.ts'

interface AppDeps {
  strict: Strict
  /** The folder for the files of this run. */
  folder: string
  /** The folder that holds the application's package.json. */
  application: string
  isReady(): boolean
  ready: Promise<void>
  /** Returns false when a window refused to close. */
  closeWindows(): boolean
}

export function createApp({ strict, folder, application, isReady, ready, closeWindows }: AppDeps) {
  const events = new EventEmitter()
  const paths: Record<string, string> = { exe: process.execPath, home: folder, temp: join(folder, 'temp') }
  const schemes = new Set<string>()
  const switches = new Map<string, string>()
  let features: string[] = []
  let loginItem = {}

  function exit(code = 0): void {
    events.emit('quit', {}, code)
    process.exit(code)
  }

  const app = strict.object(
    'App',
    Object.assign(events, {
      name: 'Jarn',
      isPackaged: false,
      getVersion: () => '0.1.0',
      getAppPath: () => application,
      getPath: (name: string) => paths[name] ?? join(folder, name),
      setPath(name: string, path: string) {
        paths[name] = path
      },
      setAppLogsPath(path: string) {
        paths.logs = path
      },
      isReady,
      whenReady: () => ready,
      getAppMetrics: () => [{ pid: process.pid, type: 'Browser' }],
      requestSingleInstanceLock: () => true,
      setAsDefaultProtocolClient: (scheme: string) => schemes.add(scheme).has(scheme),
      isDefaultProtocolClient: (scheme: string) => schemes.has(scheme),
      getApplicationNameForProtocol: () => '',
      getFileIcon: async () => {
        throw new Error('there is no icon')
      },
      getLoginItemSettings: () => ({ openAtLogin: false, wasOpenedAtLogin: false, ...loginItem }),
      setLoginItemSettings(settings: object) {
        loginItem = settings
      },
      getAccessibilitySupportFeatures: () => features,
      setAccessibilitySupportFeatures(next: string[]) {
        features = next
      },
      focus() {},
      relaunch() {},
      dock: { isVisible: () => true, show: async () => {}, hide() {} },
      commandLine: strict.object('CommandLine', {
        getSwitchValue: (name: string) => switches.get(name) ?? '',
        appendSwitch: (name: string, value = '') => void switches.set(name, value),
      }),
      exit,
      quit() {
        const event = cancellable()
        events.emit('before-quit', event)
        if (event.defaultPrevented || !closeWindows()) return
        const last = cancellable()
        events.emit('will-quit', last)
        if (!last.defaultPrevented) exit()
      },
    }),
  )
  return { app, events }
}
