import type { DesktopWindow, Frame, WindowCaps } from './windows.ts'

export interface OpenBrowserTab {
  browser: string
  url: string
}

/** A window of a browser with its tabs. */
export interface BrowserStrip extends Frame {
  app: string
  pid: number
  /** Its index among its application's windows. */
  window: number
  /** Empty when the page has no web address. */
  url: string
  frontmost: boolean
  tabs: BrowserTab[]
}

export interface BrowserTab {
  index: number
  /** Empty without the Screen Recording permission. */
  title: string
  selected: boolean
}

/** Everything that is open on the desktop. */
export interface DesktopInventory {
  windows: DesktopWindow[]
  browsers: BrowserStrip[]
  apps: { name: string; pid: number; bundle?: string }[]
  /** Distinguishes a desktop without windows from one whose windows could not be read. */
  caps: WindowCaps
  /** In milliseconds since 1970. */
  capturedAt: number
}

/** The application that an ask names, and its main window. */
export type NamedAppWindowResult =
  | { kind: 'none' }
  /**
   * "running" only when no picture was requested. "withheld" means that the window is private and is never
   * captured.
   */
  | { kind: 'running' | 'not-running' | 'front' | 'withheld'; app: string }
  | { kind: 'no-window'; app: string; front: string; reason: 'no-window' | 'capture-failed' }
  | {
      kind: 'window'
      app: string
      title: string
      /** The application in front. */
      front: string
      /** Whether other applications cover much of it. */
      covered: boolean
      /** An image as a data URL. */
      screenshot: string
      width: number
      height: number
      /** When the picture was taken, in milliseconds since 1970. */
      at: number
    }

declare module './ipc.ts' {
  interface WorkspacesOps {
    'jarn:desktopInventory': () => DesktopInventory
    'jarn:openBrowserTabs': () => OpenBrowserTab[]
    /** Of the application in front; empty when that is no browser. */
    'jarn:frontmostBrowserUrl': () => string
    'jarn:installedApps': () => string[]
    /** With `peek`, it returns only whether the application is running. */
    'jarn:namedAppWindow': (ask: string, options?: { peek?: boolean }) => NamedAppWindowResult
  }
}
