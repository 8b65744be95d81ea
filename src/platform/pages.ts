import type { SystemImage } from './images.ts'

export interface ProcessGone {
  /** "crashed", "killed", "oom", "clean-exit" and so on. */
  reason: string
  exitCode: number
}

export interface ConsoleMessage {
  level: 'debug' | 'info' | 'warning' | 'error'
  message: string
  line: number
  source: string
}

export interface PageEvents {
  loaded: () => void
  /** The address changed within the same document, as when a script sets its fragment. */
  'moved-within': (address: string) => void
  /** What the page writes to its console. */
  console: (message: ConsoleMessage) => void
  /** The page's process ended; the window stays. */
  'process-gone': (details: ProcessGone) => void
  destroyed: () => void
}

export type NavigationKind = 'navigation' | 'redirect'

/** The document that a window shows. */
export interface Page {
  readonly id: number
  /** What the window was created to show; undefined when it was not named. */
  readonly name?: string
  /** The address that the application uses, which is the same for its own pages on every host. */
  address(): string
  isDestroyed(): boolean
  /** True while a document can receive messages: not after a crash, nor between two documents. */
  canReceive(): boolean
  /** A property, because it is replaced by a wrapper that drops messages to a dead page. */
  send: (channel: string, ...args: unknown[]) => void
  /** Runs a script in the page and returns its value, which must be plain data. */
  run(script: string): Promise<unknown>
  /** The page's pixels as PNG; paints a page that was never shown, which stays hidden. */
  capture(): Promise<Uint8Array>
  /** Draws one frame, also while the window is hidden. Cheaper than `capture`. */
  paint(): Promise<void>
  reload(): void
  setAudioMuted(muted: boolean): void
  isAudioMuted(): boolean
  /**
   * Starts to drag a file, as if it came from the file manager. To be called while the user drags an element of
   * the page.
   */
  dragFile(file: string, image: SystemImage): void
  /** Opens or closes the engine's own tools for this page, where the host has them. */
  toggleDeveloperTools(): void
  on<E extends keyof PageEvents>(event: E, listener: PageEvents[E]): () => void
  /** Sets the callback that allows or denies each navigation. Without one, all are allowed. */
  judgeNavigation(allow: (address: string, kind: NavigationKind) => boolean): void
  /** Reports the page's attempts to open a window or embed a guest page. Both are always refused. */
  onRefused(listener: (what: 'window' | 'guest', address: string) => void): void
}
