import type { Frame } from './ipc-windows.ts'
import type {
  AppKey,
  RecaptureResult,
  ReconnectChip,
  SavedWorkspace,
  WorkspaceGeometryReport,
  WorkspacePatch,
  WorkspacePickResult,
  WorkspaceReply,
} from './workspaces.ts'

/** A window that the user can choose, in the coordinates of the page that shows it. */
export interface PickTarget extends Frame {
  id: number
  /** All windows of an application are chosen together. */
  key: AppKey
  app: string
  /** Its place from front to back; 0 is the front-most. */
  z: number
}

export interface PickOffer {
  targets: PickTarget[]
  /** Where the page has room for its words and buttons. */
  bar: Frame
  /** How long the offer stands. */
  ttlMs: number
}

declare module './ipc.ts' {
  interface IpcOps {
    'jarn:workspaces:list': () => SavedWorkspace[]
    /** Saves what is open: of these applications, or everything. */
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
    /** How many windows each application shows; null when nobody can tell. */
    'jarn:workspaces:visibleWindows': (apps: string[]) => Record<string, number> | null
    /** The folders of its terminals that are still there. */
    'jarn:workspaces:folders': (id: string) => string[]
    /** Lets the user click the windows that belong together. */
    'jarn:workspaces:pick': () => WorkspacePickResult

    /** The overlay's page listens from now on. */
    'jarn:overlay:ready': () => void
    'jarn:overlay:pickToggle': (toggle: { key: AppKey; selected: boolean }) => void
    'jarn:overlay:pickDone': (answer: { apps: AppKey[]; cancelled?: boolean }) => void
  }
  interface IpcEvents {
    /** Null takes the offer back. */
    'workspaces:reconnect': (chip: ReconnectChip | null) => void

    'overlay:pick': (offer: PickOffer) => void
    /** What is chosen by now, on all displays. */
    'overlay:pickSelection': (selection: { apps: AppKey[] }) => void
    'overlay:pickHide': () => void
  }
}
