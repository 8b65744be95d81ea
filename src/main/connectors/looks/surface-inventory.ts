import type { SurfaceInventory } from '../../../shared/connectors/surfaces.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import type { LookTools } from './look-tools.ts'
import { mcpInventory } from './mcp-servers.ts'
import { SERVICE_CATALOG } from './service-catalog.ts'

export const INVENTORY_TTL_MS = 10 * 60_000
const AUTH_TIMEOUT_MS = 5000

export interface InventoryDeps {
  home: string
  tools: Pick<LookTools, 'find' | 'run'>
  /** The connected services, and whether Jarn may change something there. */
  connections(): { service: string; canWrite: boolean }[]
  now?(): number
}

async function cliInventory({ find, run }: InventoryDeps['tools']): Promise<SurfaceInventory['cli']> {
  const rows = SERVICE_CATALOG.map(async ({ id: service, cli }) => {
    for (const tool of cli?.tools ?? []) {
      const path = await find(tool)
      if (!path) continue
      const { code } = await run(path, cli!.authCheck, { timeoutMs: AUTH_TIMEOUT_MS })
      return [{ tool, service, authed: code === 0 }]
    }
    return []
  })
  return (await Promise.all(rows)).flat()
}

type Installed = Pick<SurfaceInventory, 'cli' | 'mcp'>

async function installed({ tools, home }: InventoryDeps): Promise<Installed> {
  const [cli, mcp] = await Promise.all([cliInventory(tools), mcpInventory(home)])
  return { cli, mcp }
}

/** Keeps what is installed, which takes a while to find out, and renews it in the background. */
export class SurfaceInventoryCache {
  readonly #deps: InventoryDeps
  readonly #now: () => number
  #current?: { installed: Installed; at: number }
  #refreshing?: Promise<SurfaceInventory> | undefined

  constructor(deps: InventoryDeps) {
    this.#deps = deps
    this.#now = deps.now ?? Date.now
  }

  /** Callers during a build get that build. */
  refresh(): Promise<SurfaceInventory> {
    this.#refreshing ??= installed(this.#deps)
      .then((found) => {
        this.#current = { installed: found, at: this.#now() }
        return this.#withConnections(found)
      })
      .finally(() => {
        this.#refreshing = undefined
      })
    return this.#refreshing
  }

  /** Returns what is known, and starts a build when that is old or missing. */
  peek(): SurfaceInventory | undefined {
    if (!this.#current || this.#now() - this.#current.at > INVENTORY_TTL_MS) this.refresh().catch(() => {})
    return this.#current && this.#withConnections(this.#current.installed)
  }

  /** Waits for the first build, but no longer than this. */
  async forAsk(waitMs = 0): Promise<SurfaceInventory | undefined> {
    return this.peek() ?? (waitMs > 0 ? settledWithin(this.refresh(), waitMs, undefined) : undefined)
  }

  #withConnections(found: Installed): SurfaceInventory {
    const connections = this.#deps.connections()
    return {
      ...found,
      connectors: connections.map(({ service }) => service),
      connectorWrites: connections.filter(({ canWrite }) => canWrite).map(({ service }) => service),
    }
  }
}
