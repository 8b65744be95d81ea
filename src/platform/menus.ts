import type { SystemImage } from './images.ts'
import type { AppWindow } from './windows.ts'

export type MenuRow =
  | { kind: 'separator' }
  | { kind: 'item'; label: string; enabled?: boolean; click?: () => void }
  | {
      kind: 'checkbox'
      label: string
      checked: boolean
      enabled?: boolean
      click: (checked: boolean) => void
    }

interface Tray {
  setMenu(rows: MenuRow[]): void
  setToolTip(text: string): void
  destroy(): void
}

export interface Menus {
  /** Opens a menu at the pointer, over the window. */
  popUp(rows: MenuRow[], window: AppWindow): void
  /** Shows the shape of a black image in a colour that suits the tray. Null creates an empty icon. */
  createTray(image: SystemImage | null): Tray
}
