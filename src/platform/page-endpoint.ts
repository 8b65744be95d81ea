/** What the bridge script in a page has of the shell. The page's own scripts never reach it. */
export interface PageEndpoint {
  /** The arguments that the window was created with. */
  readonly bootArguments: readonly string[]
  readonly systemName: 'darwin' | 'win32' | 'linux'
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  on(channel: string, listener: (...args: unknown[]) => void): () => void
  /** Gives the page's scripts a global object that they can't change. */
  expose(name: string, api: object): void
  /** Pinching leaves the page at its size. */
  fixZoom(): void
}
