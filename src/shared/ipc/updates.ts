/** "needed": an update is required and has not been downloaded yet. */
type UpdaterPhase = 'idle' | 'checking' | 'available' | 'downloading' | 'downloaded' | 'error' | 'needed'

/** The update's state, as the banner shows it. */
export interface UpdaterState {
  phase: UpdaterPhase
  /** The version concerned. */
  version?: string
  /**
   * With the phase "error": the restart into the update did not happen ("install"), or the update did not take
   * effect ("apply"). Without it a check or a download failed.
   */
  failure?: 'install' | 'apply'
  /** The user has to download the update by hand. */
  manual?: boolean
  /** The download's progress. */
  percent?: number
  /** The update is required, whether or not it has been downloaded. */
  required?: boolean
  /** The user accepted the update, and it is installed once Jarn is idle. */
  installQueued?: boolean
  /** A restart would stop background tasks. */
  backgroundWork: boolean
}

declare module './ipc.ts' {
  interface SettingsOps {
    /** Does what the banner offers: restarts into the update, tries again or opens the download page. */
    'jarn:update:accept': () => void
    'jarn:update:dismiss': () => void
  }
  interface SettingsEvents {
    'jarn:update:state': (state: UpdaterState) => void
  }
}
