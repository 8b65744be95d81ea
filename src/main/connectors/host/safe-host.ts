/*
 * Stands between the connections with their tool directory and whoever wants to use the tools, and
 * applies the user's decisions. Listings start in `allTools`, which marks the tools that write,
 * and `exposure` then splits them into exposed and held. Calls, task tools and definitions go
 * through the `ToolUse` that is built over this host. Where the safety state can't be read, the
 * stricter answer applies: a tool is held, and changes count as off.
 */
import { randomBytes } from 'node:crypto'
import type { ToolDefinition } from '../../../shared/backend/protocol/worker-turn.ts'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import { writesData } from '../../../shared/safety/writes-data.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import type { ConnectOptions, ConnectorHost, Exposure, HeldTool } from '../contract/connector-host.ts'
import type { TokenExchange } from '../contract/sign-in.ts'
import type { TaskTools, TaskToolsOptions } from '../contract/task-tools.ts'
import type {
  CallContext,
  ConnectorCallResult,
  ConnectorTool,
  DiscoveryStatus,
  ToolFilter,
} from '../contract/tool.ts'
import type { ToolDirectory } from '../contract/tool-directory.ts'
import type { ConnectorSafetyStore } from '../writes/safety-store.ts'
import type { Connections } from './connections.ts'

/**
 * The limit for a whole description, with our own words and the fence included.
 */
const MAX_DESCRIPTION_CHARS = 4200

/** The operations that use only the tools that the host lets a model see. */
export interface ToolUse extends Pick<ConnectorHost, 'call' | 'forTask' | 'hotTools'> {
  /** Leaves out a tool that does not fit the model's limits. */
  definitions(tools: readonly ConnectorTool[]): ToolDefinition[]
}

interface SafeHostDeps {
  connections: Connections
  directory: ToolDirectory
  safety: ConnectorSafetyStore
  /**
   * Gets the finished host, so that the operations it returns can go back to the host's own
   * methods.
   */
  toolsOver(host: ConnectorHost): ToolUse
  tokenExchange?: Pick<TokenExchange, 'available'>
}

/** Adds what the user decided: which tools a model may see, and where Jarn may change something. */
export class SafeConnectorHost implements ConnectorHost {
  readonly #connections: Connections
  readonly #directory: ToolDirectory
  readonly #safety: SafeHostDeps['safety']
  readonly #toolUse: ToolUse
  readonly #tokenExchange: SafeHostDeps['tokenExchange']

  constructor({ connections, directory, safety, toolsOver, tokenExchange }: SafeHostDeps) {
    this.#connections = connections
    this.#directory = directory
    this.#safety = safety
    this.#tokenExchange = tokenExchange
    // Comes last, because `toolsOver` receives this object and may use its fields at once.
    this.#toolUse = toolsOver(this)
  }

  connections(): ConnectorConnection[] {
    return this.#connections.connections()
  }

  catalogEntries(): readonly ConnectorCatalogEntry[] {
    return this.#connections.catalog.entries()
  }

  entry(service: string): ConnectorCatalogEntry | undefined {
    return this.#connections.catalog.entry(service)
  }

  /** A first connection only reads. */
  connect(service: string, options: ConnectOptions = {}): Promise<ConnectorConnection> {
    const stored = this.#connectionOf(service)
    // Without a stored connection, or with changes off, this gives true. With changes on it gives
    // false, so connecting again keeps the wider access. A choice in the options wins over both.
    const readOnly = options.readOnly ?? !(stored && this.writesOn(stored.id))
    return this.#connections.connect(service, { ...options, readOnly })
  }

  cancelConnect(service: string): boolean {
    return this.#connections.cancelConnect(service)
  }

  async disconnect(connectionId: string): Promise<void> {
    try {
      await this.#connections.disconnect(connectionId)
    } finally {
      // The connection is removed before its token is revoked, so a failed revocation can still
      // leave it gone. The switch must then not outlive it.
      this.#safety.forgetConnection(connectionId)
    }
  }

  isTurnedOff(service: string): boolean {
    return this.#connections.isTurnedOff(service)
  }

  async allTools(filter?: ToolFilter): Promise<ConnectorTool[]> {
    const tools = await this.#directory.tools(filter)
    // Copies each tool, so the directory's own objects stay unchanged, and replaces whatever
    // `write` they carried with the result of `writesData`.
    return tools.map((tool) => ({ ...tool, write: writesData(tool) }))
  }

  async tools(filter?: ToolFilter): Promise<ConnectorTool[]> {
    return (await this.allTools(filter)).filter((tool) => this.exposure(tool) === 'exposed')
  }

  async heldTools(filter?: Pick<ToolFilter, 'services'>): Promise<HeldTool[]> {
    return (await this.allTools(filter)).flatMap((tool) => {
      const { connectionId, service, name } = tool
      const reason = this.exposure(tool)
      return reason === 'exposed' ? [] : { connectionId, service, name, reason }
    })
  }

  async toolStates(): Promise<{ held: HeldTool[]; exposedCounts: Map<string, number> }> {
    const signedIn = this.connections().filter(({ needsReauth }) => !needsReauth)
    // Starts each signed-in connection at 0, so that one without exposed tools still shows up in
    // the counts.
    const exposedCounts = new Map(signedIn.map(({ id }) => [id, 0]))
    const held: HeldTool[] = []
    for (const tool of await this.allTools()) {
      const { connectionId, service, name } = tool
      const reason = this.exposure(tool)
      // A tool can belong to a connection that wasn't in the starting list, and its count then
      // begins here.
      if (reason === 'exposed') exposedCounts.set(connectionId, (exposedCounts.get(connectionId) ?? 0) + 1)
      else held.push({ connectionId, service, name, reason })
    }
    return { held, exposedCounts }
  }

  discoveryStatus(connectionId: string): DiscoveryStatus | undefined {
    return this.#directory.status(connectionId)
  }

  /** Says in our own words what a tool does, and fences the server's text as data. */
  toolDefinitions(tools: readonly ConnectorTool[]): ToolDefinition[] {
    // Definitions are matched to their tools by name, because `definitions` may leave some out and
    // positions then no longer agree.
    const byName = new Map(tools.map((tool) => [tool.name, tool]))
    // One id serves the whole list: drawing one for each tool takes most of the time.
    const id = randomBytes(8).toString('hex')
    const fence = (label: string, text: string) => wrapUntrusted(label, text, () => id)
    return this.#toolUse.definitions(tools).map((definition) => {
      const text = definition.description ?? ''
      const tool = byName.get(definition.name)
      // Without the tool it isn't known whether it reads or writes, so the text is only fenced.
      if (!tool) return { ...definition, description: fence('tool description', text) }
      const service = this.entry(tool.service)?.name ?? tool.service
      const does = tool.write
        ? `Changes data in ${service}. The user confirms every change`
        : `Reads from ${service}`
      const head = `${does}. The server's own description follows as data:\n`
      const label = `${tool.service} tool description`
      // What is left for the server's text. The head for reading from `Tracker` has 66 characters,
      // so with an empty fence of, say, 150 there is room for 4200 - 66 - 150 = 3984. Cutting the
      // text before it is fenced keeps the closing tag whole.
      const room = MAX_DESCRIPTION_CHARS - head.length - fence(label, '').length
      return { ...definition, description: head + fence(label, ellipsize(text, room)) }
    })
  }

  hotTools(goal: string, tools: readonly ConnectorTool[], limit?: number): string[] {
    return this.#toolUse.hotTools(goal, tools, limit)
  }

  forTask(options?: TaskToolsOptions): TaskTools {
    return this.#toolUse.forTask(options)
  }

  async call(name: string, args: JsonObject = {}, context?: CallContext): Promise<ConnectorCallResult> {
    let own: JsonObject
    try {
      // The caller can't change what the user is asked about.
      own = structuredClone(args)
    } catch {
      throw new Error('The tool input could not be read.')
    }
    return this.#toolUse.call(name, own, context)
  }

  /** A tool whose state can't be read is held back. */
  exposure(tool: ConnectorTool): Exposure {
    try {
      return this.#safety.exposure(tool)
    } catch {
      // Any reason other than `exposed` holds the tool back.
      return 'description_changed'
    }
  }

  async approveChangedTools(connectionId: string): Promise<number> {
    // Takes every changed tool of the connection, while `approveTools` takes only the named ones.
    // Both return the number accepted, which is 0 if nothing had changed.
    const changed = (await this.allTools()).filter(
      (tool) => tool.connectionId === connectionId && tool.descriptionChanged,
    )
    await this.#accept(changed)
    return changed.length
  }

  async approveTools(names: readonly string[]): Promise<number> {
    const changed = (await this.allTools()).filter(
      ({ name, descriptionChanged }) => descriptionChanged && names.includes(name),
    )
    await this.#accept(changed)
    return changed.length
  }

  writesOn(connectionId: string): boolean {
    try {
      // Compared with true, so that any other value counts as off.
      return this.#safety.writesEnabled(connectionId) === true
    } catch {
      return false
    }
  }

  /**
   * Stores the switch, and tells the caller whether the connection also has to be made anew, which
   * it doesn't do itself. A read-only sign-in with a separate read-only endpoint gives true when
   * changes are turned on. Turning them off always gives false.
   */
  setWritesEnabled(connectionId: string, enabled: boolean): { reconnect: boolean } {
    const connection = this.connections().find(({ id }) => id === connectionId)
    if (!connection) throw new Error('That service is not connected.')
    const entry = this.entry(connection.service)
    // Refused before anything is stored. Turning off stays possible for such a service.
    if (enabled && entry?.noWrites)
      throw new Error(`${entry.name} has no changes to turn on. Jarn only reads from it.`)
    this.#safety.setWritesEnabled(connectionId, enabled)
    // A key has the access that the user gave it at the service.
    const isNarrowed = connection.readOnly && connection.authMode !== 'static'
    // Without a separate endpoint or scope sets, the entry offers nothing wider to connect to.
    const hasWiderAccess = entry?.readOnlyEndpoint !== undefined || entry?.scopeSets !== undefined
    return { reconnect: enabled && isNarrowed && hasWiderAccess }
  }

  async edgeExchangeReady(): Promise<boolean> {
    // False if the host was built without a token exchange.
    return (await this.#tokenExchange?.available()) ?? false
  }

  #connectionOf(service: string): ConnectorConnection | undefined {
    return this.connections().find((connection) => connection.service === service)
  }

  /** Accepts the descriptions as they were listed. One that changes again meanwhile is held again. */
  async #accept(tools: readonly ConnectorTool[]): Promise<void> {
    // With an empty list the refresh below would have no service to ask for, so it is skipped.
    if (tools.length === 0) return
    for (const { connectionId, mcpName, descriptionHash } of tools)
      this.#connections.acceptToolHash(connectionId, mcpName, descriptionHash)
    // Runs after the hashes are stored, so that the new listing can take them into account. The
    // set names each service once, however many of its tools were accepted.
    await this.#directory.tools({
      services: [...new Set(tools.map(({ service }) => service))],
      refresh: true,
    })
  }
}
