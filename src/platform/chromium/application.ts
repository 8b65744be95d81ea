/*
 * Ties the life of the process to the Mac's connection and to the open windows. Once `joined`
 * resolves, the preparation runs and then `becomingReady` resolves; links and second launches wait
 * for that promise before they reach the listeners. Focus, blur and closing of windows become
 * application events. Quitting runs the registered work, emits its events in a fixed order and
 * ends the process, while the dock icon, the theme and a relaunch are messages to the Mac.
 */
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Application, ApplicationEvents } from '../application.ts'
import type { AppWindow } from '../windows.ts'
import type { Events } from './events.ts'
import type { Mac } from './mac.ts'
import { createProcessUse } from './process-use.ts'
import type { Settings } from './settings.ts'
import { takeInstanceLock } from './single-instance.ts'

interface ApplicationDeps {
  mac: Mac
  settings: Settings
  name: string
  version: string
  events: Events<ApplicationEvents>
  windows: () => AppWindow[]
  /** Resolves once the Mac's state has arrived. */
  joined: Promise<void>
  /** Runs before the first window is created. */
  prepare: () => Promise<void>
}

const isLinkScheme = (scheme: string) => scheme === 'jarn'

export function createApplication(deps: ApplicationDeps): Application {
  const { mac, settings, events } = deps
  const logs = join(settings.userData, 'logs')
  mkdirSync(logs, { recursive: true, mode: 0o700 })

  let ready = false
  let quitting = false
  let finishWork = async (): Promise<unknown> => undefined
  let locked: boolean | undefined
  const switches = new Map<string, string>()
  let accessibilityFeatures: string[] = []
  let inDock = true
  void deps.joined.then(() => setDockIcon(false))

  // Stays pending when quitting begins before `getReady` runs, so links and second launches that
  // wait for it are then dropped.
  const becomingReady = new Promise<void>((resolve) => {
    async function getReady() {
      if (quitting) return
      await deps.prepare()
      ready = true
      resolve()
    }
    // Deferred, because the caller registers its listeners in the same tick.
    void deps.joined.then(() => setImmediate(getReady))
  })

  // Later calls return at once, so a second signal neither repeats the work nor shortens the wait
  // for it.
  async function quit() {
    if (quitting) return
    quitting = true
    // A rejection is ignored, so that failed work can't hold up the exit.
    await finishWork().catch(() => {})
    events.emit('before-quit')
    // Gives what the "before-quit" listeners have started one turn of the event loop before the
    // windows go.
    await new Promise(setImmediate)
    // `quitting` is true by now, so closing the last window here doesn't emit
    // "all-windows-closed".
    for (const window of deps.windows()) window.destroy()
    events.emit('will-quit')
    events.emit('quit')
    process.exit(0)
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, quit)

  // Stays true while the focus moves between two windows: the blur of the first is judged a turn
  // later, when the second has the focus, so "activated" isn't emitted again.
  let active = false
  events.on('window-created', (window) => {
    window.on('focus', () => {
      if (!active) events.emit('activated')
      active = true
    })
    window.on('blur', () =>
      // The focus may be moving to another of this application's windows.
      setImmediate(() => {
        active = deps.windows().some((other) => other.isFocused())
      }),
    )
    const look = () => {
      if (!quitting && deps.windows().length === 0) events.emit('all-windows-closed')
    }
    // Deferred, because a "closed" listener may open another window.
    window.on('closed', () => queueMicrotask(look))
  })

  function setDockIcon(visible: boolean) {
    inDock = visible
    mac.tell('setDockIcon', { visible })
  }

  mac.answer({
    dockIconClicked: () => events.emit('reopened'),
    async openLink({ address }) {
      await becomingReady
      events.emit('open-url', address)
    },
  })

  return {
    name: deps.name,
    version: deps.version,
    // The pages' processes belong to the practice Mac.
    processIds: () => [process.pid],
    processUse: createProcessUse(),
    packaged: settings.packaged,
    runtime: `Node ${process.versions.node}`,
    paths: {
      application: settings.application,
      resources: settings.resources,
      executable: process.execPath,
      // The practice Mac installs it, beside the bundles of its own apps.
      bundle: join(homedir(), 'Applications', 'Jarn.app'),
      userData: settings.userData,
      logs,
    },
    isReady: () => ready,
    whenReady: () => becomingReady,
    on: events.on,
    beforeQuitting(work) {
      finishWork = work
    },
    requestSingleInstanceLock(identity) {
      // The first answer is kept, also when it is false, because `??=` tries again only for
      // undefined. The identity of a later call is ignored.
      locked ??= takeInstanceLock(settings.userData, { argv: process.argv, identity }, (launch) => {
        void becomingReady.then(() => events.emit('second-instance', launch.argv, launch.identity))
      })
      return locked
    },
    // The practice Mac routes only links of this scheme to the running Jarn.
    registerScheme: isLinkScheme,
    handlesScheme: isLinkScheme,
    focus() {
      const visible = deps.windows().filter((window) => window.isVisible())
      // Does nothing when a visible window has the focus already; otherwise the last visible one
      // in the list gets it.
      if (!visible.some((window) => window.isFocused())) visible.at(-1)?.focus()
    },
    setIdentifier() {},
    quit: () => void quit(),
    exit: (code) => process.exit(code),
    relaunch: () => mac.tell('relaunch'),
    engineSwitch: (name) => switches.get(name) ?? '',
    setEngineSwitch: (name, value) => void switches.set(name, value),
    accessibilityFeatures: () => accessibilityFeatures,
    setAccessibilityFeatures: (features) => {
      accessibilityFeatures = features
    },
    dockIcon: {
      isVisible: () => inDock,
      show: async () => setDockIcon(true),
      hide: () => setDockIcon(false),
    },
    setTheme: (theme) => mac.tell('setTheme', { theme }),
  }
}
