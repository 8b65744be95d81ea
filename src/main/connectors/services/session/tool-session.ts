import type { JsonObject } from '../../../../shared/util/json.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import type { ConnectorSession, ListedTool, ToolListing, ToolResult } from '../../contract/session.ts'
import { errorReason } from '../../keys/error-reason.ts'
import { ToolFailure, UnclearWrite } from './failures.ts'

const LISTING_TTL_MS = 60 * 60_000

/** One tool of a service with a client of our own. */
export interface ServiceTool<Api> {
  listed: ListedTool
  /** Returns the text for the model, or a record that is sent as JSON. */
  run(api: Api, args: JsonObject, signal: AbortSignal | undefined): Promise<object | string>
}

interface ToolSessionDeps<Api> {
  /** The service's id, for the log. */
  service: string
  tools: readonly ServiceTool<Api>[]
  api: Api
  /** The sentence for an error that a tool has not put into words itself. */
  explain(error: unknown, tool: string): string
}

const textResult = (text: string): ToolResult => ({ content: [{ type: 'text', text }] })
const errorResult = (text: string): ToolResult => ({ ...textResult(text), isError: true })

/** Offers a table of tools in the form of an MCP session. */
export class ToolSession<Api> implements ConnectorSession {
  readonly #deps: ToolSessionDeps<Api>

  constructor(deps: ToolSessionDeps<Api>) {
    this.#deps = deps
  }

  async listTools(): Promise<ToolListing> {
    return {
      tools: this.#deps.tools.map(({ listed }) => structuredClone(listed)),
      ttlMs: LISTING_TTL_MS,
    }
  }

  async callTool(name: string, args: JsonObject = {}, signal?: AbortSignal): Promise<ToolResult> {
    const { service, tools, api, explain } = this.#deps
    const tool = tools.find(({ listed }) => listed.name === name)
    if (!tool) return errorResult(`Unknown tool: ${name}.`)
    if (signal?.aborted) return errorResult('Stopped.')
    try {
      const reply = await tool.run(api, args, signal)
      return textResult(typeof reply === 'string' ? reply : JSON.stringify(reply))
    } catch (error) {
      if (error instanceof ReauthRequired) throw error
      if (error instanceof UnclearWrite) return errorResult(error.message)
      if (signal?.aborted) return errorResult('Stopped.')
      if (error instanceof ToolFailure) return errorResult(error.message)
      console.warn(`[connectors] ${service} ${name} failed: ${errorReason(error)}`)
      return errorResult(explain(error, name))
    }
  }

  async close(): Promise<void> {}
}
