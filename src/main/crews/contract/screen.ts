import type { ScreenFrame, ScreenTile } from '../../../shared/crews/crew.ts'
import type { LeaseHolder } from '../../leases/surface-leases.ts'

/** Puts the user's window back where it was. */
export interface UserWindowRestore {
  pid: number
  /** Before the crew. */
  frame: ScreenFrame
  movedTo: ScreenFrame
}

export type PlacedWindow =
  { ok: true; applied: ScreenFrame; stoleFocus: boolean } | { ok: false; error: string; stoleFocus?: boolean }

/** The tiles beside the user's window, in which workers show theirs. */
export interface SplitScreen {
  /** Set when the user's window was moved. */
  readonly restoreTarget?: UserWindowRestore
  /** A worker has one tile of one kind. Returns undefined when none is free. */
  claimTile(workerId: string, kind: ScreenTile['kind'], holder?: LeaseHolder): ScreenTile | undefined
  tileRect(workerId: string): ScreenFrame | undefined
  placeWindow(workerId: string, window: { pid: number; id: number } & ScreenFrame): Promise<PlacedWindow>
  releaseTile(workerId: string, kind?: ScreenTile['kind']): void
  /** Gives the tiles back and puts the user's window back. Later calls return the same. */
  end(): Promise<{ restored: boolean; error?: string }>
}

export interface CrewScreen {
  beginSplitScreen(
    crewId: string,
    options: { tiles: number; onTile(workerId: string, tile: ScreenTile | undefined): void },
  ): Promise<SplitScreen>
  /** For a window that an earlier run of the application moved. */
  restoreUserWindow(crewId: string, target: UserWindowRestore): Promise<{ restored: boolean; error?: string }>
}
