import { app, BrowserWindow, Menu, type MenuItemConstructorOptions, Tray } from 'electron'
import type { MenuRow, Menus } from '../menus.ts'
import { nativeOf } from './images.ts'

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
      const tray = new Tray(nativeOf(image))
      trays.add(tray)
      // A Mac does this by itself.
      if (process.platform !== 'darwin') tray.on('click', () => tray.popUpContextMenu())
      return {
        setMenu: (rows) => tray.setContextMenu(menuOf(rows)),
        setToolTip: (text) => tray.setToolTip(text),
        destroy() {
          trays.delete(tray)
          tray.destroy()
        },
      }
    },
  }
}
