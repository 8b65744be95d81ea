import type { Platform } from '../platform/platform.ts'
import type { createHandoff } from './account/handoff.ts'
import type { Account } from './account/install.ts'
import type { LoginItem } from './app/login-item.ts'
import type { NotYet } from './app/not-yet.ts'
import type { LaunchFacts } from './app/runtime-banner.ts'
import type { DesktopConfig } from './config/configuration.ts'
import type { Accessibility } from './desktop/accessibility/install.ts'
import type { Apps } from './desktop/apps/install.ts'
import type { Guards } from './desktop/guards/install.ts'
import type { Helper } from './desktop/helper/install.ts'
import type { Input } from './desktop/input/install.ts'
import type { Menus } from './desktop/menus/install.ts'
import type { Windows } from './desktop/windows/install.ts'
import type { WorkspaceServices } from './desktop/workspaces/install.ts'
import type { KeptHandlers } from './ipc/kept-handlers.ts'
import type { ExitMarkers } from './lifecycle/exit-markers.ts'
import type { Shutdown } from './lifecycle/shutdown.ts'
import type { PermissionServices } from './permissions/permissions.ts'
import type { SealedKeyValueStore } from './storage/sealed-key-value-store.ts'
import type { Surfaces } from './surfaces/install.ts'

/**
 * What the areas of the main process have of each other: each area's installer adds its field. Modules never
 * take this record: an installer hands them the functions that they need, and looks up at the time of the call
 * what a later installer adds.
 */
export interface Jarn extends NotYet {
  readonly platform: Platform
  readonly launch: LaunchFacts
  /** Whether this is a release, which its environment can't lead elsewhere. */
  readonly releaseLocked: boolean
  readonly shutdown: Shutdown
  readonly exitMarkers: ExitMarkers
  readonly handoff: ReturnType<typeof createHandoff>
  relaunchJarn(why: string): void
  resumeOnboarding(why: string): Promise<void>
  loginItem: LoginItem
  /** For when something has changed that the tray's menu names. */
  redrawTray?(): void
  updates?: { disarmInstallOnQuit(): void }
  config: DesktopConfig
  /** Settings, small state and, sealed, the account's secrets. */
  store: SealedKeyValueStore
  helper: Helper
  input: Input
  windows: Windows
  apps: Apps
  accessibility: Accessibility
  menus: Menus
  guards: Guards
  workspaces: WorkspaceServices
  surfaces: Surfaces
  account: Account
  permissions: PermissionServices
  keptHandlers: KeptHandlers
}

export type Installer = (jarn: Jarn) => unknown
