/*
 * Answers which tools the connections offer, from memory while a listing is fresh and from the
 * servers otherwise. A call collects the fresh listings, starts or joins the others, and returns
 * what has arrived when the wait ends; later results still go into the cache for the next call.
 * Each listing belongs to one generation of its connection's session and knows its newest run, and
 * a run that is no longer the newest changes neither tools nor status. Descriptions seen for the
 * first time are recorded in the background after a listing succeeds.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import pMap from 'p-map'
import type { ConnectorConnection } from '../../../../shared/connectors/connection.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import type { ConnectorTool, DiscoveryStatus, ToolFilter } from '../../contract/tool.ts'
import type { ConnectionSource, ToolDirectory } from '../../contract/tool-directory.ts'
import { errorReason } from '../../keys/error-reason.ts'
import type { OtherServices } from '../screening/foreign-tools.ts'
import { describeTools } from './describe-tools.ts'

const DEFAULT_DISCOVERY_WAIT_MS = 2500
const DEFAULT_TTL_MS = 5 * 60_000
const DISCOVERY_CONCURRENCY = 6

interface ToolCacheOptions {
  /** Whether the tools come from a client of our own, which also describes them. */
  hasOwnClient?(service: string): boolean
  /** How long all services together may take. */
  waitMs?: number
  now?(): number
}

interface Listing {
  status: DiscoveryStatus
  /** Absent until the first listing ends. */
  tools?: ConnectorTool[]
  /**
   * Zero makes the tools stale at once without removing them.
   */
  expiresAt: number
  /** The newest listing that is under way. */
  running?: Promise<ConnectorTool[]>
}

/** Lists the tools of the connections, and keeps them for as long as their servers allow. */
export class ToolCache implements ToolDirectory {
  readonly #source: ConnectionSource
  readonly #options: ToolCacheOptions
  readonly #now: () => number
  /** What is known of each connection's current session. */
  readonly #listings = new Map<string, { generation: number; listing: Listing }>()

  constructor(source: ConnectionSource, options: ToolCacheOptions = {}) {
    this.#source = source
    this.#options = options
    this.#now = options.now ?? Date.now
  }

  /**
   * Tools come back in the order of the connections, not in that of the answers. A service that
   * failed or is late adds nothing, so a short result does not mean that the others have no tools;
   * `status` tells the difference.
   */
  async tools({ services, refresh = false }: ToolFilter = {}): Promise<ConnectorTool[]> {
    const targets = this.#source
      .connections()
      .filter(({ needsReauth, service }) => !needsReauth && (services?.includes(service) ?? true))
    const found = new Map<string, ConnectorTool[]>()
    const isMissing = ({ id }: ConnectorConnection) => !found.has(id)
    // A refresh leaves `found` empty, so every target is listed again.
    for (const { id } of refresh ? [] : targets) {
      const listing = this.#current(id)
      if (listing?.tools && this.#now() < listing.expiresAt) found.set(id, listing.tools)
    }

    const listAll = pMap(
      targets.filter(isMissing),
      async (connection) => found.set(connection.id, await this.#listQuietly(connection, refresh)),
      { concurrency: DISCOVERY_CONCURRENCY },
    )
    // With several targets, a slow one must not keep back the rest. A single one is awaited to its
    // end, since there is nothing else to answer with.
    if (targets.length > 1) {
      const { waitMs = DEFAULT_DISCOVERY_WAIT_MS } = this.#options
      await settledWithin(listAll, waitMs, undefined, () => {
        for (const connection of targets.filter(isMissing)) this.#markSlow(connection, waitMs)
      })
    } else await listAll
    return targets.flatMap(({ id }) => found.get(id) ?? [])
  }

  status(connectionId: string): DiscoveryStatus | undefined {
    return this.#current(connectionId)?.status
  }

  /** Undefined once the connection's session was dropped. */
  #current(connectionId: string): Listing | undefined {
    // A new session has another generation, which makes the old entry invisible without deleting
    // it.
    const known = this.#listings.get(connectionId)
    return known?.generation === this.#source.generation(connectionId) ? known.listing : undefined
  }

  #markSlow({ id, service }: ConnectorConnection, waitMs: number): void {
    const listing = this.#current(id)
    const slow: DiscoveryStatus = { connectionId: id, service, state: 'slow', tools: 0, ms: waitMs }
    // A listing that has ended keeps its result, and one that an earlier call marked slow is not
    // logged again.
    if (listing && listing.status.state !== 'listing') return
    if (listing) listing.status = slow
    else this.#start(id, slow)
    console.log(
      `[connectors] discovery service=${service} state=slow waited=${waitMs}ms; using the other services now`,
    )
  }

  /**
   * Replaces what an earlier session left and ties the new listing to the present generation.
   */
  #start(connectionId: string, status: DiscoveryStatus): Listing {
    const listing = { status, expiresAt: 0 }
    this.#listings.set(connectionId, { generation: this.#source.generation(connectionId), listing })
    return listing
  }

  async #listQuietly(connection: ConnectorConnection, refresh: boolean): Promise<ConnectorTool[]> {
    try {
      const running = !refresh && this.#current(connection.id)?.running
      // The `await` is needed here: without it, a rejected promise would leave the method past the
      // `catch`.
      return await (running || this.#list(connection))
    } catch (error) {
      if (!(error instanceof ReauthRequired))
        console.warn(`[connectors] tool list failed for ${connection.service}: ${errorReason(error)}`)
      return []
    }
  }

  #list(connection: ConnectorConnection): Promise<ConnectorTool[]> {
    const { id, service } = connection
    const startedAt = this.#now()
    const base = { connectionId: id, service, tools: 0 }
    // Reusing the listing keeps its old tools while the new run is under way, so `#otherServices`
    // can still see them.
    const listing = this.#current(id) ?? this.#start(id, { ...base, state: 'listing' })
    listing.status = { ...base, state: 'listing' }
    const elapsed = () => this.#now() - startedAt
    // Neither a listing of an earlier session nor one that a refresh replaced may change what is known.
    const isNewest = () => this.#current(id) === listing && listing.running === running

    const read = async (): Promise<ConnectorTool[]> => {
      try {
        // This is inside the `try` so that a session that cannot be opened also ends as an error
        // status.
        const session = this.#source.session(connection)
        session.onToolsChanged?.(() => {
          listing.expiresAt = 0
        })
        const { tools: listed, ttlMs = DEFAULT_TTL_MS, truncated } = await session.listTools()
        // A replaced run gives its caller the result of the newer one, by waiting for it or by
        // taking its tools. After a dropped session there may be neither, and the list is empty.
        if (!isNewest()) return this.#current(id)?.running ?? this.#current(id)?.tools ?? []
        const isOurs = this.#isOurs(service)
        const tools = describeTools({
          source: this.#source,
          connection,
          listed,
          isOurs,
          others: this.#otherServices(id),
        })
        const state = truncated ? 'truncated' : 'ok'
        listing.tools = tools
        // What could not be recorded is new again at the next listing.
        if (!isOurs) this.#acceptNew(id, tools).catch(() => {})
        // The time counts from the end of the listing, so a slow server does not use up its own
        // time to live.
        listing.expiresAt = this.#now() + ttlMs
        listing.status = { ...base, state, tools: tools.length, ms: elapsed() }
        if (truncated)
          console.warn(
            `[connectors] discovery service=${service} state=truncated tools=${tools.length}: the server lists more pages than are read; the rest are not loaded`,
          )
        return tools
      } catch (error) {
        // A failure of a replaced run says nothing about the current state, so it is neither
        // recorded nor thrown.
        if (!isNewest()) return []
        listing.status = { ...base, state: 'error', ms: elapsed(), reason: errorReason(error) }
        throw error
      } finally {
        // A newer run may have taken this place by now and must stay there for others to join.
        if (listing.running === running) delete listing.running
      }
    }
    // `read` starts one microtask later, when `running` has its value. Called directly, it would
    // reach `isNewest` too early if opening the session throws, and reading the constant would
    // itself throw.
    const running: Promise<ConnectorTool[]> = Promise.resolve().then(read)
    listing.running = running
    return running
  }

  /** Records the descriptions that were never seen before, so that a later change is noticed. */
  async #acceptNew(connectionId: string, tools: readonly ConnectorTool[]): Promise<void> {
    const accepted = this.#source.acceptedTools(connectionId)
    for (const { mcpName, descriptionHash, descriptionChanged } of tools) {
      // A changed description waits for acceptance, and a known one keeps its record. Only own
      // keys count, so a tool named "constructor" is not taken for known.
      if (descriptionChanged || Object.hasOwn(accepted, mcpName)) continue
      this.#source.acceptToolHash(connectionId, mcpName, descriptionHash)
      // Each record writes a file, and a service may have a hundred tools.
      await nextTurn()
      // A newer listing or session has replaced these tools, so the rest of them must not be
      // recorded.
      if (this.#current(connectionId)?.tools !== tools) return
    }
  }

  #isOurs(service: string): boolean {
    // The catalog decides first: a `local` of false already settles it, and the option is asked
    // only when the entry has no such value.
    return this.#source.catalog.entry(service)?.local ?? this.#options.hasOwnClient?.(service) ?? false
  }

  #otherServices(connectionId: string): OtherServices {
    // Uses what is known at this moment, expired or not. A connection that was not listed yet adds
    // its namespaces but no tool names.
    const others = this.#source.connections().filter(({ id }) => id !== connectionId)
    return {
      namespaces: others.flatMap(({ service }) => [
        service,
        ...(this.#source.catalog.entry(service)?.namespaces ?? []),
      ]),
      tools: others.flatMap(({ id }) => this.#current(id)?.tools ?? []).map(({ name }) => name),
    }
  }
}
