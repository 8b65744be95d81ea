import type { Frame } from '../frame.ts'
import type { HelperElement } from './commands.ts'

/** The lines of the helper's "eyes" mode, one JSON object each. Times are milliseconds since the epoch. */

/** The helper prints some line more often than this. */
export const LIVENESS_MS = 3000

/** The helper prints no more areas of one change. */
export const MAX_AREAS = 16

/** In screen points, from the top left of the primary display. */
interface Bounds {
  x: number
  y: number
  width: number
  height: number
}

/** One element of the front window. */
export interface PerceptionRow extends HelperElement {
  id: string
  /** Its position in the helper's walk. */
  index: number
  highlightBbox?: Frame
}

/** One line of text read from the frame, in global points. */
export interface PixelRow extends Frame {
  id: string
  label: string
  tag: string
  enabled: boolean
  source: 'pixel'
  confidence?: number
}

export interface PixelRowsReply {
  rows: PixelRow[]
  /** "window" is a crop, "dirty" the regions that changed since the last pass. */
  mode: 'full' | 'window' | 'dirty'
  level?: 'fast' | 'accurate'
  regions: number
  scale: number
  recognizeMs: number
  scaleMs: number
  ms: number
  displayBounds: Bounds
}

export type EyesRequest =
  /** Answered with a frame line and a walk, also when nothing has changed. */
  | { kind: 'refresh' }
  | { kind: 'screenshot'; id: string }
  | { kind: 'pixelrows'; id: string; full?: true; crop?: Frame }
  | { kind: 'pixelcancel'; id: string }

export type EyesEvent =
  | { kind: 'ready' }
  | { kind: 'alive' }
  /** Printed before the helper exits for want of a permission. */
  | { kind: 'refused'; reason: string }
  /** Another process or window id invalidates the rows. `frame` is the window's, `bounds` its display's. */
  | {
      kind: 'front'
      pid: number
      app: string
      bundle: string
      windowId?: number
      window?: string
      url?: string
      frame?: Frame
      bounds?: Bounds
    }
  /** The rows may be out of date until the next "ax" line. */
  | { kind: 'walking' }
  /**
   * A finished walk that began at `at`. `rows` is absent when they are unchanged. A move of the focus is no change:
   * every click causes one, and it would end the wait for the click's real effect.
   */
  | {
      kind: 'ax'
      at: number
      rows?: PerceptionRow[]
      partial?: boolean
      incomplete?: string[]
      omitted?: { disabled?: number; offscreen?: number; virtualized?: number }
      /** Another walk would not get further. */
      cut?: boolean
      /** Another walk is already due. */
      pending?: boolean
      focus?: Frame
    }
  | { kind: 'notify'; at: number }
  /** `hashes` has one entry for each dirty rectangle: its x, y, width and height. */
  | {
      kind: 'frame'
      at: number
      usable: boolean
      dirty: (readonly [number, number, number, number])[]
      hashes?: string[]
    }
  /** The user's own input, never Jarn's. */
  | { kind: 'input'; at: number; available: boolean }

export type EyesReply = { id: string } & (
  | { screenshot: string; width: number; height: number; displayBounds: Bounds; ms: number }
  | PixelRowsReply
  | { error: string }
)
