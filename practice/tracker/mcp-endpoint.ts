import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js'
import { CallToolRequestSchema, ListToolsRequestSchema, type Tool } from '@modelcontextprotocol/sdk/types.js'
import { asObject, type JsonObject } from '../../src/shared/util/json.ts'

export interface ServiceTool extends Omit<Tool, 'inputSchema'> {
  /** In the vendor's words, also where a model server would refuse them. */
  inputSchema: JsonObject
  run(input: JsonObject): unknown
}

export interface FailureState {
  /** How the next tool call fails: its reply never comes, or is lost after the work was done. */
  next: 'answer' | 'hang' | 'lose reply'
}

interface EndpointOptions {
  state: FailureState
  listTools(): ServiceTool[]
  /** Gives each client a session, without which its later requests are refused. */
  hasSessions?: boolean
}

export const sendJson = (response: ServerResponse, status: number, body: object, headers = {}) =>
  response.writeHead(status, { 'Content-Type': 'application/json', ...headers }).end(JSON.stringify(body))

/** The fields of a schema, also those of its alternatives. */
const fieldsOf = (schema: JsonObject): string[] => [
  ...Object.keys(asObject(schema.properties) ?? {}),
  ...[schema.anyOf ?? []].flat().flatMap((part) => fieldsOf(asObject(part) ?? {})),
]

/** Returns why the service refuses the input. */
function inputFault({ inputSchema }: ServiceTool, input: JsonObject): string | undefined {
  const unknown = Object.keys(input).find((name) => !fieldsOf(inputSchema).includes(name))
  if (unknown) return `Unrecognized field "${unknown}"`
  const missing = [inputSchema.required ?? []].flat().find((name) => input[String(name)] === undefined)
  return missing && `"${missing}" is required`
}

/** Serves tools by the MCP protocol, to callers that have been let in already. */
export function createMcpEndpoint({ state, listTools, hasSessions = false }: EndpointOptions) {
  /** The tool calls, oldest first. */
  const calls: { name: string; input: JsonObject }[] = []
  const sessions = new Map<string, StreamableHTTPServerTransport>()

  function createServer(loseReply: () => void, isReadOnly: boolean): Server {
    const server = new Server({ name: 'Practice', version: '1.0.0' }, { capabilities: { tools: {} } })
    const tools = listTools().filter(({ annotations }) => !isReadOnly || annotations?.readOnlyHint)
    server.setRequestHandler(ListToolsRequestSchema, () => ({
      tools: tools.map(({ run: _run, ...tool }) => tool as Tool),
    }))
    server.setRequestHandler(CallToolRequestSchema, ({ params }) => {
      const tool = tools.find(({ name }) => name === params.name)
      const input = params.arguments ?? {}
      const fault = tool ? inputFault(tool, input) : `Unknown tool: ${params.name}`
      if (!tool || fault) return { isError: true, content: [{ type: 'text', text: fault ?? '' }] }
      calls.push({ name: tool.name, input })
      const how = state.next
      state.next = 'answer'
      if (how === 'hang') return new Promise<never>(() => {})
      const value = tool.run(input)
      if (how === 'lose reply') loseReply()
      return { content: [{ type: 'text', text: JSON.stringify(value) }] }
    })
    return server
  }

  return {
    calls,
    async handle(request: IncomingMessage, response: ServerResponse, isReadOnly = false): Promise<void> {
      const id = String(request.headers['mcp-session-id'] ?? '')
      const known = sessions.get(id)
      if (known) return known.handleRequest(request, response)
      if (id) return void sendJson(response, 404, { error: 'Session not found' })
      // Without sessions each request has a server of its own.
      const transport = new StreamableHTTPServerTransport({
        sessionIdGenerator: hasSessions ? randomUUID : undefined,
        enableJsonResponse: true,
        onsessioninitialized: (session) => void sessions.set(session, transport),
        onsessionclosed: (session) => void sessions.delete(session),
      })
      await createServer(() => response.destroy(), isReadOnly).connect(
        transport as Parameters<Server['connect']>[0],
      )
      await transport.handleRequest(request, response)
    },
  }
}
