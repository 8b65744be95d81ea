import type { JsonObject } from '../../../shared/util/json.ts'

/** A tool as its server lists it. */
export interface ListedTool {
  name: string
  title?: string
  description?: string
  inputSchema: JsonObject
  annotations?: { title?: string; readOnlyHint?: boolean; destructiveHint?: boolean }
}

export interface ToolListing {
  tools: ListedTool[]
  /** How long the list stays good. */
  ttlMs?: number
  /** The server has more tools than were read. */
  truncated?: boolean
}

/** In the form of the MCP. It comes from outside: a block may lack any member but its type. */
export interface ToolResult {
  content: ({ type: string } & JsonObject)[]
  structuredContent?: unknown
  isError?: boolean
}

/** The open line to one connected service, over MCP or through a client of our own. */
export interface ConnectorSession {
  listTools(): Promise<ToolListing>
  /**
   * A failure of the service is a result with `isError`. Throws `ReauthRequired` and `StepUpRequired`, and when
   * the service can't be reached.
   */
  callTool(name: string, args: JsonObject, signal?: AbortSignal): Promise<ToolResult>
  /** The server can say that its tools have changed. */
  onToolsChanged?(listener: () => void): void
  close(): Promise<void>
}
