/** The state of a browser's setting "Allow JavaScript from Apple Events". */
export type PageJsState =
  'on' | 'off' | 'not-running' | 'denied' | 'needs-develop-menu' | 'no-window' | 'unknown'

export interface BrowserPageStatus {
  /** Whether Jarn may read and act in pages by script. */
  enabled: boolean
  browsers: { app: string; state: PageJsState }[]
}

/** Offers to turn the setting on, or tells the user how. */
export interface PageScriptQuestion {
  id: string
  question: string
  choices: string[]
  holdMs: number
}

declare module './ipc.ts' {
  interface PermissionsOps {
    'jarn:browserPage:state': () => BrowserPageStatus
    /** Turns the setting on in the named browser, or else in every installed one. */
    'jarn:browserPage:enable': (app?: string) => BrowserPageStatus
    'jarn:browserPage:setEnabled': (on: boolean) => { ok: true; enabled: boolean }
    'jarn:browserPage:reply': (id: string, reply: string) => boolean
  }
  interface PermissionsEvents {
    'jarn:browserPage:question': (question: PageScriptQuestion) => void
  }
}
