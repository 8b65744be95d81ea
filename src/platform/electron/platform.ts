/*
 * Assembles the Electron platform from the modules beside it, one object for each area. Two things
 * connect these parts: the set of listeners, through which windows reported by `createWindows`
 * reach those who subscribed through `createApplication`, and the screen stream, which is told of
 * windows and handed to the screen. Creating the platform already has effects, such as arranging
 * for the application menu to be set.
 */
import type { Platform } from '../platform.ts'
import type { AppWindow } from '../windows.ts'
import { createApplication } from './application.ts'
import { createClipboard } from './clipboard.ts'
import { createDialogs } from './dialogs.ts'
import { createFilePicker } from './file-picker.ts'
import { createImages } from './images.ts'
import { createLoginItem } from './login-item.ts'
import { createMenus } from './menus.ts'
import { createMessages } from './messages.ts'
import { createNetwork } from './network.ts'
import { createNotifications } from './notifications.ts'
import { createOperatingSystem } from './operating-system.ts'
import { createPermissions } from './permissions.ts'
import { createPower } from './power.ts'
import { createScreen } from './screen.ts'
import { createScreenStream } from './screen-stream.ts'
import { createSecrets } from './secrets.ts'
import { createShortcuts } from './shortcuts.ts'
import { createUpdateClient } from './update-client.ts'
import { createWindows } from './windows.ts'

/** Creates the product's platform. Operations that need a ready application throw when called too early. */
export function createElectronPlatform(): Platform {
  // As this is a set, a function that is added twice is called once, and one removal ends it. A
  // listener hears only of windows reported after it was added.
  const windowListeners = new Set<(window: AppWindow) => void>()
  // Created once and used twice below, so that the screen works with the same stream that the
  // windows are noted in.
  const screenStream = createScreenStream()
  return {
    os: createOperatingSystem(),
    application: createApplication((listener) => {
      windowListeners.add(listener)
      return () => windowListeners.delete(listener)
    }),
    windows: createWindows((window) => {
      for (const listener of windowListeners) listener(window)
    }, screenStream.noteWindow),
    messages: createMessages(),
    screen: createScreen(screenStream),
    images: createImages(),
    clipboard: createClipboard(),
    dialogs: createDialogs(),
    filePicker: createFilePicker(),
    notifications: createNotifications(),
    menus: createMenus(),
    shortcuts: createShortcuts(),
    power: createPower(),
    loginItem: createLoginItem(),
    secrets: createSecrets(),
    permissions: createPermissions(),
    network: createNetwork(),
    updates: createUpdateClient(),
  }
}
