/** A permission's status as the system reports it. */
export type PermissionStatus = 'granted' | 'denied' | 'restricted' | 'not-determined' | 'unknown'

export type PermissionValue = 'granted' | 'denied' | 'unknown'

export interface PermissionState {
  screenRecording: PermissionValue
  accessibility: PermissionValue
  automation: string
  microphone: PermissionValue
  inputMonitoring: PermissionValue
  /** The message to show while capture fails although the permission is granted. */
  screenCaptureError?: string
}

/** The permissions as the onboarding pages see them. */
export interface PermissionGrants {
  mic: boolean
  screen: boolean
  ax: boolean
  input: boolean
  micStatus: PermissionStatus
  screenStatus: PermissionStatus
  /** Granted, but live only after a restart. */
  screenNeedsRelaunch: boolean
  /** Whether the native helper answered. */
  nativeProbe: boolean
  /** The app whose entry in the system's settings counts for Jarn, if it is another one. */
  countedApp?: string
}

export type PermissionPane = 'screen' | 'ax' | 'automation' | 'mic' | 'input'

/** The permissions that a permission card can ask for. */
export type PermissionId = 'screen' | 'ax' | 'mic'

export interface MissingPermission {
  id: PermissionId
  name: string
  /** What it is needed for. */
  why: string
  /** "prompt" while the system can still show its own prompt. */
  action: 'settings' | 'prompt'
}

/** What takes effect only in a fresh launch: a grant, or a newer native helper. */
export type RelaunchReason = 'mic' | 'screen' | 'ax' | 'helper'

/** The island's permission card. */
export interface PermissionCardPayload {
  missing: MissingPermission[]
  automation: boolean
  /** Why the card came up; may be empty. */
  reason: string
  relaunch: boolean
  relaunchFor: RelaunchReason
  /** The browser whose pages Jarn would like to run scripts in. */
  pageJs: { app: string } | null
}

declare module './ipc.ts' {
  interface PermissionsOps {
    'jarn:permissions:state': () => PermissionState
    'jarn:permissions:recheck': () => PermissionState
    'jarn:permissions:openPane': (pane: PermissionPane) => { ok: boolean }
    'jarn:permissions:dismissCard': () => void
    /** Quits and reopens, since some grants only reach a fresh process. */
    'jarn:permissions:relaunch': () => void
    'jarn:permissions:grants': () => PermissionGrants
    'jarn:permissions:requestMic': () => { granted: boolean }
    'jarn:permissions:requestScreen': () => unknown
    'jarn:permissions:requestAx': () => unknown
    /** `available` is false when the system's prompt can't be raised. */
    'jarn:permissions:requestInput': () => { granted: boolean; available: boolean }
  }
  interface IslandOps {
    /** Returns the queued notices. Later ones arrive as events. */
    'jarn:notices:take': () => string[]
  }
  interface IslandEvents {
    'island:notice': (line: string) => void
  }
}
