import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import {
  StreamableHTTPClientTransport,
  StreamableHTTPError,
} from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import type { RequestOptions } from '@modelcontextprotocol/sdk/shared/protocol.js'
import { McpError } from '@modelcontextprotocol/sdk/types.js'
import { z } from 'zod'
import type { JsonObject } from '../../../shared/util/json.ts'
import { ServiceRefusal } from '../contract/errors.ts'
import type { ConnectorSession, ListedTool, ToolListing, ToolResult } from '../contract/session.ts'

export const MAX_TOOL_PAGES = 20
const CALL_TIMEOUT_MS = 120_000

export class SessionClosed extends Error {
  constructor() {
    super('The connection was closed while it was opening.')
  }
}

// The SDK's own schemas refuse a whole listing or result for one member that is not as the protocol says.
const ToolPage = z.looseObject({
  tools: z.array(z.unknown()),
  nextCursor: z.string().optional().catch(undefined),
  ttlMs: z.number().min(0).optional().catch(undefined),
})
const Tool = z.looseObject({
  name: z.string().min(1),
  title: z.string().optional().catch(undefined),
  description: z.string().optional().catch(undefined),
  inputSchema: z.record(z.string(), z.unknown()).catch({ type: 'object' }),
  annotations: z
    .looseObject({
      title: z.string().optional().catch(undefined),
      readOnlyHint: z.boolean().optional().catch(undefined),
      destructiveHint: z.boolean().optional().catch(undefined),
    })
    .optional()
    .catch(undefined),
})
const CallResult = z.looseObject({
  content: z.array(z.looseObject({ type: z.string() })).default([]),
  isError: z.boolean().optional().catch(undefined),
})

interface OpenSession {
  client: Client
  transport: StreamableHTTPClientTransport
}

/** Whether the server no longer knows the session, as after its restart. It has then not acted on the request. */
const isSessionLost = (error: unknown, { transport }: OpenSession): boolean =>
  transport.sessionId !== undefined &&
  error instanceof StreamableHTTPError &&
  (error.code === 404 || (error.code === 400 && /\bsession\b/i.test(error.message)))

const asRefusal = (error: unknown): unknown =>
  error instanceof McpError || error instanceof StreamableHTTPError
    ? new ServiceRefusal(error.message, error.code)
    : error

/** A session with an MCP server over HTTP, which opens on first use. */
export class McpSession implements ConnectorSession {
  readonly #endpoint: string
  readonly #send: typeof fetch
  #open?: OpenSession | undefined
  #opening?: Promise<OpenSession> | undefined
  #generation = 0

  constructor(endpoint: string, send: typeof fetch) {
    this.#endpoint = endpoint
    this.#send = send
  }

  async listTools(): Promise<ToolListing> {
    const tools: ListedTool[] = []
    const lifetimes: number[] = []
    let cursor: string | undefined
    for (let pages = 0; pages < MAX_TOOL_PAGES; pages++) {
      const page = await this.#request('tools/list', cursor ? { cursor } : {}, ToolPage)
      for (const row of page.tools) {
        const tool = Tool.safeParse(row)
        if (tool.success) tools.push(tool.data as ListedTool)
      }
      if (page.ttlMs !== undefined) lifetimes.push(page.ttlMs)
      cursor = page.nextCursor
      if (!cursor) break
    }
    return {
      tools,
      ...(lifetimes.length > 0 && { ttlMs: Math.min(...lifetimes) }),
      ...(cursor && { truncated: true }),
    }
  }

  async callTool(name: string, args: JsonObject, signal?: AbortSignal): Promise<ToolResult> {
    const options = { timeout: CALL_TIMEOUT_MS, ...(signal && { signal }) }
    return (await this.#request('tools/call', { name, arguments: args }, CallResult, options)) as ToolResult
  }

  async close(): Promise<void> {
    const open = this.#open
    this.#open = undefined
    this.#opening = undefined
    this.#generation++
    await open?.client.close().catch(() => {})
  }

  async #request<Schema extends z.ZodObject>(
    method: string,
    params: JsonObject,
    schema: Schema,
    options?: RequestOptions,
  ): Promise<z.output<Schema>> {
    const send = ({ client }: OpenSession) =>
      client.request({ method, params }, schema, options) as Promise<z.output<Schema>>
    try {
      const open = await this.#opened()
      try {
        return await send(open)
      } catch (error) {
        if (!isSessionLost(error, open)) throw error
        if (this.#open === open) await this.close()
        return await send(await this.#opened())
      }
    } catch (error) {
      throw asRefusal(error)
    }
  }

  async #opened(): Promise<OpenSession> {
    if (this.#open) return this.#open
    this.#opening ??= this.#connect()
    return this.#opening
  }

  async #connect(): Promise<OpenSession> {
    const generation = this.#generation
    const client = new Client({ name: 'Jarn', version: '1.0.0' }, { capabilities: {} })
    const transport = new StreamableHTTPClientTransport(new URL(this.#endpoint), { fetch: this.#send })
    try {
      await client.connect(transport as Parameters<Client['connect']>[0])
      if (generation !== this.#generation) throw new SessionClosed()
      this.#open = { client, transport }
      return this.#open
    } catch (error) {
      await client.close().catch(() => {})
      throw error
    } finally {
      // After a close it may be a newer one.
      if (generation === this.#generation) this.#opening = undefined
    }
  }
}
