/*
 * Connects to the practice Mac named by an environment variable and assembles the platform's parts
 * around that one connection. The join is started first, the parts are built while it is under
 * way, and the caller gets the platform only when it has finished. The parts share the connection,
 * and through it the mirrored state of the Mac. A missing, unreachable or ended Mac ends this
 * process.
 */
import { join } from 'node:path'
import build from '../../../package.json' with { type: 'json' }
import type { ApplicationEvents } from '../application.ts'
import { filePickerOf } from '../file-picker.ts'
import type { Platform } from '../platform.ts'
import { OPENED_AT_LOGIN } from '../relaunch-arguments.ts'
import { createApplication } from './application.ts'
import { createClipboard } from './clipboard.ts'
import { createEvents } from './events.ts'
import { images } from './images.ts'
import { connectMac, type Mac } from './mac.ts'
import { createMenus } from './menus.ts'
import { createMessages } from './messages.ts'
import { createNetwork } from './network.ts'
import { createNotifications } from './notifications.ts'
import { createOperatingSystem } from './operating-system.ts'
import { createPageAddresses } from './page-addresses.ts'
import { createPageServer } from './page-server.ts'
import { createPageStorage } from './page-storage.ts'
import { createPermissions } from './permissions.ts'
import { createPower } from './power.ts'
import { createScreen } from './screen.ts'
import { createSecrets } from './secrets.ts'
import { readSettings, type Settings } from './settings.ts'
import { createShortcuts } from './shortcuts.ts'
import { createUpdateClient, installedVersion } from './updates.ts'
import { createWindows } from './windows.ts'

/** Creates the platform for plain Node, connected to a practice Mac in a separate process. */
export async function createChromiumPlatform(): Promise<Platform> {
  const socketPath = process.env.JARN_PRACTICE_SOCKET
  if (!socketPath) return end('Jarn needs a practice Mac here: "npm start" starts both.')
  // The callback serves a connection that ends later, while the catch serves one that was never
  // made.
  const mac = await connectMac(socketPath, () => end('The practice Mac has ended, and Jarn with it.')).catch(
    () => end('Jarn can\'t reach its practice Mac: "npm start" starts both.'),
  )
  const joined = mac.join()
  // The parts are assembled without waiting for the join, in one synchronous step. Handlers that
  // they register meanwhile, as the power part does, are in place before a reply from the Mac can
  // be processed. While assembling, a part can't count on the state that the join brings.
  const platform = assemble(mac, joined, readSettings(process.env, process.argv[1]!, socketPath))
  await joined
  return platform
}

/**
 * The return type `never` lets callers use this where a value is expected: after the check,
 * `socketPath` is a string, and the catch adds no other type to `mac`.
 */
function end(reason: string): never {
  console.error(reason)
  process.exit(1)
}

function assemble(mac: Mac, joined: Promise<void>, settings: Settings): Platform {
  const { macFolder, system } = settings
  // Windows and application get this same object, so listeners on it hear the events of both.
  const events = createEvents<ApplicationEvents>()
  const pages = join(settings.build, 'renderer')
  const storage = createPageStorage(join(settings.userData, 'page-storage.json'))
  const server = createPageServer(pages, storage)
  const messages = createMessages()
  // One object with two users: the windows get it for its `ask`, and the platform offers its
  // `decide`. A decision set through the platform therefore applies to what pages ask for.
  const permissions = createPermissions(mac)
  // The page addresses get the port as a function, because the server isn't listening yet. Its
  // `listen` goes to the application as `prepare`.
  const windows = createWindows({
    mac,
    server,
    storage,
    addresses: createPageAddresses(pages, () => server.port),
    messages,
    permissions,
    events,
    bridgeFile: join(settings.build, 'preload', 'chromium.cjs'),
    systemName: system,
  })
  const application = createApplication({
    mac,
    settings,
    name: build.productName,
    version: installedVersion(macFolder, build.version),
    events,
    windows: windows.all,
    joined,
    prepare: server.listen,
  })
  return {
    os: createOperatingSystem(mac, system, settings.temporary),
    application,
    windows,
    messages: messages.endpoint,
    screen: createScreen(mac),
    images,
    clipboard: createClipboard(mac),
    dialogs: { showMessage: (box) => mac.call('showMessage', box) },
    filePicker: filePickerOf((request) => mac.call('pickFiles', request)),
    notifications: createNotifications(mac),
    menus: createMenus(mac),
    shortcuts: createShortcuts(mac),
    power: createPower(mac),
    loginItem: {
      // The setting is read from the mirror at each call, but whether this start was at login
      // depends on the process's own arguments.
      read: () => ({
        openAtLogin: mac.state.openAtLogin,
        wasOpenedAtLogin: process.argv.includes(OPENED_AT_LOGIN),
      }),
      write(on) {
        // Changes the mirror at once, so that a `read` straight after this returns the new value
        // without waiting for the Mac.
        mac.state.openAtLogin = on
        mac.tell('setOpenAtLogin', { on })
      },
    },
    secrets: createSecrets(join(macFolder, 'secrets.key'), settings.secretsAvailable),
    permissions,
    network: createNetwork(mac, settings.sites),
    updates: createUpdateClient({
      application,
      systemName: system,
      resources: settings.resources,
      feed: settings.updateFeed,
      folder: macFolder,
    }),
  }
}
