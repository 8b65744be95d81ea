import type { Socket } from 'node:net'

export interface Network {
  /** The main process's `fetch`, through the system's proxy where the host supports one. Usable once ready. */
  fetch: typeof fetch
  /** Every IP address of a host name, in the resolver's order. Rejects when the name is unknown. */
  lookup(host: string): Promise<string[]>
  /** Opens a TCP connection to an IP address, without a proxy. */
  connect(address: string, port: number): Promise<Socket>
  /** Whether this machine is connected to any network. */
  isOnline(): boolean
  /** Changes the headers of what pages request, for addresses that begin with `prefix`. */
  changeRequestHeaders(
    prefix: string,
    change: (headers: Record<string, string>) => Record<string, string>,
  ): void
  /** Clears the web engine's network and code caches. */
  clearCaches(): Promise<void>
}
