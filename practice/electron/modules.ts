import { EventEmitter } from 'node:events'
import { dirname, join } from 'node:path'
import { forkScript } from '../../src/platform/chromium/fork-script.ts'
import type { FakeImages } from './images.ts'
import type { Strict } from './strict.ts'
import type { ProtocolHandler } from './web-contents.ts'

/** A row as the application describes it. */
export interface MenuRow {
  label?: string
  click?(item: object): void
}

interface ModuleDeps {
  strict: Strict
  images: FakeImages
  system: string
  isReady(): boolean
  handleScheme(scheme: string, handler: ProtocolHandler): void
  /** Receives the rows of the tray's menu. */
  trayMenu: { rows: MenuRow[] }
}

const AREA = { x: 0, y: 0, width: 1440, height: 900 }
const DISPLAY = {
  ...{ id: 1, label: 'Built-in Display', bounds: AREA, scaleFactor: 1, internal: true },
  workArea: { ...AREA, y: 25, height: 875 },
}

const SEALED = 'sealed:'

/** Plays the small modules, as on a computer whose user has refused nothing. */
export function createModules({ strict, images, system, isReady, handleScheme, trayMenu }: ModuleDeps) {
  const nodeFetch = globalThis.fetch
  const { object, constructable } = strict
  const untilReady = (module: string) => () => {
    if (!isReady()) throw new Error(`${module} can't be used before the application is ready`)
  }
  const shortcuts = new Set<string>()
  let copied: object[] = []
  const menus = new WeakMap<object, MenuRow[]>()
  const createItem = (forms: Record<string, string | Blob>) =>
    object('ClipboardItem', {
      types: Object.keys(forms),
      getType: async (type: string) => new Blob([forms[type]!]),
    })

  const session = object('Session', {
    setPermissionRequestHandler() {},
    setPermissionCheckHandler() {},
    clearCache: async () => {},
    clearCodeCaches: async () => {},
    fetch: nodeFetch,
    webRequest: object('WebRequest', { onBeforeSendHeaders() {} }),
  })

  const theme = Object.assign(new EventEmitter(), {
    themeSource: 'system',
    shouldUseDarkColorsForSystemIntegratedUI: true,
  })

  return {
    nativeImage: images.module,
    nativeTheme: object('NativeTheme', theme),
    autoUpdater: object('AutoUpdater', new EventEmitter()),
    clipboard: object('Clipboard', {
      readText: async () => '',
      async writeText(text: string) {
        copied = [createItem({ 'text/plain': text })]
      },
      has: async () => false,
      read: async () => copied,
      async write(items: object[]) {
        copied = items
      },
      clear() {
        copied = []
      },
    }),
    ClipboardItem: constructable('ClipboardItem', createItem),
    desktopCapturer: object('DesktopCapturer', { getSources: async () => [] }),
    dialog: object('Dialog', {
      showMessageBox: async () => ({ response: 0 }),
      showOpenDialog: async () => ({ canceled: true, filePaths: [] }),
    }),
    globalShortcut: object('GlobalShortcut', {
      register: (keys: string) => shortcuts.add(keys).has(keys),
      isRegistered: (keys: string) => shortcuts.has(keys),
      unregister: (keys: string) => void shortcuts.delete(keys),
      unregisterAll: () => shortcuts.clear(),
    }),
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
        const show = () => void setImmediate(() => events.emit(answer, {}, 'not allowed'))
        return object('Notification', Object.assign(events, { show }))
      },
      { isSupported: () => true },
    ),
    powerMonitor: object(
      'PowerMonitor',
      Object.assign(new EventEmitter(), { getSystemIdleTime: () => 0, getSystemIdleState: () => 'active' }),
    ),
    protocol: object('Protocol', { registerSchemesAsPrivileged() {}, handle: handleScheme }),
    safeStorage: object('SafeStorage', {
      isEncryptionAvailable: () => true,
      encryptString: (text: string) => Buffer.from(SEALED + Buffer.from(text).toString('base64')),
      decryptString(sealed: Buffer) {
        const text = sealed.toString()
        if (!text.startsWith(SEALED)) throw new Error('Error while decrypting the ciphertext')
        return Buffer.from(text.slice(SEALED.length), 'base64').toString()
      },
    }),
    screen: object(
      'Screen',
      Object.assign(new EventEmitter(), {
        getAllDisplays: () => [DISPLAY],
        getPrimaryDisplay: () => DISPLAY,
        getDisplayNearestPoint: () => DISPLAY,
        getCursorScreenPoint: () => ({ x: 700, y: 600 }),
      }),
      untilReady('screen'),
    ),
    session: constructable('Session', () => ({}), {
      get defaultSession() {
        untilReady('session')()
        return session
      },
      fromPartition: () => session,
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
        forkScript(script, join(dirname(script), 'utility-port.js'), env),
    }),
  }
}
