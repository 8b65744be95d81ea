import type { Rectangle } from '../../../../platform/screen.ts'
import type { Frame } from '../../../../shared/desktop/frame.ts'
import type { PixelRowsReply } from '../elements/pixel-rows.ts'
import type { PerceptionRow } from '../elements/projection.ts'
import type { DirtyRect } from '../geometry.ts'

/** The lines of the helper's "eyes" mode, one JSON object each. Times are milliseconds since the epoch. */

/** The helper prints some line more often than this. */
export const LIVENESS_MS = 3000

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
      bounds?: Rectangle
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
      omitted?: Record<string, number>
      /** Another walk would not get further. */
      cut?: boolean
      /** Another walk is already due. */
      pending?: boolean
      focus?: Frame
    }
  | { kind: 'notify'; at: number }
  /** `hashes` has one entry for each dirty rectangle. */
  | { kind: 'frame'; at: number; usable: boolean; dirty: DirtyRect[]; hashes?: string[] }
  /** The user's own input, never Jarn's. */
  | { kind: 'input'; at: number; available: boolean }

export type EyesReply = { id: string } & (
  | { screenshot: string; width: number; height: number; displayBounds: Rectangle; ms: number }
  | PixelRowsReply
  | { error: string }
)
