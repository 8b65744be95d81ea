import type { Platform } from '../../platform/platform.ts'
import type { Account } from '../account/install.ts'
import { signedOutOwnsPress } from '../account/sign-in-prompt.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { createNoticeIsland } from '../daily/notifications/notice-island.ts'
import type { Apps } from '../desktop/apps/install.ts'
import type { Input } from '../desktop/input/install.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import type { Shutdown } from '../lifecycle/shutdown.ts'
import type { PermissionServices } from '../permissions/permissions.ts'
import type { Storage } from '../storage/install.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { track } from '../telemetry/analytics/track.ts'
import { createCharacterKeys } from './character-keys.ts'
import type { CharacterMenuDeps } from './character-menu.ts'
import { createCharacterMenu } from './character-menu.ts'
import { createEnableMicrophone } from './enable-microphone.ts'
import type { LoginItem } from './login-item.ts'
import { registerLoginItemOps } from './login-item-ops.ts'
import { registerMicrophoneFailures } from './microphone-failures.ts'
import { createOpenNotch, type NotchSource } from './notch.ts'
import type { ShortcutQueryDeps } from './shortcut-query.ts'
import { registerShortcutQuery } from './shortcut-query.ts'
import { createTray } from './tray.ts'

interface MenusDeps {
  platform: Platform
  config: DesktopConfig
  lifecycle: Lifecycle
  shutdown: Shutdown
  storage: Storage
  loginItem: LoginItem
  account: Account
  surfaces: Surfaces
  apps: Apps
  input: Input
  permissions: PermissionServices
  setup: { state(): { active: boolean }; bringSetupFront(): void }
  ptt: Omit<ShortcutQueryDeps, 'platform' | 'characterHotkeyRegistered'>
  runEnhance: CharacterMenuDeps['runEnhance']
}

function registerKeys({ platform, surfaces, ptt }: MenusDeps): void {
  const keys = createCharacterKeys({
    platform,
    getCharacterWindow: surfaces.getCharacterWindow,
    toggleCharacter: surfaces.characterChoice.toggle,
    toggleDeveloperTools: (window) => window.page.toggleDeveloperTools(),
    track,
  })
  keys.registerCharacterHotkey('launch')
  keys.registerDeveloperToolsKeys()
  registerShortcutQuery({
    platform,
    characterHotkeyRegistered: keys.characterHotkeyRegistered,
    triggers: ptt.triggers,
    pttMonitorAlive: ptt.pttMonitorAlive,
    getPttHealth: ptt.getPttHealth,
    fnEverObserved: ptt.fnEverObserved,
    shouldReportDeadShortcut: ptt.shouldReportDeadShortcut,
  })
}

function openTray(deps: MenusDeps) {
  const { platform, shutdown, loginItem, account, surfaces, permissions, setup } = deps
  const { serviceSettings } = deps.config
  const { triggers } = deps.ptt
  const menu = createCharacterMenu({
    platform,
    shutdown,
    triggers,
    auth: account.auth,
    openSignIn: account.openSignIn,
    getCharacterWindow: surfaces.getCharacterWindow,
    character: surfaces.characterChoice,
    openNotch: () => openNotch(),
    async pasteText(text) {
      // The application in front may be another one than at the last ask.
      await deps.apps.getFrontmostAppInfo({ quiet: true })
      return deps.input.pasteText(text)
    },
    runEnhance: deps.runEnhance,
    isTaskRecentlyActive: surfaces.isGuideActive,
    tell: createNoticeIsland(surfaces, platform.screen),
    enableMicrophone: createEnableMicrophone({
      platform,
      dialogs: surfaces.dialogs,
      triggers,
      permissions,
    }),
  })
  const openNotch = createOpenNotch({
    track,
    signedOutOwnsPress,
    setupActive: () => setup.state().active,
    bringSetupFront: setup.bringSetupFront,
    resumePermissionCardAfterSettings: permissions.resumePermissionCardAfterSettings,
    rememberFrontmostBeforeFocus: deps.apps.rememberFrontmostBeforeFocus,
    getIslandWindow: surfaces.getIslandWindow,
    getCharacterWindow: surfaces.getCharacterWindow,
    showIsland: surfaces.showIsland,
    showNotchSignIn: surfaces.showNotchSignIn,
    setIslandMode: surfaces.setIslandMode,
    getIslandRestingMode: surfaces.getIslandRestingMode,
    whenIslandShown: surfaces.whenIslandShown,
  })
  const openServiceSettings = serviceSettings ? () => platform.os.openPath(serviceSettings) : undefined
  const redraw = createTray({ platform, menu, loginItem, openNotch, openServiceSettings })
  return { redraw, openNotch }
}

/** Jarn's global shortcuts, the tray and the character's menu. */
export function installMenus(deps: MenusDeps) {
  const { platform, lifecycle, permissions } = deps
  let tray: ReturnType<typeof openTray> | undefined

  lifecycle.onStart('menus', () => {
    registerKeys(deps)
    registerMicrophoneFailures({ platform, permissions })
    tray = openTray(deps)
    deps.surfaces.onCharacterChange(tray.redraw)
    registerLoginItemOps({ messages: platform.messages, loginItem: deps.loginItem, redrawTray: tray.redraw })
  })
  // The menu offers to sign in or out.
  lifecycle.onAccountChange('menus', () => tray?.redraw())
  lifecycle.onCleanUp('will-quit', 'shortcuts', platform.shortcuts.unregisterAll)
  return {
    redrawTray: () => tray?.redraw(),
    openNotch: (source: NotchSource) => tray?.openNotch(source),
  }
}
