import type { Frame } from '../ipc/windows.ts'

/** Applications, pages and terminal folders that belong together, and where their windows stood. */
export interface SavedWorkspace {
  id: string
  name: string
  /** Both in milliseconds since 1970. */
  createdAt: number
  updatedAt: number
  /** In the user's order, like the other lists. */
  apps: WorkspaceApp[]
  tabs: WorkspaceTab[]
  terminals: WorkspaceTerminal[]
  /** False when the windows could not be read, and so won't be moved. */
  geometryCaptured: boolean
  /** The displays that were connected at the last capture. */
  displays: WorkspaceDisplay[]
}

export interface WorkspaceApp {
  name: string
  /** Empty when unknown. */
  bundle: string
  role: 'app' | 'browser' | 'terminal'
  windows: SavedWindow[]
}

export interface SavedWindow extends Frame {
  /** The id of the display that held it. */
  display: number
  displayKey?: string
  /** The frame as fractions of the display's work area, each from 0 to 1. */
  rel?: Frame
}

export interface WorkspaceTab {
  browser: string
  url: string
}

export interface WorkspaceTerminal {
  app: string
  cwd: string
  /** The name of the program that ran there; empty for none. */
  command: string
  /** Terminals with the same number are tabs of one window. */
  window?: number
}

export interface WorkspaceDisplay extends Frame {
  id: number
  label: string
  internal: boolean
  scaleFactor: number
  workArea: Frame
  key?: string
  uuid?: string
  vendor?: number
  model?: number
  serial?: number
}

export const MAX_APPS = 24
export const MAX_TABS = 24
export const MAX_TERMINALS = 12
export const MAX_NAME_LEN = 60

/** An application as the window picker and a save name it. */
export type AppKey = string

export type WorkspaceReply = { ok: true; workspace: SavedWorkspace } | { ok: false; error: string }

/** Only the fields that change are set. */
export interface WorkspacePatch {
  name?: string
  /** The names of the applications to keep, in their new order. */
  apps?: string[]
  tabs?: WorkspaceTab[]
  terminals?: WorkspaceTerminal[]
}

export type RecaptureResult =
  | {
      ok: true
      /** How many were saved. */
      windows: number
      displays: number
      /** Members without a window on the screen. */
      missing: string[]
      /** Members that run without any window. */
      windowless: string[]
      workspace: SavedWorkspace
    }
  | {
      ok: false
      windows: 0
      displays: 0
      missing: []
      error: string
      /** What to tell the user. */
      line: string
    }

/** The result of placing the windows of an opened workspace. */
export interface WorkspaceGeometryReport {
  /** False when windows could not be placed at all. */
  available: boolean
  wanted: number
  applied: number
  /** Applications with windows that were not placed. */
  missing: string[]
  /** Running applications that were saved without a window, so there is nothing to place. */
  windowless: string[]
  /** Applications whose windows are on another desktop and stay there. */
  otherSpace: string[]
  /** Applications whose windows did not take the exact frame. */
  imprecise: string[]
  /** The labels of saved displays that are not connected; empty for one without a name. */
  displaysMissing: string[]
  /** How many windows of such displays are on another one now. */
  displaysMissingWindows: number
  /** How many of those had to be resized. */
  adapted: number
  /** Applications that were taken out of full screen. */
  leftFullscreen: string[]
}

/** What the user chose among the open windows. */
export interface WorkspacePickResult {
  /** False when no picker could be shown; all applications are then saved. */
  available: boolean
  cancelled: boolean
  apps: AppKey[]
  /** What the chosen applications are called. */
  names: string[]
  cancelledBy?: 'user' | 'timeout' | 'system'
}

/** Offered when a display with a workspace's windows is reconnected. */
export interface ReconnectChip {
  displayKey: string
  /** Empty when the display has no name. */
  display: string
  workspaceId: string
  workspace: string
}
