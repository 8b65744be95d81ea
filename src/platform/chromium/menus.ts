/*
 * Shows menus on the Mac and runs their callbacks here. A menu that pops up returns the index of
 * the chosen row, while a choice in the tray arrives later as a label and is looked up in the
 * current `trayRows`.
 */
import type { MenuRow, Menus } from '../menus.ts'
import type { Mac } from './mac.ts'

/**
 * A separator or a missing row does nothing. A checkbox's callback gets the new value, but the row
 * itself keeps the old one.
 */
function choose(row: MenuRow | undefined): void {
  if (row?.kind === 'item') row.click?.()
  if (row?.kind === 'checkbox') row.click(!row.checked)
}

export function createMenus(mac: Mac): Menus {
  let trayRows: MenuRow[] = []
  mac.answer({
    // The first row with the label wins when several share it.
    trayChosen: ({ label }) =>
      choose(trayRows.find((row) => row.kind !== 'separator' && row.label === label)),
  })
  return {
    async popUp(rows) {
      // JSON drops the rows' callbacks, so they stay in this process. A lost connection counts as no choice.
      const index = await mac.call('popUpMenu', { rows }).catch(() => null)
      if (index !== null) choose(rows[index])
    },
    createTray(image) {
      let toolTip = ''
      const icon = image && Buffer.from(image.png).toString('base64')
      const show = () =>
        mac.tell('setTray', { rows: trayRows, toolTip, image: icon, template: image?.template })
      show()
      return {
        setMenu(rows) {
          trayRows = rows
          show()
        },
        setToolTip(text) {
          toolTip = text
          show()
        },
        destroy() {
          trayRows = []
          mac.tell('setTray', null)
        },
      }
    },
  }
}
