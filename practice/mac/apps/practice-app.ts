import type { PermissionId, PermissionWord } from '../../../src/platform/chromium/protocol.ts'

/** One window of a practice app on the screen page. */
export interface PracticeWindow {
  readonly element: HTMLElement
  /** Accessibility clients may get another title. */
  setTitle(title: string, accessible?: string): void
  /** Brings the window to the front and focuses it. */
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
  /** Called before the window closes. False keeps it open, as for an unsaved note. */
  mayClose?: () => boolean | Promise<boolean>
  /** The window in front stays there, with the keyboard. */
  behind?: boolean
}

/** The practice Mac's interface for its apps. */
export interface MacForApps {
  openWindow(options: PracticeWindowOptions): PracticeWindow
  /** Shows an alert over the app's front window. Resolves with the index of the pressed button. */
  alert(text: {
    message: string
    detail?: string
    buttons: string[]
    field?: HTMLInputElement
  }): Promise<number>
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
  /** For a command that switches something: whether it has its mark. */
  checked?(): boolean
  run(): void
}

/** An app of the practice Mac. It is made of real elements, so it can be read and controlled like any other app. */
export interface PracticeApp {
  /** That of its file. */
  name: string
  /** What it calls itself in the menu bar, as "Code" does, whose file is Visual Studio Code. */
  ownName?: string
  germanName?: string
  bundleId: string
  /** An SVG document for the dock. */
  icon: string
  /** The menus beside the app's own menu in the menu bar, by title. */
  menus?: (mac: MacForApps) => Record<string, MenuCommand[]>
  /** Opens the app's first window, or shows what an address asks for. */
  open(mac: MacForApps, address?: string): void
}
