import { app, BrowserWindow, Menu, type MenuItemConstructorOptions, Tray } from 'electron'
import type { MenuRow, Menus } from '../menus.ts'
import { nativeOf } from './images.ts'

function native(row: MenuRow): MenuItemConstructorOptions {
  if (row.kind === 'separator') return { type: 'separator' }
  const { enabled = true } = row
  // A single "&" would mark the next letter as a key.
  const label = row.label.replaceAll('&', '&&')
  if (row.kind === 'item') return { label, enabled, click: () => row.click?.() }
  return { type: 'checkbox', label, enabled, checked: row.checked, click: (item) => row.click(item.checked) }
}

const menuOf = (rows: MenuRow[]) => Menu.buildFromTemplate(rows.map(native))

/** The runtime's own menu offers to reload and zoom the pages. A Mac takes the keys for editing from a menu. */
function setApplicationMenu(): void {
  const roles = ['appMenu', 'fileMenu', 'editMenu', 'windowMenu'] as const
  Menu.setApplicationMenu(
    process.platform === 'darwin' ? Menu.buildFromTemplate(roles.map((role) => ({ role }))) : null,
  )
}

export function createMenus(): Menus {
  void app.whenReady().then(setApplicationMenu)
  // A tray icon that nothing refers to is collected, and leaves the menu bar.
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
