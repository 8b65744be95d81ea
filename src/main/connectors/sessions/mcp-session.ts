/*
 * Keeps one SDK client per session, opens it on first use, and opens another after a close or when
 * the server has forgotten the session. `listTools` and `callTool` both go through `#request`,
 * which gets the client from `#opened`, sends, repeats the request once if the session was lost,
 * and turns errors into the application's own with `asRefusal`. `#open` holds the ready client,
 * `#opening` the attempt that callers share, and `#generation` tells an attempt that a close
 * overtook it. Only types are imported from the SDK here; its code is loaded when a session needs
 * it.
 */
import type { RequestOptions, SdkHttpError } from '@modelcontextprotocol/client'
import { z } from 'zod'
import type { JsonObject } from '../../../shared/util/json.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { ReauthRequired, ServiceRefusal, StepUpRequired } from '../contract/errors.ts'
import type { ConnectorSession, ListedTool, ToolListing, ToolResult } from '../contract/session.ts'
import type { OpenClient } from './connect-client.ts'
import { REPLY_LOST } from './lost-replies.ts'

/**
 * Ends the listing for a server whose cursor never runs out.
 */
export const MAX_TOOL_PAGES = 20
/** Progress that the server reports extends it. */
const CALL_TIMEOUT_MS = 120_000
/**
 * One hour, which progress can't extend.
 */
const MAX_CALL_MS = 60 * 60_000
const END_SESSION_MS = 1000

/**
 * Thrown by `#connect` to the calls that waited for the opening. `asRefusal` passes it on as it
 * is.
 */
export class SessionClosed extends Error {
  constructor() {
    super('The connection was closed while it was opening.')
  }
}

/** The server may have done what it was asked. The ledger recognises the error by its words. */
export class ConnectionLost extends Error {
  constructor() {
    super('The connection was lost before the service replied.')
  }
}

// The SDK's own schemas refuse a whole listing or result for one member that is not as the protocol says.
const ToolPage = z.looseObject({
  tools: z.array(z.unknown()),
  nextCursor: z.string().optional().catch(undefined),
  ttlMs: z.number().min(0).optional().catch(undefined),
})
/**
 * Only a row that is no object or has no name is refused. Any other bad member is replaced: a
 * title of 5 becomes `undefined`, a missing `inputSchema` becomes `{ type: 'object' }`. Unknown
 * members are kept.
 */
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
/**
 * A missing `content` becomes an empty list, but one with an entry that has no `type` fails the
 * whole result.
 */
const CallResult = z.looseObject({
  content: z.array(z.looseObject({ type: z.string() })).default([]),
  isError: z.boolean().optional().catch(undefined),
})

/** The SDK is large, and no session is needed at the start of the application. */
const loadSdk = () => import('@modelcontextprotocol/client')

/** Whether the server no longer knows the session, as after its restart. It has then not acted on the request. */
async function isSessionLost(error: unknown, { hasSession }: OpenClient): Promise<boolean> {
  const { SdkHttpError } = await loadSdk()
  // Without a session, a 404 means something else, such as a wrong address, and a new session
  // wouldn't help.
  if (!hasSession || !(error instanceof SdkHttpError)) return false
  // A 400 can have many reasons, so its text must have the word: "No valid session ID" counts,
  // "sessions" doesn't.
  return error.status === 404 || (error.status === 400 && /\bsession\b/i.test(textOf(error)))
}

const textOf = ({ message, data }: SdkHttpError): string => `${message} ${data.text ?? ''}`

/** Our own errors come wrapped when they end the opening of a session. */
function causeOf(error: unknown): unknown {
  // Follows the chain of causes to the first error that asks the user to sign in again or to grant
  // more. Without one, the error stays as it was thrown.
  for (let each = error; each instanceof Error; each = each.cause)
    if (each instanceof ReauthRequired || each instanceof StepUpRequired) return each
  return error
}

/**
 * Returns the error for the caller to throw. `REPLY_LOST` is checked before the other protocol
 * errors, or a lost reply would look like a refusal by the service with code -1. Errors of other
 * kinds, such as that of an abort, stay as they are.
 */
async function asRefusal(thrown: unknown): Promise<unknown> {
  const { ProtocolError, SdkHttpError } = await loadSdk()
  const error = causeOf(thrown)
  if (error instanceof SdkHttpError) return new ServiceRefusal(error.message, error.status)
  if (error instanceof ProtocolError && error.code === REPLY_LOST) return new ConnectionLost()
  return error instanceof ProtocolError ? new ServiceRefusal(error.message, error.code) : error
}

/** A session with an MCP server over HTTP, which opens on first use. */
export class McpSession implements ConnectorSession {
  readonly #endpoint: string
  readonly #send: typeof fetch
  readonly #callTimeoutMs: number
  #open?: OpenClient | undefined
  #opening?: Promise<OpenClient> | undefined
  #generation = 0
  #toolsChanged = () => {}

  constructor(endpoint: string, send: typeof fetch, { callTimeoutMs = CALL_TIMEOUT_MS } = {}) {
    this.#endpoint = endpoint
    this.#send = send
    this.#callTimeoutMs = callTimeoutMs
  }

  async listTools(): Promise<ToolListing> {
    const tools: ListedTool[] = []
    const lifetimes: number[] = []
    let cursor: string | undefined
    for (let pages = 0; pages < MAX_TOOL_PAGES; pages++) {
      // Each page is a request of its own, so an error on a later page rejects the whole listing.
      const page = await this.#request('tools/list', cursor ? { cursor } : {}, ToolPage)
      for (const row of page.tools) {
        const tool = Tool.safeParse(row)
        if (tool.success) tools.push(tool.data as ListedTool)
      }
      // The listing lasts as long as its shortest page: 60 000 and 30 000 give 30 000. If no page
      // names a lifetime, `ttlMs` is left out, as `Math.min()` of nothing is `Infinity`.
      if (page.ttlMs !== undefined) lifetimes.push(page.ttlMs)
      cursor = page.nextCursor
      // An empty cursor ends the listing too. One that is left after the last allowed page marks
      // it as truncated.
      if (!cursor) break
    }
    return {
      tools,
      ...(lifetimes.length > 0 && { ttlMs: Math.min(...lifetimes) }),
      ...(cursor && { truncated: true }),
    }
  }

  async callTool(name: string, args: JsonObject, signal?: AbortSignal): Promise<ToolResult> {
    const options: RequestOptions = {
      timeout: this.#callTimeoutMs,
      maxTotalTimeout: MAX_CALL_MS,
      resetTimeoutOnProgress: true,
      // Does nothing, but has to be there: the SDK asks the server for progress only when there is
      // a handler, and without progress nothing extends the timeout.
      onprogress() {},
      ...(signal && { signal }),
    }
    return (await this.#request('tools/call', { name, arguments: args }, CallResult, options)) as ToolResult
  }

  onToolsChanged(listener: () => void): void {
    this.#toolsChanged = listener
  }

  async close(): Promise<void> {
    // All fields change before the first `await`, so a call that comes while this client is still
    // closing opens a new one.
    const open = this.#open
    this.#open = undefined
    this.#opening = undefined
    this.#generation++
    if (!open) return
    // Some servers have only one session, and would refuse the next.
    await settledWithin(() => open.end().catch(() => {}), END_SESSION_MS, undefined)
    await open.client.close().catch(() => {})
  }

  async #request<Schema extends z.ZodObject>(
    method: string,
    params: JsonObject,
    schema: Schema,
    options?: RequestOptions,
  ): Promise<z.output<Schema>> {
    const send = ({ client }: OpenClient) =>
      client.request({ method, params }, schema, options) as Promise<z.output<Schema>>
    try {
      const open = await this.#opened()
      try {
        // The `await` is needed for the `catch` below to see a failed request.
        return await send(open)
      } catch (error) {
        if (!(await isSessionLost(error, open))) throw error
        // Several calls can fail on the same lost session. The first closes it; a later one may
        // find a newer client in `#open`, which it must leave alone.
        if (this.#open === open) await this.close()
        // The server hasn't acted on the first request, so this doesn't do the work twice. A
        // second failure goes to the caller.
        return await send(await this.#opened())
      }
    } catch (error) {
      throw await asRefusal(error)
    }
  }

  async #opened(): Promise<OpenClient> {
    if (this.#open) return this.#open
    // Set without an `await` before it, so calls that come together share one attempt.
    this.#opening ??= this.#connect()
    return this.#opening
  }

  async #connect(): Promise<OpenClient> {
    const generation = this.#generation
    try {
      const { connectClient } = await import('./connect-client.ts')
      const open = await connectClient({
        endpoint: this.#endpoint,
        send: this.#send,
        // Looks the listener up at each change, so one that is set later, or before a reopening,
        // is used as well.
        onToolsChanged: () => this.#toolsChanged(),
      })
      // A close came during the attempt. It couldn't see this client, so the client has to be
      // closed here.
      if (generation !== this.#generation) {
        void open.client.close().catch(() => {})
        throw new SessionClosed()
      }
      this.#open = open
      return open
    } finally {
      // After a close it may be a newer one.
      if (generation === this.#generation) this.#opening = undefined
    }
  }
}
