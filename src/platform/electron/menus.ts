import { BrowserWindow, Menu, type MenuItemConstructorOptions, Tray } from 'electron'
import type { MenuRow, Menus } from '../menus.ts'
import { nativeOf } from './images.ts'

function native(row: MenuRow): MenuItemConstructorOptions {
  if (row.kind === 'separator') return { type: 'separator' }
  const { label, enabled = true } = row
  if (row.kind === 'item') return { label, enabled, click: () => row.click?.() }
  return { type: 'checkbox', label, enabled, checked: row.checked, click: (item) => row.click(item.checked) }
}

const menuOf = (rows: MenuRow[]) => Menu.buildFromTemplate(rows.map(native))

export function createMenus(): Menus {
  // The runtime's own menu offers reloading and zooming the pages. A Mac takes the keys for editing from a menu.
  Menu.setApplicationMenu(
    process.platform === 'darwin'
      ? Menu.buildFromTemplate([
          { role: 'appMenu' },
          { role: 'fileMenu' },
          { role: 'editMenu' },
          { role: 'windowMenu' },
        ])
      : null,
  )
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
