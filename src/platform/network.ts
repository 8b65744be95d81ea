export interface Network {
  /** The main process's `fetch`, through the system's proxy where the host supports one. Usable once ready. */
  fetch: typeof fetch
  /** Whether this machine is connected to any network. */
  isOnline(): boolean
  /** Changes the headers of what pages request, for addresses that begin with `prefix`. */
  changeRequestHeaders(
    prefix: string,
    change: (headers: Record<string, string>) => Record<string, string>,
  ): void
  /** Drops what the web engine keeps of the network and of compiled scripts. */
  clearCaches(): Promise<void>
}
