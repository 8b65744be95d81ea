import { app, BrowserWindow, Menu, type MenuItemConstructorOptions, nativeTheme, Tray } from 'electron'
import type { MenuRow, Menus } from '../menus.ts'
import { nativeOf } from './images.ts'
import { listen } from './listen.ts'
import { inWhite } from './tray-image.ts'

function native(row: MenuRow): MenuItemConstructorOptions {
  if (row.kind === 'separator') return { type: 'separator' }
  const { enabled = true } = row
  // A single "&" would mark the next letter as a mnemonic.
  const label = row.label.replaceAll('&', '&&')
  if (row.kind === 'item') return { label, enabled, click: () => row.click?.() }
  return { type: 'checkbox', label, enabled, checked: row.checked, click: (item) => row.click(item.checked) }
}

const menuOf = (rows: MenuRow[]) => Menu.buildFromTemplate(rows.map(native))

/** Replaces the default menu, which offers reload and zoom. macOS needs a menu for the editing shortcuts. */
function setApplicationMenu(): void {
  const roles = ['appMenu', 'fileMenu', 'editMenu', 'windowMenu'] as const
  Menu.setApplicationMenu(
    process.platform === 'darwin' ? Menu.buildFromTemplate(roles.map((role) => ({ role }))) : null,
  )
}

export function createMenus(): Menus {
  void app.whenReady().then(setApplicationMenu)
  // An unreferenced tray icon is garbage-collected and disappears from the menu bar.
  const trays = new Set<Tray>()

  return {
    popUp: (rows, window) => menuOf(rows).popup({ window: BrowserWindow.fromId(window.id) ?? undefined }),
    createTray(image) {
      const black = nativeOf(image)
      const tray = new Tray(black)
      trays.add(tray)
      let stop = () => {}
      // A Mac does both by itself.
      if (process.platform !== 'darwin') {
        tray.on('click', () => tray.popUpContextMenu())
        const white = inWhite(black)
        const suitTaskbar = () =>
          tray.setImage(nativeTheme.shouldUseDarkColorsForSystemIntegratedUI ? white : black)
        suitTaskbar()
        stop = listen(nativeTheme, 'updated', suitTaskbar)
      }
      return {
        setMenu: (rows) => tray.setContextMenu(menuOf(rows)),
        setToolTip: (text) => tray.setToolTip(text),
        destroy() {
          stop()
          trays.delete(tray)
          tray.destroy()
        },
      }
    },
  }
}
