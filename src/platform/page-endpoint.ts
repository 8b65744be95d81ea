/** The shell's interface for a page's bridge script. The page's own scripts can't reach it. */
export interface PageEndpoint {
  /** The arguments that the window was created with. */
  readonly bootArguments: readonly string[]
  readonly systemName: 'darwin' | 'win32' | 'linux'
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  on(channel: string, listener: (...args: unknown[]) => void): () => void
  /** Exposes a read-only global object to the page's scripts. */
  expose(name: string, api: object): void
  /** Disables pinch zoom. */
  fixZoom(): void
}
