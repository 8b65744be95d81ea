import type { Application } from './application.ts'
import type { Clipboard } from './clipboard.ts'
import type { Dialogs } from './dialogs.ts'
import type { FilePicker } from './file-picker.ts'
import type { Images } from './images.ts'
import type { LoginItem } from './login-item.ts'
import type { Menus } from './menus.ts'
import type { MessageEndpoint } from './messages.ts'
import type { Network } from './network.ts'
import type { Notifications } from './notifications.ts'
import type { OperatingSystem } from './operating-system.ts'
import type { Permissions } from './permissions.ts'
import type { Power } from './power.ts'
import type { Screen } from './screen.ts'
import type { Secrets } from './secrets.ts'
import type { Shortcuts } from './shortcuts.ts'
import type { UpdateClient } from './update-client.ts'
import type { Windows } from './windows.ts'

/**
 * The system facilities, one small interface each. Only the adapters know which host this is. State that a
 * host can mirror is read synchronously; operations that leave the process return a promise.
 */
export interface Platform {
  readonly os: OperatingSystem
  readonly application: Application
  readonly windows: Windows
  readonly messages: MessageEndpoint
  readonly screen: Screen
  readonly images: Images
  readonly clipboard: Clipboard
  readonly dialogs: Dialogs
  readonly filePicker: FilePicker
  readonly notifications: Notifications
  readonly menus: Menus
  readonly shortcuts: Shortcuts
  readonly power: Power
  readonly loginItem: LoginItem
  readonly secrets: Secrets
  readonly permissions: Permissions
  readonly network: Network
  readonly updates: UpdateClient
}
