import type { ActiveWorkContext } from '../coding/work-context.ts'
import type {
  AppKey,
  RecaptureResult,
  ReconnectChip,
  SavedWorkspace,
  WorkspaceGeometryReport,
  WorkspacePatch,
  WorkspacePickResult,
  WorkspaceReply,
} from '../workspaces/workspaces.ts'
import type { Frame } from './windows.ts'

export const OVERLAY_PICK_CHANNEL = 'overlay:pick'
export const OVERLAY_PICK_SELECTION_CHANNEL = 'overlay:pickSelection'
export const OVERLAY_PICK_HIDE_CHANNEL = 'overlay:pickHide'
export const PICK_TOGGLE_CHANNEL = 'jarn:overlay:pickToggle'
export const PICK_DONE_CHANNEL = 'jarn:overlay:pickDone'
export const OVERLAY_READY_CHANNEL = 'jarn:overlay:ready'
export const RECONNECT_OFFER_CHANNEL = 'workspaces:reconnect'

/** A window that the user can choose, in the coordinates of the page that shows it. */
export interface PickTarget extends Frame {
  id: number
  /** All windows of an application are chosen together. */
  key: AppKey
  app: string
  /** Its stacking order; 0 is the front-most. */
  z: number
}

export interface PickOffer {
  targets: PickTarget[]
  /** The area for the page's instructions and buttons. */
  bar: Frame
  /** How long the offer stays valid. */
  ttlMs: number
}

declare module './ipc.ts' {
  interface WorkspacesOps {
    'jarn:getWorkContext': () => ActiveWorkContext
    'jarn:workspaces:list': () => SavedWorkspace[]
    /** Saves the open windows of these applications, or of all. */
    'jarn:workspaces:save': (name: string, apps?: AppKey[]) => WorkspaceReply
    /** The names of the applications that a save would take now. */
    'jarn:workspaces:preview': () => string[]
    'jarn:workspaces:delete': (id: string) => { ok: boolean }
    'jarn:workspaces:update': (id: string, patch: WorkspacePatch) => WorkspaceReply
    /** Remembers where the windows are now. */
    'jarn:workspaces:recapture': (id: string) => RecaptureResult
    /** Puts the windows back. */
    'jarn:workspaces:applyGeometry': (id: string) => WorkspaceGeometryReport
    'jarn:workspaces:leaveFullscreen': (apps: string[]) => { left: number; apps: string[] }
    /** The number of visible windows of each application; null when it can't be determined. */
    'jarn:workspaces:visibleWindows': (apps: string[]) => Record<string, number> | null
    /** Returns those of its terminals' folders that still exist. */
    'jarn:workspaces:folders': (id: string) => string[]
    /** Lets the user click the windows that belong together. */
    'jarn:workspaces:pick': () => WorkspacePickResult
  }
  interface OverlayOps {
    /** The overlay's page has subscribed to its events. */
    [OVERLAY_READY_CHANNEL]: () => void
    [PICK_TOGGLE_CHANNEL]: (toggle: { key: AppKey; selected: boolean }) => void
    [PICK_DONE_CHANNEL]: (answer: { apps: AppKey[]; cancelled?: boolean }) => void
  }
  interface WorkspacesEvents {
    /** Null withdraws the offer. */
    [RECONNECT_OFFER_CHANNEL]: (chip: ReconnectChip | null) => void
  }
  interface OverlayEvents {
    [OVERLAY_PICK_CHANNEL]: (offer: PickOffer) => void
    /** The current selection, across all displays. */
    [OVERLAY_PICK_SELECTION_CHANNEL]: (selection: { apps: AppKey[] }) => void
    [OVERLAY_PICK_HIDE_CHANNEL]: () => void
  }
}
