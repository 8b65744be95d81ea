import type { Page } from './pages.ts'
import type { Rectangle } from './screen.ts'

export type WindowLevel = 'normal' | 'floating' | 'pop-up-menu' | 'screen-saver'

export interface WindowOptions {
  title?: string
  width: number
  height: number
  x?: number
  y?: number
  /** All of these default to what an ordinary window has; `show` defaults to true. */
  show?: boolean
  frame?: boolean
  transparent?: boolean
  shadow?: boolean
  /** False leaves the corners to the page, on systems that round those of frameless windows. */
  roundedCorners?: boolean
  resizable?: boolean
  movable?: boolean
  minimizable?: boolean
  maximizable?: boolean
  fullscreenable?: boolean
  focusable?: boolean
  skipTaskbar?: boolean
  /** A panel takes clicks without making the application the active one. */
  panel?: boolean
  page: {
    /** Tells the application which of its pages sends a message. */
    name?: string
    /** Extra arguments that the page's bridge reads before the first paint. */
    bootArguments: readonly string[]
    /** False for pages of the outside web, which get no bridge. Default true. */
    bridge?: boolean
    /** Lets a hidden page slow its timers. Default true. */
    throttleWhenHidden?: boolean
    playWithoutGesture?: boolean
  }
}

export interface WindowEvents {
  /** The page painted for the first time. */
  'ready-to-show': () => void
  show: () => void
  hide: () => void
  focus: () => void
  blur: () => void
  moved: () => void
  resized: () => void
  closed: () => void
  /** Windows asks whether it may end the user's session, and then ends it. */
  'query-session-end': () => void
  'session-end': () => void
}

export interface AppWindow {
  readonly id: number
  readonly page: Page
  /**
   * Loads a page file of the application or a web address. A rejection's `code` is the engine's name of the
   * error ("ERR_FILE_NOT_FOUND"); it is "ERR_ABORTED" when another load took this one's place.
   */
  load(address: string): Promise<void>
  isDestroyed(): boolean
  isVisible(): boolean
  isFocused(): boolean
  show(): void
  /** Shows without making the application the active one. */
  showInactive(): void
  hide(): void
  focus(): void
  /** Requests that the window close, which can be cancelled. `destroy` can't. */
  close(): void
  destroy(): void
  bounds(): Rectangle
  setBounds(bounds: Partial<Rectangle>): void
  center(): void
  /** Brings the window above the others of its level, without the focus. A hidden one stays hidden. */
  moveToTop(): void
  /** From 0 (invisible) to 1. */
  setOpacity(opacity: number): void
  setShadow(on: boolean): void
  /** Lets the user resize the window. */
  setResizable(on: boolean): void
  /** A higher `relative` stacks above a lower one of the same level. */
  setAlwaysOnTop(on: boolean, level?: WindowLevel, relative?: number): void
  setVisibleOnAllWorkspaces(on: boolean): void
  /** Lets clicks through to what lies below; with `forwardMoves` the page still sees the pointer move. */
  setClickThrough(on: boolean, forwardMoves?: boolean): void
  /** A window that becomes unfocusable also loses the keyboard. */
  setFocusable(on: boolean): void
  /** Lets the page slow its timers and stop drawing while the window is hidden. */
  setThrottleWhenHidden(on: boolean): void
  /** Leaves the window out of screen captures. */
  setContentProtection(on: boolean): void
  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): () => void
}

export interface Windows {
  create(options: WindowOptions): AppWindow
  /** The windows that are not destroyed. */
  all(): AppWindow[]
  /** The address of one of the application's own pages, by its file name ("island.html"). */
  pageAddress(file: string): string
  /** The address at which one of those pages can load a file of this computer, such as a video. */
  fileAddress(path: string): string
}
