export interface FrontmostAppInfo {
  name: string
  bundle: string
  appKey: string
}

declare module './ipc.ts' {
  interface IpcOps {
    /** The name of the application in front; empty when unknown. */
    'jarn:frontmostApp': () => string
    'jarn:frontmostAppInfo': () => FrontmostAppInfo
    'jarn:prepareInput': (intent: string) => unknown
    /** Takes a path, a name or a bundle id; gives a PNG data URL. */
    'jarn:appIcon': (key: string) => string | null
  }
}
