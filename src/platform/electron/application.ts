import { mkdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { app, BrowserWindow, type Dock, nativeTheme } from 'electron'
import type { Application, ApplicationEvents, DockIcon } from '../application.ts'
import { relaunchArguments } from '../relaunch-arguments.ts'
import type { AppWindow } from '../windows.ts'
import { listen, type Subscriptions } from './listen.ts'
import { pageOf } from './pages.ts'
import { processUse } from './process-use.ts'

/** Electron ignores a call that hides the icon within a second of the previous one. */
const HIDE_AGAIN_MS = 1100

function createDockIcon(dock: Dock): DockIcon {
  let again: NodeJS.Timeout | undefined
  return {
    isVisible: () => dock.isVisible(),
    show() {
      clearTimeout(again)
      return dock.show()
    },
    hide() {
      clearTimeout(again)
      dock.hide()
      if (dock.isVisible()) again = setTimeout(() => dock.hide(), HIDE_AGAIN_MS)
    },
  }
}

/** `onWindowCreated` reports the windows that this host creates. */
export function createApplication(
  onWindowCreated: (listener: (window: AppWindow) => void) => () => void,
): Application {
  // A development run uses another service, which would sign out the installed application's account.
  const apart = app.isPackaged ? undefined : join(app.getPath('appData'), `${app.name} Development`)
  const userData = process.env.JARN_USER_DATA ?? apart
  if (userData) {
    mkdirSync(userData, { recursive: true, mode: 0o700 })
    app.setPath('userData', resolve(userData))
    app.setAppLogsPath(resolve(userData, 'logs'))
  }

  // The packaged application is in neither the Dock nor the list of cmd + Tab, by its Info.plist.
  const dockIcon = app.dock && createDockIcon(app.dock)
  dockIcon?.hide()

  // Without a listener for this event, Electron quits when the last window closes.
  app.on('window-all-closed', () => {})

  let lastFocused: BrowserWindow | undefined
  app.on('browser-window-focus', (_event, window) => {
    lastFocused = window
  })

  let finishWork: (() => Promise<unknown>) | undefined
  let isFinishing = false
  app.on('before-quit', (event) => {
    if (!finishWork) return
    event.preventDefault()
    if (isFinishing) return
    isFinishing = true
    const quit = () => {
      finishWork = undefined
      app.quit()
    }
    finishWork().then(quit, quit)
  })

  const events: Subscriptions<ApplicationEvents> = {
    'second-instance': (listener) =>
      listen(app, 'second-instance', (_event, argv, _folder, identity) => listener(argv, identity)),
    reopened: (listener) => listen(app, 'activate', () => listener()),
    'open-url': (listener) =>
      listen(app, 'open-url', (event, address) => {
        event.preventDefault()
        listener(address)
      }),
    activated: hearActivation,
    'before-quit': (listener) => listen(app, 'before-quit', () => finishWork || listener()),
    'will-quit': (listener) => listen(app, 'will-quit', () => listener()),
    quit: (listener) => listen(app, 'quit', () => listener()),
    'all-windows-closed': (listener) => listen(app, 'window-all-closed', () => listener()),
    'window-created': onWindowCreated,
    'page-process-gone': (listener) =>
      listen(app, 'render-process-gone', (_event, contents, { reason, exitCode }) => {
        const page = pageOf(contents)
        if (page) listener(page, { reason, exitCode })
      }),
    'child-process-gone': (listener) =>
      listen(app, 'child-process-gone', (_event, { type, reason, exitCode, serviceName }) =>
        listener({ type, reason, exitCode, serviceName }),
      ),
  }

  /** Windows identifies a registration by the command that created it. */
  const commands = new Map<string, { executable: string; args: string[] }>()
  const ownCommand = { executable: process.execPath, args: [] }

  return {
    name: app.name,
    version: app.getVersion(),
    processIds: () => [...new Set([process.pid, ...app.getAppMetrics().map(({ pid }) => pid)])],
    processUse,
    packaged: app.isPackaged,
    runtime: `Electron ${process.versions.electron}`,
    paths: {
      application: app.getAppPath(),
      resources: process.resourcesPath,
      executable: app.getPath('exe'),
      bundle: bundleOf(app.getPath('exe')),
      userData: app.getPath('userData'),
      logs: app.getPath('logs'),
    },
    isReady: () => app.isReady(),
    whenReady: () => app.whenReady(),
    on: (event, listener) => events[event](listener),
    beforeQuitting(work) {
      finishWork = work
    },
    requestSingleInstanceLock: (identity) => app.requestSingleInstanceLock(identity),
    registerScheme(scheme, command = ownCommand) {
      commands.set(scheme, command)
      return app.setAsDefaultProtocolClient(scheme, command.executable, command.args)
    },
    handlesScheme(scheme) {
      const { executable, args } = commands.get(scheme) ?? ownCommand
      return app.isDefaultProtocolClient(scheme, executable, args)
    },
    focus() {
      if (process.platform === 'darwin') app.focus({ steal: true })
      // Windows would take the first window, which may be one that lies over the whole screen.
      else if (lastFocused && !lastFocused.isDestroyed()) lastFocused.focus()
    },
    setIdentifier(id) {
      if (process.platform === 'win32') app.setAppUserModelId(id)
    },
    quit: () => app.quit(),
    exit: (code) => app.exit(code),
    relaunch: () => app.relaunch({ args: relaunchArguments(process.argv.slice(1)) }),
    engineSwitch: (name) => app.commandLine.getSwitchValue(name),
    setEngineSwitch: (name, value) => app.commandLine.appendSwitch(name, value),
    accessibilityFeatures: () => app.getAccessibilitySupportFeatures(),
    setAccessibilityFeatures: (features) => app.setAccessibilitySupportFeatures(features),
    // Electron has it on macOS only.
    dockIcon,
    setTheme: (theme) => {
      nativeTheme.themeSource = theme
    },
  }
}

/** On macOS the executable lies in "Jarn.app/Contents/MacOS". */
const bundleOf = (executable: string): string => /^.*?\.app(?=\/)/.exec(executable)?.[0] ?? executable

/** macOS has an activation event. Elsewhere, the first window to gain focus counts as activation. */
function hearActivation(listener: () => void): () => void {
  if (process.platform === 'darwin') return listen(app, 'did-become-active', () => listener())
  const isActive = () => BrowserWindow.getFocusedWindow() !== null
  let active = isActive()
  const stops = [
    listen(app, 'browser-window-focus', () => {
      if (!active) listener()
      active = true
    }),
    // The focus may be moving to another of this application's windows.
    listen(app, 'browser-window-blur', () =>
      setImmediate(() => {
        active = isActive()
      }),
    ),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
