/** What goes with an ask. The pictures are data URLs. */
export interface AttachedContext {
  /** The note on the pointing mark, then the text of the attached files. */
  text: string
  /** The marked picture first. */
  images: string[]
  /** The marked picture, when the user pointed at something. */
  pointing?: string
}

declare module './ipc.ts' {
  interface IslandOps {
    /** For the ask in progress. With `background`, the attached files alone. */
    'jarn:pointing:context': (options?: { background?: boolean }) => AttachedContext
    /** The marked picture of the latest hold, or null. */
    'jarn:pointing:pending': () => string | null
  }
}
