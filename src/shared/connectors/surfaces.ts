/** How the user reaches outside services from this computer, besides the browser. */
export interface SurfaceInventory {
  /** The installed command-line tools of known services. */
  cli: { tool: string; service: string; authed: boolean }[]
  /** The MCP servers that the user's other assistants are set up with. */
  mcp: { client: string; servers: string[] }[]
  /** The ids of the connected services. */
  connectors: string[]
  /** Those that may be changed. */
  connectorWrites?: string[]
}

export type LookRefusal =
  | 'unknown-service'
  | 'no-command'
  | 'no-cli'
  | 'not-signed-in'
  | 'no-read-tools'
  | 'no-claude'
  | 'no-server'
  | 'timeout'
  | 'failed'

/** What a service's own tool said, without a connection of Jarn's. */
export type LookResult =
  | {
      ok: true
      service: string
      text: string
      /** How it was read, such as "your GitHub CLI". */
      source: string
      dashboard: string
      commands?: string[]
      server?: string
    }
  | { ok: false; service: string; reason: LookRefusal; dashboard?: string }
