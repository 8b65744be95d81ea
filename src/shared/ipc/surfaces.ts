import type { PermissionCardPayload } from './permissions.ts'

/** What the island shows; its page keeps a copy. */
export interface IslandState {
  /** Null while no permission card is up. */
  permission: PermissionCardPayload | null
  /** What Jarn works on; empty when there is nothing. */
  task: string
  /** Whether an ask runs. */
  active: boolean
  /** What waits for the user's word; a confirmation names its run. */
  paused: { confirmRunId?: string } | null
}

/** The views that the island's window has a size for. */
export type IslandMode = 'panel' | 'permission'

/** What the camera's housing takes of a display's top, in logical pixels; all zero where there is none. */
export interface NotchInsets {
  top: number
  halfWidth: number
}

/** A place in a window's page, in logical pixels. */
export interface PagePoint {
  x: number
  y: number
}

declare module './ipc.ts' {
  interface IslandOps {
    /** The page listens from now on: it is told how things stand. */
    'jarn:island:listening': () => void
    /** Takes the height that the page needs; gives the one that it gets. */
    'jarn:island:setMode': (mode: IslandMode, height?: number) => number | undefined
    /** Whether the pointer is over what the page shows. Elsewhere clicks go through the window. */
    'jarn:island:pointerOver': (over: boolean) => void
    /** Gives the keyboard back to where the user had it. */
    'jarn:island:releaseKeyboard': () => void
  }
  interface SettingsOps {
    'jarn:character:pointerOver': (over: boolean) => void
    'jarn:character:press': () => void
    /** The pointer took hold of the character at this place and may drag it, until it is released. */
    'jarn:character:hold': (grip: PagePoint) => void
    'jarn:character:release': () => void
    'jarn:character:hide': () => void
  }
  interface IslandEvents {
    'island:compose': () => void
    'island:expand': () => void
    'guide:start': () => void
    'guide:ask': (text: string) => void
    'notch:close': (options: { userInitiated: boolean }) => void
    'island:update': (change: Partial<IslandState>) => void
    /** The island is on screen, or was asked for again; by a gesture of the user's or by Jarn itself. */
    'island:shown': (gesture: boolean) => void
    /** False once the island is off the screen. */
    'island:leaving': (leaving: boolean) => void
    'island:safeArea': (safeArea: NotchInsets) => void
  }
  interface SettingsEvents {
    'jarn:characterVisible': (visible: boolean) => void
    /** The answer to a press: the character is glad of it. */
    'jarn:character:greet': () => void
  }
}
