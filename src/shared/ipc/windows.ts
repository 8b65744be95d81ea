import type { Frame } from '../desktop/frame.ts'

export type { Frame }

export interface DesktopWindow extends Frame {
  app: string
  pid: number
  /** Empty without the Screen Recording permission. */
  title: string
  /** The id of the display that holds it. */
  display: number
  /** Its stacking order; 0 is the front-most. */
  z: number
  /** The window's number on a Mac, its handle on Windows; 0 when unknown. */
  id: number
  /** False for a minimized window, and for one on another desktop. */
  onScreen: boolean
  /** On a Mac. */
  bundle?: string
  /** On Windows. */
  exe?: string
  minimized?: boolean
  maximized?: boolean
  overlay?: true
}

/** What could be read of the windows. */
export interface WindowCaps {
  platform: string
  supported: boolean
  axTrusted: boolean
  titles: boolean
  /** Comma-separated reasons why something is missing. */
  reason?: string
}

export interface DisplayIdentity {
  id: number
  /** Identifies the display when it is reconnected; empty when it has no stable identity. */
  key: string
  uuid: string
  vendor: number
  model: number
  serial: number
  label: string
  /** Built into the computer. */
  internal: boolean
  bounds: Frame
  primary: boolean
  /** The display that this one mirrors; 0 for none. */
  mirrorOf: number
  scaleFactor: number
  /** The bounds without the menu bar and the dock or taskbar. */
  workArea: Frame
}

export interface WindowList {
  ok: boolean
  /** From front to back. */
  windows: DesktopWindow[]
  caps: WindowCaps
  displays?: DisplayIdentity[]
}

/** The frame, when known, distinguishes the window from others of its process. */
export interface WindowTarget extends Partial<Frame> {
  pid: number
  /** Needed on Windows. */
  id?: number
}

export type WindowMoveResult =
  | {
      ok: true
      /** The window now has exactly the requested frame. */
      exact: boolean
      /** False for a window that keeps its size. */
      resized: boolean
      applied: Frame
    }
  | { ok: false; error: string }

export interface TwoWindowTileResult {
  /** Both windows moved. */
  ok: boolean
  app: string
  moved: number
  /** How many more windows the application has on that display. */
  left: number
  error?: string
}

declare module './ipc.ts' {
  interface WorkspacesOps {
    'jarn:windows:list': () => WindowList
    /** Puts the two front windows of an application side by side; without a name, of the front-most one. */
    'jarn:windows:tile': (app?: string) => TwoWindowTileResult
    'jarn:windows:move': (target: WindowTarget, to: Frame) => WindowMoveResult
  }
}
