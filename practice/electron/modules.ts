/*
 * Builds Electron's smaller modules as strict objects that mostly answer with fixed values. State
 * lives in closures: the registered shortcuts, and the rows behind each menu. A menu's rows travel
 * from buildFromTemplate through the tray's setContextMenu into the shared trayMenu, from which
 * the runner chooses a row to click.
 */
import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { forkScript } from '../../src/platform/chromium/fork-script.ts'
import type { Strict } from './strict.ts'

/** A row as the application describes it. */
export interface MenuRow {
  label?: string
  click?(item: object): void
}

const UTILITY_PORT = join(import.meta.dirname, '../../src/platform/chromium/utility-port.ts')

interface ModuleDeps {
  strict: Strict
  system: string
  untilReady(module: string): void
  /** Receives the rows of the tray's menu. */
  trayMenu: { rows: MenuRow[] }
}

const SEALED = 'sealed:'

/** Plays the small modules, as on a computer whose user has refused nothing. */
export function createModules({ strict, system, untilReady, trayMenu }: ModuleDeps) {
  const { object, constructable } = strict
  const shortcuts = new Set<string>()
  // Menus are opaque objects, so their rows are kept beside them; a menu that is dropped takes its
  // entry along.
  const menus = new WeakMap<object, MenuRow[]>()
  // Fields and methods are assigned onto the emitter because the strict wrapper looks for them
  // among the object's own properties, and takes inherited ones for the emitter's.
  const theme = Object.assign(new EventEmitter(), {
    themeSource: 'system',
    shouldUseDarkColorsForSystemIntegratedUI: true,
  })

  return {
    nativeTheme: object('NativeTheme', theme),
    autoUpdater: object('AutoUpdater', new EventEmitter()),
    dialog: object('Dialog', {
      showMessageBox: async () => ({ response: 0 }),
      showOpenDialog: async () => ({ canceled: true, filePaths: [] }),
    }),
    globalShortcut: object(
      'GlobalShortcut',
      {
        // Adding returns the set, so this is true even for keys that are registered already.
        register: (keys: string) => shortcuts.add(keys).has(keys),
        isRegistered: (keys: string) => shortcuts.has(keys),
        unregister: (keys: string) => void shortcuts.delete(keys),
        unregisterAll: () => shortcuts.clear(),
      },
      () => untilReady('globalShortcut'),
    ),
    Menu: constructable('Menu', () => ({}), {
      buildFromTemplate(template: MenuRow[]) {
        const menu = object('Menu', { popup() {} })
        menus.set(menu, template)
        return menu
      },
      setApplicationMenu() {},
    }),
    net: object('Net', { isOnline: () => true }),
    Notification: constructable(
      'Notification',
      () => {
        const events = new EventEmitter()
        // As on macOS for an application that is not signed.
        const answer = system === 'darwin' ? 'failed' : 'show'
        // Waits a turn of the event loop, so that a listener added right after show() still hears
        // the answer.
        const show = () => void setImmediate(() => events.emit(answer, {}, 'not allowed'))
        return object('Notification', Object.assign(events, { show }))
      },
      { isSupported: () => true },
    ),
    powerMonitor: object(
      'PowerMonitor',
      Object.assign(new EventEmitter(), { getSystemIdleTime: () => 0, getSystemIdleState: () => 'active' }),
    ),
    safeStorage: object('SafeStorage', {
      isEncryptionAvailable: () => true,
      // The text "hi" becomes "sealed:aGk=". The prefix lets decryptString refuse a buffer that
      // did not come from here.
      encryptString: (text: string) => Buffer.from(SEALED + Buffer.from(text).toString('base64')),
      decryptString(sealed: Buffer) {
        const text = sealed.toString()
        if (!text.startsWith(SEALED)) throw new Error('Error while decrypting the ciphertext')
        return Buffer.from(text.slice(SEALED.length), 'base64').toString()
      },
    }),
    shell: object('Shell', {
      openExternal: async () => {},
      trashItem: async () => {},
      openPath: async () => '',
      showItemInFolder() {},
    }),
    systemPreferences: object('SystemPreferences', {
      getMediaAccessStatus: () => 'granted',
      askForMediaAccess: async () => true,
      isTrustedAccessibilityClient: () => true,
    }),
    Tray: constructable('Tray', () =>
      object(
        'Tray',
        Object.assign(new EventEmitter(), {
          setContextMenu(menu: object) {
            // Fills the caller's object instead of a new one, because the runner holds on to it
            // and reads its rows at each choice.
            trayMenu.rows = menus.get(menu)!
          },
          setToolTip() {},
          setImage() {},
          popUpContextMenu() {},
          destroy() {},
        }),
      ),
    ),
    utilityProcess: constructable('UtilityProcess', () => ({}), {
      fork: (script: string, _args: string[], { env }: { env: NodeJS.ProcessEnv }) =>
        forkScript(script, UTILITY_PORT, env),
    }),
  }
}
