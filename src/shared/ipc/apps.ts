export interface FrontmostAppInfo {
  name: string
  bundle: string
  appKey: string
}

declare module './ipc.ts' {
  interface PlainChannels {
    /** The name of the application in front; empty when unknown. */
    'jarn:frontmostApp': () => string
    'jarn:prepareInput': (intent: string) => unknown
  }
  interface LoopOps {
    'jarn:frontmostAppInfo': () => FrontmostAppInfo
    /** The name of the user's application that was last seen in front; empty when none was. */
    'jarn:lastUserFrontmostApp': () => string
    /** Where the user was before Jarn took the focus; the address is empty outside a browser. */
    'jarn:userFocusTarget': () => { name: string; url: string } | null
    'jarn:runningApps': () => string[]
    'jarn:runningAppsDetailed': () => { name: string; shownName?: string; pid: number; bundle?: string }[]
    /** Takes a path, a name or a bundle id. Returns a PNG data URL. */
    'jarn:appIcon': (key: string) => string | null
  }
}
