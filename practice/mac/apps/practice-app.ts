import type { PermissionId, PermissionWord } from '../../../src/platform/chromium/protocol.ts'

/** One window of a practice app on the screen page. */
export interface PracticeWindow {
  readonly element: HTMLElement
  setTitle(title: string): void
  /** Brings the window before the others and gives it the keyboard. */
  show(): void
  /** Closes without asking; `element` leaves the page. */
  close(): void
}

export type Appearance = 'light' | 'dark' | 'auto'

export interface PracticeWindowOptions {
  title: string
  width: number
  height: number
  content: HTMLElement
  /** Asked before the window closes; false keeps it open (an unsaved note, say). */
  mayClose?: () => boolean | Promise<boolean>
}

/** What the practice Mac gives its apps. */
export interface MacForApps {
  openWindow(options: PracticeWindowOptions): PracticeWindow
  /** An alert over the app's front window; answers the index of the pressed button. */
  alert(text: { message: string; detail?: string; buttons: string[] }): Promise<number>
  /** Opens an address: in the practice browser, in Jarn for its own links, or as a pane of the settings. */
  openAddress(address: string): void
  permissions(): Record<PermissionId, PermissionWord>
  setPermission(permission: PermissionId, word: PermissionWord): void
  /** Whether Jarn starts when the person logs in. */
  openAtLogin(): boolean
  setOpenAtLogin(on: boolean): void
  appearance(): Appearance
  setAppearance(appearance: Appearance): void
  /** Called when a permission, or anything else that the settings show, changed. */
  onStateChange(listener: () => void): () => void
}

export interface MenuCommand {
  label: string
  keys?: string
  run(): void
}

/** An app of the practice Mac, made of real elements, so that it is read and worked like any other app. */
export interface PracticeApp {
  name: string
  bundleId: string
  /** An SVG document for the dock. */
  icon: string
  /** The menus beside the app's own menu in the menu bar, by title. */
  menus?: (mac: MacForApps) => Record<string, MenuCommand[]>
  /** Opens the app's first window, or shows what an address asks for. */
  open(mac: MacForApps, address?: string): void
}
