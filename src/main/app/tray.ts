/*
 * Creates the tray icon and fills its menu from rows that other parts supply. The menu is a
 * snapshot: it changes only when the rebuild function runs, which happens once here, and
 * afterwards whenever the caller or the login item row calls it.
 */
import type { MenuRow } from '../../platform/menus.ts'
import type { Platform } from '../../platform/platform.ts'
import { runSteps } from '../../shared/util/run-steps.ts'
import { signedInSync } from '../ipc/boot-snapshot.ts'
import type { CharacterMenu } from './character-menu.ts'
import type { LoginItem } from './login-item.ts'
import { trayImage } from './tray-image.ts'

interface TrayDeps {
  platform: Pick<Platform, 'application' | 'images' | 'menus' | 'os'>
  menu: CharacterMenu
  loginItem: Pick<LoginItem, 'loginItemRow'>
  openNotch(): void
  /** Present when the package brings its own service along. */
  openServiceSettings?: (() => unknown) | undefined
}

/** Creates the tray icon. Returns a function that redraws its menu. */
export function createTray({
  platform,
  menu,
  loginItem,
  openNotch,
  openServiceSettings,
}: TrayDeps): () => void {
  const tray = platform.menus.createTray(trayImage(platform))

  // Built once, as the dependency can't change later; without it the empty list adds no row when
  // spread into the menu.
  const serviceRow: MenuRow[] = openServiceSettings
    ? [{ kind: 'item', label: 'Service Settings', click: () => runSteps('the tray', openServiceSettings) }]
    : []

  // Reads the sign-in state afresh each time, and anything but true, such as a state not yet
  // known, counts as signed out. It passes itself to the login item row, so that row can redraw
  // the menu.
  function rebuild(): void {
    tray.setMenu([
      { kind: 'item', label: 'Open Jarn', click: () => runSteps('the tray', openNotch) },
      ...menu.actionRows(signedInSync() === true, 'tray'),
      menu.hideRow(),
      ...serviceRow,
      ...loginItem.loginItemRow(rebuild),
      menu.quitRow('tray_quit'),
    ])
  }

  tray.setToolTip('Jarn')
  rebuild()
  return rebuild
}
