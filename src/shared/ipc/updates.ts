/** "needed": Jarn can't go on without the update, which is not there yet. */
export type UpdaterPhase =
  'idle' | 'checking' | 'available' | 'downloading' | 'downloaded' | 'error' | 'needed'

/** Where the update stands, and all that the banner knows. */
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
  /** How much of the download is there. */
  percent?: number
  /** Jarn can't go on without the update, whether it is there or not. */
  required?: boolean
  /** The user wants the update, and it waits until Jarn is free. */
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
