export interface Point {
  x: number
  y: number
}

export interface Rectangle extends Point {
  width: number
  height: number
}

/** What a camera cutout takes of a display's top. */
export interface DisplaySafeArea {
  /** 0 on a display without a cutout. */
  top: number
  /** The width of the menu bar left of the cutout. */
  leftWidth?: number
}

export interface Display {
  id: number
  /** The system's display name. */
  label: string
  bounds: Rectangle
  /** The bounds without the menu bar and the dock or taskbar. */
  workArea: Rectangle
  scaleFactor: number
  builtIn: boolean
  /** Absent when the host can't tell. */
  safeArea?: DisplaySafeArea
}

export interface ScreenSource {
  displayId: number
  /** PNG; empty when the size asked for was zero. It is encoded when it is first read. */
  readonly image: Uint8Array
  /** The same picture before it is encoded, as BGRA, where the host has it. */
  pixels?(): { data: Buffer; width: number; height: number }
}

export interface Screen {
  displays(): Display[]
  primaryDisplay(): Display
  displayNearest(point: Point): Display
  pointer(): Point
  /** Captures each display, at most at the given size. On macOS the first call asks the user's permission. */
  capture(size: { width: number; height: number }): Promise<ScreenSource[]>
  on(event: 'displays-changed', listener: () => void): () => void
}
