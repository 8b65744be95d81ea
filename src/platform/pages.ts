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
  /** The address as the application knows it: "file:" for its own pages on every host. */
  address(): string
  isDestroyed(): boolean
  /** True while a document is there to take messages: not crashed, not between two documents. */
  canReceive(): boolean
  /** A property, since it is wrapped once to drop what a dead page can't take. */
  send: (channel: string, ...args: unknown[]) => void
  /** Runs a script in the page and gives its value, which must be plain data. */
  run(script: string): Promise<unknown>
  /** The page's pixels as PNG; paints a page that was never shown, which stays hidden. */
  capture(): Promise<Uint8Array>
  /** Draws one frame, also while the window is hidden. Cheaper than `capture`. */
  paint(): Promise<void>
  reload(): void
  setAudioMuted(muted: boolean): void
  /** Opens or closes the engine's own tools for this page, where the host has them. */
  toggleDeveloperTools(): void
  on<E extends keyof PageEvents>(event: E, listener: PageEvents[E]): () => void
  /** Decides each move to another document; a page without a judge may go anywhere. */
  judgeNavigation(allow: (address: string, kind: NavigationKind) => boolean): void
  /** Hears of windows and embedded guest pages that the page asked for; both are always refused. */
  onRefused(listener: (what: 'window' | 'guest', address: string) => void): void
}
