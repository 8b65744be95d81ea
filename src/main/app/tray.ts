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
}

/** Creates the tray icon. Returns a function that redraws its menu. */
export function createTray({ platform, menu, loginItem, openNotch }: TrayDeps): () => void {
  const tray = platform.menus.createTray(trayImage(platform))

  function rebuild(): void {
    tray.setMenu([
      { kind: 'item', label: 'Open Jarn', click: () => runSteps('the tray', openNotch) },
      ...menu.actionRows(signedInSync() === true, 'tray'),
      ...loginItem.loginItemRow(rebuild),
      menu.quitRow('tray_quit'),
    ])
  }

  tray.setToolTip('Jarn')
  rebuild()
  return rebuild
}
